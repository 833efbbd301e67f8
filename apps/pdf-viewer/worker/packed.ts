// Packs the characters of a page for their transfer from the worker, because a few arrays of numbers are transferred
// faster than thousands of records.
import type { PageChar, PageRotation, Rect } from '../../../base/pdf/types'
import { type Letter, toRect } from './letters'

export interface PackedCharacters {
  /** Each character is one code point. */
  text: string
  /** Four coordinates for each character. */
  rects: Float32Array
  inlineRects: Float32Array
  marks: Uint16Array
}

const flags = [
  'spaceAfter',
  'wordBreakAfter',
  'lineBreakAfter',
  'paragraphBreakAfter',
  'isolated',
  'ignorable',
  'bold',
  'italic',
] as const
const ROTATION_SHIFT = flags.length
const ALL_FLAGS = (1 << ROTATION_SHIFT) - 1

export function pack(letters: readonly Letter[]): PackedCharacters {
  const rects = new Float32Array(letters.length * 4)
  const inlineRects = new Float32Array(letters.length * 4)
  const marks = new Uint16Array(letters.length)
  let text = ''
  for (const [index, letter] of letters.entries()) {
    text += letter.c
    rects.set(toRect(letter, letter.bottom, letter.top), index * 4)
    inlineRects.set(toRect(letter, letter.lineBottom, letter.lineTop), index * 4)
    marks[index] = markOf(letter)
  }
  return { text, rects, inlineRects, marks }
}

function markOf(letter: Letter): number {
  let mark = (letter.rotation / 90) << ROTATION_SHIFT
  for (let bit = 0; bit < flags.length; bit++) if (letter[flags[bit] as 'bold']) mark |= 1 << bit
  return mark
}

export function unpack({ text, rects, inlineRects, marks }: PackedCharacters, pageIndex: number): PageChar[] {
  const chars: PageChar[] = []
  for (const c of text) {
    const offset = chars.length
    const mark = marks[offset] as number
    const char: PageChar = {
      c,
      u: searchable(c),
      rect: rectAt(rects, offset * 4),
      inlineRect: rectAt(inlineRects, offset * 4),
      rotation: ((mark >> ROTATION_SHIFT) * 90) as PageRotation,
      offset,
      pageIndex,
    }
    if (mark & ALL_FLAGS)
      for (let bit = 0; bit < flags.length; bit++) if (mark & (1 << bit)) char[flags[bit] as 'bold'] = true
    chars.push(char)
  }
  return chars
}

/** Returns the usual form of a character. Ligatures become letters, and wide characters normal ones. */
export const searchable = (c: string) => (c < '\x80' ? c : c.normalize('NFKC'))

const rectAt = (numbers: Float32Array, index: number): Rect => [
  rounded(numbers[index]),
  rounded(numbers[index + 1]),
  rounded(numbers[index + 2]),
  rounded(numbers[index + 3]),
]

/** Limits the number to three decimals, because it may be stored in annotations. */
const rounded = (number = 0) => Math.round(number * 1000) / 1000
