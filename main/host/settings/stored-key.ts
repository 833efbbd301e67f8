// Keys and passwords are enciphered in stored files. Earlier versions stored them as they are.
import { decryptText, encryptText } from './encrypted-json'

const MARK = 'enciphered:'

/** Encrypts an empty key too. It means that the user wants none, while a missing key was never entered. */
export const protectKey = (key: string): string => `${MARK}${encryptText(key)}`

export const isProtected = (stored: string): boolean => stored.startsWith(MARK)

/** Returns "" when the key can't be decrypted. The user then has to enter it again. */
export function revealKey(stored: string): string {
  if (!isProtected(stored)) return stored
  try {
    return decryptText(stored.slice(MARK.length))
  } catch {
    return ''
  }
}
