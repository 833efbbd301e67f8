// Cuts figures, tables and display formulas out of the rendered page.
import { createHash } from 'node:crypto'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { PDFDocumentProxy } from 'pdfjs-host/legacy/build/pdf.mjs'
import { areaOf, type Box, grow, heightOf, intersect, overlapX, widthOf } from '../common/pages/box'
import { boxOfFrame } from '../common/pages/content/page-content'
import type { AnalyzedPage, Block } from '../common/pages/model'
import { createCanvas, drawPage, type PagePicture } from '../common/pages/pdf-file'
import { FILE_NAMES } from './result-folder'

const PICTURE_SCALE = 2
const MARGIN_PT = 2
const JPEG_QUALITY = 90
/** How far the tallest bracket extends beyond the box of its glyph. */
const MAX_OVERHANG_EM = 2.5
const MAX_INK_BRIGHTNESS = 200

/** Returns the path of each block's picture, relative to the folder. */
export async function cutPictures(
  document: PDFDocumentProxy,
  page: AnalyzedPage,
  folder: string,
): Promise<Map<Block, string>> {
  const blocks = page.blocks.filter(({ kind }) => kind === 'figure' || kind === 'table' || kind === 'formula')
  if (!blocks.length) return new Map()
  const picture = await drawPage(document, page, PICTURE_SCALE)
  const { scale } = picture
  const cut = async (block: Block) => {
    const box = intersect(
      grow(block.kind === 'formula' ? inkOf(block, page, picture) : block, MARGIN_PT),
      boxOfFrame(page.frame),
    )
    const canvas = createCanvas(document, widthOf(box) * scale, heightOf(box) * scale)
    canvas
      .getContext('2d')
      .drawImage(picture.canvas, -Math.round(box.left * scale), -Math.round(box.top * scale))
    const isPhoto =
      page.isScan ||
      page.shapes.some((shape) => shape.kind === 'picture' && areaOf(intersect(shape, box)) > areaOf(box) / 2)
    const bytes = await (isPhoto ? canvas.encode('jpeg', JPEG_QUALITY) : canvas.encode('png'))
    const path = `${FILE_NAMES.images}/${createHash('sha256').update(bytes).digest('hex')}.${isPhoto ? 'jpg' : 'png'}`
    await writeFile(join(folder, path), bytes)
    return [block, path] as const
  }
  return new Map(await Promise.all(blocks.map(cut)))
}

/** The height of glyphs is unknown, so the box grows until its edges no longer cut through ink. */
function inkOf(formula: Block, { blocks }: AnalyzedPage, { canvas, scale }: PagePicture): Box {
  const others = blocks.filter((other) => other !== formula && overlapX(other, formula) > 0)
  const reach = formula.size * MAX_OVERHANG_EM
  const highest = Math.max(
    formula.top - reach,
    ...others.filter(({ top }) => top < formula.top).map(({ bottom }) => bottom + MARGIN_PT),
  )
  const lowest = Math.min(
    formula.bottom + reach,
    ...others.filter(({ top }) => top > formula.top).map(({ top }) => top - MARGIN_PT),
  )
  // A formula may cross the edge of the page, where the canvas has no pixels to read.
  const hasInk = (y: number) =>
    y >= 0 &&
    y * scale < canvas.height &&
    canvas
      .getContext('2d')
      .getImageData(
        Math.floor(formula.left * scale),
        Math.floor(y * scale),
        Math.ceil(widthOf(formula) * scale) || 1,
        1,
      )
      .data.some((value) => value < MAX_INK_BRIGHTNESS)
  let { top, bottom } = formula
  while (top > highest && hasInk(top)) top--
  while (bottom < lowest && hasInk(bottom)) bottom++
  return { left: formula.left, right: formula.right, top, bottom }
}
