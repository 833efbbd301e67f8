/** Returns a new random id, which can also name a folder or file. */
export const generatepid = (): string => crypto.randomUUID()

/** Returns the same id for the same text, so that a web address always belongs to the same document. */
export function generateUUIDFromString(text: string): string {
  const digits = Math.abs(hashCode(text)).toString(16).padStart(32, '0')
  const part = (start: number, end: number) => digits.slice(start, end)
  return `${part(0, 8)}-${part(8, 12)}-4${part(13, 16)}-a${part(17, 20)}-${part(20, 32)}`
}

export function hashCode(text: string): number {
  let hash = 0
  for (let index = 0; index < text.length; index++) hash = (hash * 31 + text.charCodeAt(index)) | 0
  return hash
}

/** Leaves out 0, 1 and O, which are easily confused with other characters. */
const KEY_CHARACTERS = '23456789ABCDEFGHIJKLMNPQRSTUVWXYZ'
const KEY_LENGTH = 8

export function generateObjectKey(): string {
  let key = ''
  while (key.length < KEY_LENGTH) {
    // All bytes come with one call, since a long note gets thousands of keys at once.
    for (const byte of crypto.getRandomValues(new Uint8Array(KEY_LENGTH))) {
      // The last values of a byte are skipped, or they would make the first characters more likely.
      if (byte < 256 - (256 % KEY_CHARACTERS.length)) key += KEY_CHARACTERS[byte % KEY_CHARACTERS.length]
    }
  }
  return key.slice(0, KEY_LENGTH)
}
