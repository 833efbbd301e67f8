// Some fonts draw other signs for the codes of letters: text that reads "m" is drawn as "µ", and "1" as "°". Such fonts
// are recognised by the outlines of their glyphs.
import { type Box, boxAround, heightOf, widthOf } from '../box'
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

/** The sign that such fonts usually draw for each of these characters. */
const USUAL_SIGNS = new Map(
  Object.entries({ m: 'µ', '1': '°', '¼': '=', þ: '+', ð: '(', Þ: ')', '\x02': '−', '\x03': '×' }),
)

/** `inks` are the boxes of a font's characters, with y running upwards. */
export function isSignFont(inks: ReadonlyMap<string, Box | undefined>): boolean {
  if (!inks.size || inks.size > MAX_CHARACTERS) return false
  const signs = [...inks].filter(([text, ink]) => ink && isDrawnOtherwise(text, ink))
  return signs.length > inks.size * MIN_SIGN_SHARE
}

/** Returns the box around an outline, which pdf.js gives as a list of path steps. */
export function inkOf(outline: Float32Array): Box | undefined {
  const strokes: Box[][] = []
  for (let at = 0; at < outline.length; ) {
    const step = outline[at] ?? 0
    if (step === PATH_STEPS.moveTo) strokes.push([])
    const length = PATH_STEP_LENGTHS[step] ?? 0
    for (let next = at + 1; next < at + length; next += 2) {
      const [x = 0, y = 0] = [outline[next], outline[next + 1]]
      strokes.at(-1)?.push({ left: x, top: y, right: x, bottom: y })
    }
    at += 1 + length
  }
  // The outlines of Type 1 fonts begin with a stroke without extent, which lies on the baseline.
  const drawn = strokes.map(boxAround).filter((stroke) => widthOf(stroke) || heightOf(stroke))
  return drawn.length ? boxAround(drawn) : undefined
}

/** Returns the sign that such a font usually draws for the character. */
export const signOf = (text: string) => USUAL_SIGNS.get(text) ?? text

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
