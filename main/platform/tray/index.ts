// On Linux the tray is a service on the session's D-Bus. macOS and Windows would need native code, and have no icon.
import type { TrayHost } from '../types'

export function createTrayHost(): TrayHost {
  const address = process.platform === 'linux' && process.env.DBUS_SESSION_BUS_ADDRESS
  if (!address) return { isAvailable: async () => false, create: () => undefined }
  const load = () => import('./dbus-tray') // Loaded late, so as not to slow down the start of the window.
  return {
    isAvailable: async () => (await load()).hasTray(address),
    create(options) {
      const icon = load().then(({ DBusTrayIcon }) => new DBusTrayIcon(address, options))
      icon.catch(options.onError)
      return {
        dispose: () =>
          void icon.then(
            (created) => created.dispose(),
            () => {},
          ), // A failed start is reported above.
      }
    },
  }
}
