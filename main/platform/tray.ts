import type { TrayHost } from './types'

export function createTrayHost(): TrayHost {
  return { create: () => undefined }
}
