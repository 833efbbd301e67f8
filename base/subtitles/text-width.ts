import { DEFAULT_MEDIA_SUBTITLE_STYLE, MIN_FONT_SIZE } from './style'

/** Returns the width in pixels at weight 700, as a canvas measures it. */
export type MeasureText = (text: string, fontSize: number, fontFamily: string) => number

/** A canvas and a page round the widths of letters differently. */
const SAFETY_FACTOR = 1.04
const MIN_EMS = 1.1

export const CJK_CHARACTER = /[\u4e00-\u9fff\u3040-\u30ff\uac00-\ud7af]/

/** Without `measure`, average widths are used, because the ASS writer has no canvas. */
export function estimateSubtitleVisualWidth(
  text: string,
  fontSize: number,
  fontFamily = DEFAULT_MEDIA_SUBTITLE_STYLE.fontFamily,
  measure?: MeasureText,
): number {
  const size = Math.max(MIN_FONT_SIZE, fontSize || DEFAULT_MEDIA_SUBTITLE_STYLE.fontSize)
  const width = measure
    ? Math.ceil(measure(text, size, fontFamily) * SAFETY_FACTOR)
    : [...text].reduce((units, character) => units + estimateCharacterUnits(character), 0) * size
  return Math.max(width, MIN_EMS * size)
}

/** Returns the width as a multiple of the font size. */
export function estimateCharacterUnits(character: string): number {
  if (/\s/.test(character)) return 0.28
  if (CJK_CHARACTER.test(character)) return 0.92
  if (/[A-Z]/.test(character)) return 0.66
  return /[a-z\d]/.test(character) ? 0.56 : 0.45
}
