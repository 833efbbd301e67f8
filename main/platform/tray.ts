import type { TrayHost } from './types'

/**
 * A browser has no way to the tray. On Linux an icon would be an object on the session's D-Bus with a menu of its own
 * protocol, and no kept-up library speaks D-Bus; macOS and Windows would need native code. So there is none anywhere.
 */
export function createTrayHost(): TrayHost {
  return { create: () => undefined }
}
