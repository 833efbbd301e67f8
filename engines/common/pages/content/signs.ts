// Some fonts draw other signs for the codes of letters: text that reads "m" is drawn as "µ", and "1" as "°". Such fonts
// are recognised by the outlines of their glyphs.
import { maxBy, minBy } from 'es-toolkit'
import type { Point } from '../../../../base/reading-order'
import { type Box, boxAround, centerX, centerY, heightOf, widthOf } from '../box'
import { PATH_STEP_LENGTHS, PATH_STEPS } from './paths'

/** The heights between which the lower and the upper edge of a character's ink lie, in em above the baseline. */
interface Reach {
  bottom: [least: number, most: number]
  top: [least: number, most: number]
}

const REACHES: [characters: RegExp, Reach][] = [
  [/^[acemnorsuvwxz]$/, { bottom: [-0.12, 0.1], top: [0.3, 0.62] }],
  [/^[bdhkl\dA-PR-Z]$/, { bottom: [-0.3, 0.1], top: [0.35, 1] }],
  [/^[ðÞ]$/, { bottom: [-0.12, 0.1], top: [0.5, 1] }],
  [/^þ$/, { bottom: [-0.4, -0.12], top: [0.5, 1] }],
  [/^[¼½¾]$/, { bottom: [-0.2, 0.1], top: [0.5, 1] }],
]
const UNPRINTABLE = /^[\p{Cc}\p{Co}\ufffd]*$/u
/** A page uses more different characters than this of a font for text. */
const MAX_CHARACTERS = 12
const MIN_SIGN_SHARE = 0.3
const MIN_RAISE_EM = 0.2
const MAX_DIGIT_PROPORTION = 0.9
/** The corners of "+" and "×". */
const CROSS_POINTS = 12
const MAX_BRACKET_POINTS = 20

const MIN_BRACKET_HEIGHT_EM = 0.8
/** The middle of "−" and "=". */
const [MIN_MIDDLE_EM, MAX_MIDDLE_EM] = [0.1, 0.45]

const UNREADABLE_SIGN = '\ufffd'
/** Other letters may only be drawn unusually, like small letters as capitals. */
const NEVER_THE_LETTER = /^[\p{Cc}ðÞþ¼½¾1]$/u

/** `inks` are the boxes of a font's characters, with y running upwards. */
export function isSignFont(inks: ReadonlyMap<string, Box | undefined>): boolean {
  if (!inks.size || inks.size > MAX_CHARACTERS) return false
  const signs = [...inks].filter(([text, ink]) => ink && isDrawnOtherwise(text, ink))
  return signs.length > inks.size * MIN_SIGN_SHARE
}

interface Stroke {
  box: Box
  points: Point[]
  isCurved: boolean
}

/** Returns the box around an outline, which pdf.js gives as a list of path steps. */
export function inkOf(outline: Float32Array): Box | undefined {
  const strokes = strokesOf(outline)
  return strokes.length ? boxAround(strokes.map(({ box }) => box)) : undefined
}

function strokesOf(outline: Float32Array): Stroke[] {
  const strokes: Omit<Stroke, 'box'>[] = []
  for (let at = 0; at < outline.length; ) {
    const step = outline[at] ?? 0
    if (step === PATH_STEPS.moveTo) strokes.push({ points: [], isCurved: false })
    const length = PATH_STEP_LENGTHS[step] ?? 0
    const stroke = strokes.at(-1)
    for (let next = at + 1; next < at + length; next += 2)
      stroke?.points.push({ x: outline[next] ?? 0, y: outline[next + 1] ?? 0 })
    if (stroke && length > 2) stroke.isCurved = true
    at += 1 + length
  }
  // The outlines of Type 1 fonts begin with a stroke without extent, which lies on the baseline.
  return strokes
    .map((stroke) => ({
      ...stroke,
      box: boxAround(stroke.points.map(({ x, y }) => ({ left: x, top: y, right: x, bottom: y }))),
    }))
    .filter(({ box }) => widthOf(box) || heightOf(box))
}

/** Returns the sign that a font draws for a character, or the character itself if it isn't drawn otherwise. */
export function signOf(text: string, outline: Float32Array): string {
  const strokes = strokesOf(outline)
  const ink = boxAround(strokes.map(({ box }) => box))
  if (!strokes.length || !isDrawnOtherwise(text, ink)) return text
  return readSign(text, strokes, ink) ?? (NEVER_THE_LETTER.test(text) ? UNREADABLE_SIGN : text)
}

/**
 * Reads the signs that nothing else looks like, whatever their codes. Only "µ" and "°" need the usual one, too. Fonts give
 * other codes to many signs, so a code alone tells nothing.
 */
function readSign(text: string, strokes: readonly Stroke[], ink: Box): string | undefined {
  const [first, second, third] = strokes as [Stroke, ...Stroke[]]
  const isSquare = Math.abs(widthOf(ink) / heightOf(ink) - 1) < 0.25
  if (third) return undefined
  if (strokes.every(isBar)) {
    const isInMiddle = centerY(ink) > MIN_MIDDLE_EM && centerY(ink) < MAX_MIDDLE_EM
    return isInMiddle ? (second ? '=' : '−') : undefined
  }
  if (second) return text === '1' && isSquare && ink.top > MIN_RAISE_EM ? '°' : undefined
  if (text === 'm' && ink.top < -0.12 && ink.bottom < 0.62) return 'µ'
  if (heightOf(ink) > MIN_BRACKET_HEIGHT_EM && heightOf(ink) > widthOf(ink) * 2.5) return readBracket(first)
  return isSquare ? readCross(first) : undefined
}

const isBar = ({ box, isCurved }: Stroke) => !isCurved && widthOf(box) > heightOf(box) * 4

function readCross({ box, points, isCurved }: Stroke): string | undefined {
  if (isCurved || points.length < CROSS_POINTS) return undefined
  const offsets = points.map(({ x, y }) => [Math.abs(x - centerX(box)), Math.abs(y - centerY(box))] as const)
  if (offsets.every(([x, y]) => Math.min(x, y) < widthOf(box) * 0.15)) return '+'
  return offsets.every(([x, y]) => Math.abs(x - y) < widthOf(box) * 0.25) ? '×' : undefined
}

/** The tips of a round bracket are on one side. A brace has more corners. */
function readBracket({ box, points, isCurved }: Stroke): string | undefined {
  const tips = [minBy(points, ({ y }) => y), maxBy(points, ({ y }) => y)]
  const tipsOnRight = tips.filter((tip) => tip && tip.x > centerX(box)).length
  if (!isCurved || points.length > MAX_BRACKET_POINTS || tipsOnRight === 1) return undefined
  return tipsOnRight ? '(' : ')'
}

function isDrawnOtherwise(text: string, ink: Box): boolean {
  if (UNPRINTABLE.test(text)) return true
  if (isRaisedDigit(text, ink)) return false
  const isWithin = (value: number, [least, most]: [number, number]) => value >= least && value <= most
  const reaches = REACHES.filter(([characters]) => characters.test(text))
  return reaches.some(([, { bottom, top }]) => !isWithin(ink.top, bottom) || !isWithin(ink.bottom, top))
}

/** A raised digit is an exponent or leads to a note. A raised sign like "°" is wider. */
const isRaisedDigit = (text: string, ink: Box) =>
  /^\d$/.test(text) && ink.top > MIN_RAISE_EM && widthOf(ink) < heightOf(ink) * MAX_DIGIT_PROPORTION
