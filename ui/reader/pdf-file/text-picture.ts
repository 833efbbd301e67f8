// Draws a text box as a picture, because no font of a PDF has the letters of all languages, and emoji with their
// colours.

import { darkenHex } from '../../../base/pdf/hex-colors'
import type { AnnotationRecord, Rect, RectsPosition } from '../../../base/pdf/types'
import { DARKEN_INK_AND_TEXT_COLOR } from '../constants'
import { getTextFont } from '../core/view/text-measure'
import { isRightToLeft } from '../core/writing'

const SCALE = 4 // pixels for each point, which is sharp in print
const MAX_SIDE = 8192 // pixels

/** Resolves to a PNG picture, or to undefined if there is nothing to draw. */
export async function drawTextBox({
  text,
  color,
  position,
}: AnnotationRecord): Promise<Uint8Array | undefined> {
  const { rects, fontSize = 14 } = position as RectsPosition
  const [x1, y1, x2, y2] = (rects[0] ?? [0, 0, 0, 0]) as Rect
  const [width, height] = [Math.abs(x2 - x1), Math.abs(y2 - y1)]
  if (!text.trim() || !width || !height) return undefined
  const scale = Math.min(SCALE, MAX_SIDE / Math.max(width, height))
  const canvas = new OffscreenCanvas(Math.ceil(width * scale), Math.ceil(height * scale))
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D
  context.scale(canvas.width / width, canvas.height / height)
  context.fillStyle = darkenHex(color, DARKEN_INK_AND_TEXT_COLOR)
  context.font = `${fontSize}px ${getTextFont()}`
  context.textAlign = 'left'
  const { fontBoundingBoxAscent } = context.measureText('A')
  for (const line of layOut(text, width, fontSize)) {
    context.direction = line.direction
    context.fillText(line.text, line.left, line.top + fontBoundingBoxAscent)
  }
  const picture = await canvas.convertToBlob()
  return new Uint8Array(await picture.arrayBuffer())
}

interface Line {
  text: string
  left: number
  /** The top of the letters. */
  top: number
  direction: 'ltr' | 'rtl'
}

/** Returns the lines into which the browser breaks the text, as in the field on the page. */
function layOut(text: string, width: number, fontSize: number): Line[] {
  const field = document.createElement('div')
  Object.assign(field.style, fieldStyle, {
    width: `${width}px`,
    fontSize: `${fontSize}px`,
    fontFamily: getTextFont(),
  })
  field.textContent = text
  document.body.append(field)
  const lines = readLines(field)
  field.remove()
  return lines
}

const fieldStyle: Partial<CSSStyleDeclaration> = {
  position: 'fixed',
  left: '0',
  top: '0',
  visibility: 'hidden',
  pointerEvents: 'none',
  lineHeight: '1.2',
  whiteSpace: 'pre-wrap',
  overflowWrap: 'break-word',
  unicodeBidi: 'plaintext',
}

function readLines(field: HTMLElement): Line[] {
  const node = field.firstChild as Text
  const range = document.createRange()
  const lines: Line[] = []
  let start = 0
  for (const paragraph of node.data.split('\n')) {
    const direction = directionOf(paragraph)
    let line: Line | undefined
    for (const { segment, index } of letters.segment(paragraph)) {
      range.setStart(node, start + index)
      range.setEnd(node, start + index + segment.length)
      const box = range.getBoundingClientRect()
      if (!line || (box.width && box.top > line.top + box.height / 2)) {
        line = { text: '', left: box.left, top: box.top, direction }
        lines.push(line)
      }
      line.text += segment
      if (box.width) line.left = Math.min(line.left, box.left)
    }
    start += paragraph.length + 1
  }
  return lines
}

const letters = new Intl.Segmenter()

/** Returns the direction of the first letter. */
const directionOf = (text: string): Line['direction'] =>
  isRightToLeft({ c: /\p{L}/u.exec(text)?.[0] ?? '' }) ? 'rtl' : 'ltr'
