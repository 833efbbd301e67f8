import { MEDIA_SUBTITLE_FONT_WEIGHT } from '../../../base/subtitles/style'
import type { MeasureText } from '../../../base/subtitles/text-width'

let context: CanvasRenderingContext2D | null | undefined

/** Returns undefined if the page has no canvas, as in unit tests. Widths are then estimated. */
export function textMeasure(): MeasureText | undefined {
  context ??= document.createElement('canvas').getContext('2d')
  const canvas = context
  if (!canvas) return undefined
  return (text, fontSize, fontFamily) => {
    canvas.font = `${MEDIA_SUBTITLE_FONT_WEIGHT} ${fontSize}px ${fontFamily}`
    return canvas.measureText(text).width
  }
}
