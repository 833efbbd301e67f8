import type { Shell } from './types'

export function createShell(): Shell {
  return { open: () => Promise.reject(new Error('Opening is not built yet')) }
}
