import { UnsupportedPdfError } from './parser'

const MARKS = [
  ['\xfe\xff', 'utf-16be'],
  ['\xff\xfe', 'utf-16le'],
  ['\xef\xbb\xbf', 'utf-8'],
] as const

/** The characters in which the encoding of older texts differs from Latin-1, each list with its first code. */
const OWN_CHARACTERS = [
  [0x18, '˘ˇˆ˙˝˛˚˜'],
  [0x80, '•†‡…—–ƒ⁄‹›−‰„“”‘’‚™ﬁﬂŁŒŠŸŽıłœšž'],
  [0xa0, '€'],
] as const

/** Decodes a text that is given as one character for each byte. */
export function decodeText(bytes: string): string {
  const encoding = MARKS.find(([mark]) => bytes.startsWith(mark))?.[1]
  if (encoding) return withoutLanguages(decodeUnicode(bytes, encoding))
  return withoutLanguages(bytes).replace(/[^ -~]/g, (byte) => {
    const code = byte.charCodeAt(0)
    const [first, characters] = OWN_CHARACTERS.findLast(([first]) => first <= code) ?? [0, '']
    return characters[code - first] ?? byte
  })
}

function decodeUnicode(bytes: string, encoding: string): string {
  const halfCharacter = encoding === 'utf-8' ? 0 : bytes.length % 2 // Some programs cut texts off within a character.
  try {
    const whole = Buffer.from(bytes.slice(0, bytes.length - halfCharacter), 'latin1')
    return new TextDecoder(encoding, { fatal: true }).decode(whole)
  } catch (cause) {
    throw new UnsupportedPdfError('A text is damaged', { cause })
  }
}

/** Removes the names of languages, which stand between two of these marks. */
const withoutLanguages = (text: string): string =>
  text
    .split('\x1b')
    .filter((_, index) => index % 2 === 0)
    .join('')
