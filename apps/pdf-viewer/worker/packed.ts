// The characters of a page on their way from the worker: a few blocks of numbers travel faster than thousands of records.
import type { PageChar, PageRotation, PageText, Rect } from '../../../ui/reader/core/types'

export interface PackedCharacters {
  /** A character is one code point. */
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

export type PlacedChar = Omit<PageChar, 'u' | 'offset' | 'pageIndex' | 'url'>

export function pack(chars: readonly PlacedChar[]): PackedCharacters {
  return {
    text: chars.map(({ c }) => c).join(''),
    rects: Float32Array.from(chars.flatMap(({ rect }) => rect)),
    inlineRects: Float32Array.from(chars.flatMap(({ inlineRect }) => inlineRect)),
    marks: Uint16Array.from(chars, markOf),
  }
}

const markOf = (char: PlacedChar) =>
  flags.reduce(
    (mark, flag, bit) => (char[flag] ? mark | (1 << bit) : mark),
    (char.rotation / 90) << ROTATION_SHIFT,
  )

const BREAKS = ['spaceAfter', 'lineBreakAfter', 'paragraphBreakAfter'] as const
const breaksMask = BREAKS.reduce((mask, flag) => mask | (1 << flags.indexOf(flag)), 0)

export function toPageText({ text, marks }: PackedCharacters): PageText {
  const starts = new Uint32Array(marks.length)
  let result = ''
  let offset = 0
  for (const c of text) {
    starts[offset] = result.length
    result += searchable(c)
    if ((marks[offset] as number) & breaksMask) result += ' '
    offset++
  }
  return { text: result, starts }
}

/** Ligatures become letters, wide forms usual ones. */
const searchable = (c: string) => (c < '\x80' ? c : c.normalize('NFKC'))

export function unpack({ text, rects, inlineRects, marks }: PackedCharacters, pageIndex: number): PageChar[] {
  return Array.from(text, (c, offset) => {
    const mark = marks[offset] as number
    const char: PageChar = {
      c,
      u: searchable(c),
      rect: rectAt(rects, offset),
      inlineRect: rectAt(inlineRects, offset),
      rotation: ((mark >> ROTATION_SHIFT) * 90) as PageRotation,
      offset,
      pageIndex,
    }
    for (const [bit, flag] of flags.entries()) if (mark & (1 << bit)) char[flag] = true
    return char
  })
}

/** Rounded, since such numbers end up in stored annotations. */
const rectAt = (numbers: Float32Array, index: number) =>
  Array.from(numbers.subarray(index * 4, index * 4 + 4), (number) => Math.round(number * 1000) / 1000) as Rect
