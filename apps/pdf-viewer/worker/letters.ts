import { hasRightToLeft } from '../../../base/line-order'
import type { PageRotation, Rect } from '../../../base/pdf/types'
import { FIRST_STAND_IN, toWrittenText } from '../../../base/written-text'
import type { EngineFont, Gap, Glyph } from './glyphs'

/**
 * A character with its position relative to its line: `start` to `end` along the line and `bottom` to `top` across it,
 * whatever direction the line has on the page. A page has thousands of them, so positions are plain numbers.
 */
export interface Letter {
  c: string
  rotation: PageRotation
  start: number
  end: number
  bottom: number
  top: number
  /** The extent of the whole line, which all its letters share. */
  lineBottom: number
  lineTop: number
  spaceAfter: boolean
  wordBreakAfter: boolean
  lineBreakAfter: boolean
  paragraphBreakAfter: boolean
  /** Whether the letter belongs to the header, footer or margin of the page. */
  isolated: boolean
  /** Whether this is a hyphen that only exists because the line ends. */
  ignorable: boolean
  bold: boolean
  italic: boolean
}

export function toLetters(content: readonly (Glyph | Gap)[]): Letter[] {
  const letters: Letter[] = []
  for (const part of content) {
    if (typeof part !== 'string') {
      addLetters(part, letters)
      continue
    }
    const last = letters.at(-1)
    if (last) last[part === '\n' ? 'lineBreakAfter' : 'spaceAfter'] = true
  }
  return letters
}

/** Divides the width of a glyph that stands for several letters evenly between them. */
function addLetters(glyph: Glyph, letters: Letter[]) {
  const characters = glyph.text.length === 1 ? [glyph.text] : [...glyph.text]
  if (hasRightToLeft(glyph.text)) characters.reverse() // The first one is on the right.
  for (const [index, c] of characters.entries())
    letters.push(
      createLetter(toWritten(c), glyph, index / characters.length, (index + 1) / characters.length),
    )
}

/** Returns the character that the stored one stands for. Ligatures stay, because each letter is one character. */
function toWritten(c: string): string {
  if (c < FIRST_STAND_IN) return c
  const written = toWrittenText(c)
  return written.length === 1 || [...written].length === 1 ? written : c
}

function createLetter(c: string, { matrix, advance, font }: Glyph, from: number, to: number): Letter {
  const face = faceOf(font)
  const [a, b, cc, d, e, f] = matrix
  // In vertical text, the origin is in the middle above the glyph.
  const left = font.vertical ? -0.5 : advance * from
  const right = font.vertical ? 0.5 : advance * to
  const low = font.vertical ? advance * to : face.descent
  const high = font.vertical ? advance * from : face.ascent
  const x1 = e + Math.min(a * left, a * right) + Math.min(cc * low, cc * high)
  const x2 = e + Math.max(a * left, a * right) + Math.max(cc * low, cc * high)
  const y1 = f + Math.min(b * left, b * right) + Math.min(d * low, d * high)
  const y2 = f + Math.max(b * left, b * right) + Math.max(d * low, d * high)
  const rotation = font.vertical ? quarterOf(-cc, -d) : quarterOf(a, b)
  const isUpright = rotation === 0 || rotation === 180
  const isForward = rotation === 0 || rotation === 90
  const [near, far] = isUpright ? [x1, x2] : [y1, y2]
  const [under, above] = isUpright ? [y1, y2] : [x1, x2]
  const isTurnedUp = rotation === 0 || rotation === 270
  const bottom = isTurnedUp ? under : -above
  const top = isTurnedUp ? above : -under
  return {
    c,
    rotation,
    start: isForward ? near : -far,
    end: isForward ? far : -near,
    bottom,
    top,
    lineBottom: bottom,
    lineTop: top,
    spaceAfter: false,
    wordBreakAfter: false,
    lineBreakAfter: false,
    paragraphBreakAfter: false,
    isolated: false,
    ignorable: false,
    bold: face.bold,
    italic: face.italic,
  }
}

/** Converts a position relative to the line into a rectangle on the page. */
export function toRect(
  { rotation, start, end }: Pick<Letter, 'rotation' | 'start' | 'end'>,
  bottom: number,
  top: number,
): Rect {
  if (rotation === 0) return [start, bottom, end, top]
  if (rotation === 90) return [-top, start, -bottom, end]
  if (rotation === 180) return [-end, -top, -start, -bottom]
  return [bottom, -end, top, -start]
}

/** Returns the direction, rounded to a quarter turn. */
function quarterOf(x: number, y: number): PageRotation {
  if (Math.abs(x) >= Math.abs(y)) return x >= 0 ? 0 : 180
  return y >= 0 ? 90 : 270
}

interface Face {
  ascent: number
  descent: number
  bold: boolean
  italic: boolean
}

const faces = new WeakMap<EngineFont, Face>()

function faceOf(font: EngineFont): Face {
  const known = faces.get(font)
  if (known) return known
  const { name = '', ascent = 0, descent = 0 } = font
  // Many fonts state no height or a wrong one.
  const isPlausible = ascent > 0.4 && ascent < 1.5 && descent <= 0 && descent > -0.8
  const face = {
    ...(isPlausible ? { ascent, descent } : { ascent: 0.8, descent: -0.2 }),
    bold: /bold|black|heavy/i.test(name),
    italic: /italic|oblique/i.test(name),
  }
  faces.set(font, face)
  return face
}
