import type { Clipboard } from './types'

/** Writes by way of a focused page of ours; false when there is none. */
export type WriteInPage = (text: string) => Promise<boolean>

export function createClipboard(_writeInPage?: WriteInPage): Clipboard {
  return { writeText: () => Promise.reject(new Error('The clipboard is not built yet')) }
}
