// Reads the names of old-style digits, small capitals and unusual ligatures, such as "oneoldstyle", "a.sc" and "t_t". A PDF
// engine has no usual character for them, and numbers and words would lose them.
import { type Dictionary, readGlyphNames } from './dictionary'

interface Properties {
  composite?: boolean
  hasIncludedToUnicodeMap?: boolean
}

const DIGITS = ['zero', 'one', 'two', 'three', 'four', 'five', 'six', 'seven', 'eight', 'nine']
const ACCENTS: Record<string, string> = {
  grave: '\u0300',
  acute: '\u0301',
  circumflex: '\u0302',
  tilde: '\u0303',
  dieresis: '\u0308',
  ring: '\u030a',
  caron: '\u030c',
  cedilla: '\u0327',
}
const VARIANT = /oldstyle$|small$|_|\./
const LETTER = /^([a-z])([a-z]*)$/i

/** Returns the characters of such glyphs, by their codes. */
export function readLetterVariants(properties: Properties, font: Dictionary): Map<number, string> {
  if (properties.composite || properties.hasIncludedToUnicodeMap) return new Map()
  const characters = [...readGlyphNames(font)].flatMap(([code, name]) => {
    const text = VARIANT.test(name) && readVariant(name)
    return text ? [[code, text] as const] : []
  })
  return new Map(characters)
}

/** Returns nothing when a part of the name is unknown. */
function readVariant(name: string): string | undefined {
  const [base = ''] = name.split('.')
  const parts = base.split('_').map((part) => {
    const digit = DIGITS.indexOf(part.replace(/oldstyle$/, ''))
    if (digit >= 0) return `${digit}`
    const isSmallCapital = part.endsWith('small')
    const [, letter = '', accent = ''] = LETTER.exec(part.replace(/small$/, '')) ?? []
    const mark = accent ? ACCENTS[accent.toLowerCase()] : ''
    return letter && mark !== undefined
      ? ((isSmallCapital ? letter.toLowerCase() : letter) + mark).normalize()
      : undefined
  })
  return parts.includes(undefined) ? undefined : parts.join('')
}
