/*
 * Draws the text of a text box on a canvas, broken into lines that fit the width of the box. The
 * canvas is first moved to the middle of the box, rotated and scaled, so that measuring and
 * drawing both work in page units.
 */
import { darkenHex } from '../../../../base/pdf/hex-colors'
import type { RectsPosition } from '../../../../base/pdf/types'
import { DARKEN_INK_AND_TEXT_COLOR } from '../../constants'
import type { Sheet } from '../painter/marks'
import { getTextFont } from '../view/text-measure'

const LINE_HEIGHT = 1.2

/** Draws the text of a text box. On the page itself it is in an editable field. */
export function drawText(
  { context, viewport }: Sheet,
  { rects: [rect], fontSize = 0, rotation = 0 }: RectsPosition,
  color: string,
  text = '',
) {
  if (!rect) return
  const [x1, y1, x2, y2] = rect
  const [width, height] = [x2 - x1, y2 - y1]
  context.save()
  context.translate(...viewport.convertToViewportPoint((x1 + x2) / 2, (y1 + y2) / 2))
  context.rotate(((viewport.rotation - rotation) * Math.PI) / 180)
  context.scale(viewport.scale, viewport.scale)
  context.fillStyle = darkenHex(color, DARKEN_INK_AND_TEXT_COLOR)
  context.font = `${fontSize}px ${getTextFont()}`
  const lines = text.split('\n').flatMap((line) => calculateLines(context, line, width))
  for (const [index, line] of lines.entries()) {
    // `fillText` takes the baseline. With a font size of 10 and a height of 24, the baselines of
    // two lines are at 0 and 12 from the middle.
    context.fillText(line, -width / 2, (index + 1) * fontSize * LINE_HEIGHT - height / 2)
  }
  context.restore()
}

/** Breaks a text into lines, between words or within a word that is longer than a line. */
export function calculateLines(
  context: Pick<CanvasRenderingContext2D, 'measureText'>,
  text: string,
  width: number,
): string[] {
  const fits = (line: string) => context.measureText(line).width <= width
  const lines: string[] = []
  let line = ''
  for (const word of text.split(' ')) {
    // The space after the word counts too, so "one two " needs a width of 8.
    if (fits(`${line}${word} `)) {
      line += `${word} `
      continue
    }
    if (line) lines.push(line.trim())
    line = ''
    // A word that merely lacks room on the old line passes through here whole.
    for (const letter of word) {
      if (line && !fits(line + letter)) {
        lines.push(line)
        line = ''
      }
      line += letter
    }
    line += ' '
  }
  return [...lines, line.trim()]
}
