/*
 * Creates dialogs whose three methods reject with the same message.
 */
import type { Dialogs } from './types'

export function createDialogs(): Dialogs {
  const missing = () => Promise.reject(new Error('Dialogs are not built yet'))
  return { open: missing, save: missing, message: missing }
}
