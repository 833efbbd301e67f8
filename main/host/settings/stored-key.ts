// Keys and passwords are enciphered in stored files. Earlier versions stored them as they are.
import { decryptText, encryptText } from './encrypted-json'

const MARK = 'enciphered:'

/** Also of an empty key: it tells that the user wants none from one that was never given. */
export const protectKey = (key: string): string => `${MARK}${encryptText(key)}`

export const isProtected = (stored: string): boolean => stored.startsWith(MARK)

/** "" for a key that was enciphered elsewhere: the user has to enter it anew. */
export function revealKey(stored: string): string {
  if (!isProtected(stored)) return stored
  try {
    return decryptText(stored.slice(MARK.length))
  } catch {
    return ''
  }
}
