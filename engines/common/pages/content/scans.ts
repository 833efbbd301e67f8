// Reads pages that are pictures. Their glyphs come from text recognition, their figures and rules from the ink.
import { range, sumBy } from 'es-toolkit'
import { rgbToHex } from '../../../../base/pdf/hex-colors'
import { distance, type Point } from '../../../../base/reading-order'
import {
  areaOf,
  type Box,
  boxAround,
  centerY,
  contains,
  extend,
  grow,
  heightOf,
  toBox,
  widthOf,
} from '../box'
import type { Glyph, PageContent, Shape } from '../model'
import type { PagePicture } from '../pdf-file'
import { median, shareOf } from '../statistics'
import { PLAIN_FONT } from './fonts'
import { DRAWING } from './operators'
import { ASCENT_EM, DESCENT_EM } from './page-content'

export interface RecognizedLine {
  text: string
  /** Its corners in pixels, clockwise from the top left. */
  boxes: Point[]
}

/** Recognisers draw the box of a line generously. These are shares of its height. */
const TYPE_SHARE = 0.62
const SIDE_PADDING_SHARE = 0.18
const USUAL_LETTER_WIDTH_EM = 0.48
/** The box of a line depends on the letters in it, so sizes this close to the usual one are the usual one. */
const SIZE_TOLERANCE = 0.18
const PAPER_SAMPLES = 997
const INK_CELL_PT = 3
const MIN_INK_CONTRAST = 60
const MIN_FIGURE_SIDE_PT = 24
const UNREADABLE = /^[\p{Cc}\p{Co}\ufffd]*$/u
const FULL_WIDTH = /[\u2e80-\ud7af\uff00-\uff60]/

/** True for a page that shows something, but has no text of its own, or none that maps to characters. */
export function needsRecognition({ glyphs, shapes, frame }: PageContent): boolean {
  if (!glyphs.length) return shapes.some(({ kind }) => kind !== 'rule')
  if (shareOf(glyphs, ({ text }) => text !== DRAWING && UNREADABLE.test(text)) > 0.5) return true
  // Archives stamp a line of real text on the edge of their scans.
  const isStamp = (glyph: Glyph) => glyph.bottom < frame.height * 0.06 || glyph.top > frame.height * 0.94
  const fillsPage = (shape: Shape) =>
    shape.kind === 'picture' && areaOf(shape) > frame.width * frame.height * 0.8
  return shapes.some(fillsPage) && glyphs.every(isStamp)
}

/** Spreads each line's characters over its box. */
export function glyphsOfRecognizedLines(lines: readonly RecognizedLine[], scale: number): Glyph[] {
  const measured = lines.flatMap((line) => measureLine(line, scale) ?? [])
  const usualSize = median(measured.flatMap(({ size, characters }) => characters.map(() => size)))
  const glyphs: Glyph[] = []
  for (const { characters, box, unit, direction, ...line } of measured) {
    const size = Math.abs(line.size / usualSize - 1) < SIZE_TOLERANCE ? usualSize : line.size
    const baseline = centerY(box) + size * (0.5 - DESCENT_EM)
    const [top, bottom] = [baseline - size * ASCENT_EM, baseline + size * DESCENT_EM]
    const shared = { top, bottom, baseline, size, direction, font: PLAIN_FONT, color: '#000000' }
    let right = box.left
    for (const [at, text] of characters.entries()) {
      const left = right
      right += unit * unitsOf(text)
      if (text !== ' ')
        glyphs.push({
          ...shared,
          left,
          right,
          text,
          order: glyphs.length,
          followsBlank: characters[at - 1] === ' ',
        })
    }
  }
  return glyphs
}

const unitsOf = (character: string) => (FULL_WIDTH.test(character) ? 2 : character === ' ' ? 0.6 : 1)

function measureLine({ text, boxes }: RecognizedLine, scale: number) {
  const [topLeft, topRight, , bottomLeft] = boxes
  const characters = [...text.trim().replace(/\s+/g, ' ')]
  if (!topLeft || !topRight || !bottomLeft || !characters.length) return undefined
  const [length, height] = [distance(topLeft, topRight) / scale, distance(topLeft, bottomLeft) / scale]
  const outer = boxAround(boxes.map(({ x, y }) => toBox([x, y, x, y].map((pixels) => pixels / scale))))
  const box = grow(outer, -Math.min(height, length) * SIDE_PADDING_SHARE)
  const unit = widthOf(box) / sumBy(characters, unitsOf)
  const direction: Glyph['direction'] =
    characters.length > 2 && height > length * 1.5 ? 'sideways' : 'upright'
  const sizeByHeight = Math.min(height, direction === 'sideways' ? length : height) * TYPE_SHARE
  // The longer a line is, the better its width tells the size.
  const weight = direction === 'upright' ? Math.min(0.9, characters.length / 40) : 0
  const size = (unit / USUAL_LETTER_WIDTH_EM) * weight + sizeByHeight * (1 - weight)
  return { characters, box, unit, direction, size }
}

/** Returns the patches of ink that belong to no glyph, as pictures and rules, and the colour of the paper. */
export function readInk(
  { canvas, scale }: PagePicture,
  glyphs: readonly Glyph[],
): { shapes: Shape[]; paperColor: string } {
  const { data, width, height } = canvas.getContext('2d').getImageData(0, 0, canvas.width, canvas.height)
  const cellPixels = INK_CELL_PT * scale
  const [columns, rows] = [Math.ceil(width / cellPixels), Math.ceil(height / cellPixels)]
  const green = (pixel: number) => data[pixel * 4 + 1] ?? 0
  const samples = range(PAPER_SAMPLES).map((at) => Math.floor((at * width * height) / PAPER_SAMPLES))
  const [red = 0, paper = 0, blue = 0] = range(3).map((channel) =>
    median(samples.map((pixel) => data[pixel * 4 + channel] ?? 0)),
  )
  const ink = new Uint8Array(columns * rows)
  for (let y = 0; y < height; y++) {
    const row = Math.floor(y / cellPixels) * columns
    for (let x = 0; x < width; x++) {
      if (Math.abs(green(y * width + x) - paper) > MIN_INK_CONTRAST) ink[row + Math.floor(x / cellPixels)] = 1
    }
  }
  for (const glyph of glyphs) {
    const { left, top, right, bottom } = grow(glyph, glyph.size * 0.4)
    const [from, to] = [
      Math.max(0, Math.floor(left / INK_CELL_PT)),
      Math.min(columns, Math.ceil(right / INK_CELL_PT)),
    ]
    for (let row = Math.max(0, Math.floor(top / INK_CELL_PT)); row < bottom / INK_CELL_PT; row++) {
      ink.fill(0, row * columns + from, row * columns + to)
    }
  }
  const inner = grow({ left: 0, top: 0, right: width / scale, bottom: height / scale }, -INK_CELL_PT)
  const shapes = connectedPatches(ink, columns).flatMap((patch): Shape[] => {
    const isShadowOfEdge = glyphs.length > 0 && !contains(inner, patch)
    if (isShadowOfEdge || widthOf(patch) < MIN_FIGURE_SIDE_PT) return []
    if (heightOf(patch) >= MIN_FIGURE_SIDE_PT) return [{ ...patch, kind: 'picture' }]
    return heightOf(patch) <= INK_CELL_PT * 2 ? [{ ...patch, kind: 'rule' }] : []
  })
  return { shapes, paperColor: rgbToHex(red, paper, blue) }
}

/** Returns a box for each group of adjacent cells with ink. Clears `ink`. */
function connectedPatches(ink: Uint8Array, columns: number): Box[] {
  const patches: Box[] = []
  for (let start = ink.indexOf(1); start >= 0; start = ink.indexOf(1, start)) {
    const patch = boxAround([])
    const open = [start]
    ink[start] = 0
    for (const cell of open) {
      const [left, top] = [(cell % columns) * INK_CELL_PT, Math.floor(cell / columns) * INK_CELL_PT]
      extend(patch, { left, top, right: left + INK_CELL_PT, bottom: top + INK_CELL_PT })
      for (const next of [cell - 1, cell + 1, cell - columns, cell + columns]) {
        if (ink[next]) open.push(next)
        ink[next] = 0
      }
    }
    patches.push(patch)
  }
  return patches
}
