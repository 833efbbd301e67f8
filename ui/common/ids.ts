/** A new id for anything the window makes. It also names folders and files. */
export const generatepid = (): string => crypto.randomUUID()

/** The same text always gives the same id: a web address keeps the document that was saved from it. */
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

/** Without those that are easily taken for each other. */
const KEY_CHARACTERS = '23456789ABCDEFGHIJKLMNPQRSTUVWXYZ'
const KEY_LENGTH = 8

export function generateObjectKey(): string {
  let key = ''
  while (key.length < KEY_LENGTH) {
    const [byte = 0] = crypto.getRandomValues(new Uint8Array(1))
    // Of 256 values the last few would favour the first characters.
    if (byte < 256 - (256 % KEY_CHARACTERS.length)) key += KEY_CHARACTERS[byte % KEY_CHARACTERS.length]
  }
  return key
}
