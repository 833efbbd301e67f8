// Writes a text in the characters that the speech programs can read.
import { deburr } from 'es-toolkit'

/**
 * Replaces full-width letters, ligatures and the like. Fractions and exponents stay, since "2½" would become "21/2" and "10²"
 * would become "102".
 */
export const withPlainLetters = (text: string): string =>
  text.replace(/[^²³¼-¾⅐-⅞]+/g, (part) => part.normalize('NFKC'))

/** Empties lines such as "* * *", which stand between scenes. Voices would read "asterisk" three times. */
export const withoutSeparators = (text: string): string => text.replace(/^[^\p{L}\p{N}\n]+$/gmu, '')

const AMOUNT = String.raw`(\d+(?:[.,]\d+)*(?: ?(?:k|m|bn|thousand|million|billion|trillion)\b)?)`

const CURRENCIES = { '€': 'euros', '£': 'pounds', '¥': 'yen', '₹': 'rupees' }

/** Signs that Flite leaves out, as English words. It reads "$", "%", "+", "=" and "1/2" by itself. */
const SPOKEN_SIGNS: [sign: RegExp, words: string][] = [
  ...Object.entries(CURRENCIES).flatMap(([sign, words]): [RegExp, string][] => [
    [new RegExp(`${sign} ?${AMOUNT}`, 'gi'), `$1 ${words}`],
    [new RegExp(sign, 'g'), ` ${words} `],
  ]),
  [/−(?! )|(?<=\S *)−|(?<![^\s(])–(?=\d)/g, ' minus '], // At the start of a line it can be a bullet.
  [/° ?C\b/g, ' degrees Celsius'],
  [/° ?F\b/g, ' degrees Fahrenheit'],
  [/°/g, ' degrees '],
  [/×/g, ' times '],
  [/÷/g, ' divided by '],
  [/±/g, ' plus or minus '],
  [/≈/g, ' about '],
  [/≠/g, ' is not equal to '],
  [/≤/g, ' is at most '],
  [/≥/g, ' is at least '],
  [/√/g, ' square root of '],
  [/∞/g, ' infinity '],
  [/‰/g, ' per mille '],
  [/²/g, ' squared '],
  [/³/g, ' cubed '],
]

/** Flite reads single bytes, so an accent or a curly apostrophe would split its word. */
export function toAscii(text: string): string {
  const withWords = SPOKEN_SIGNS.reduce((result, [sign, words]) => result.replace(sign, words), text)
  return deburr(withWords)
    .replace(/[¼-¾⅐-⅞]/g, (fraction) => ` ${fraction.normalize('NFKC')} `)
    .replace(/⁄/g, '/')
    .replace(/[‘’]/g, "'")
    .replace(/[–—]/g, ', ')
    .replace(/[^\n -~]/g, ' ')
}
