// Connects the links of a page with the text that they lie on.

import { chunk } from 'es-toolkit'
import type { PDFPageProxy } from 'pdfjs-host/legacy/build/pdf.mjs'
import type { Matrix, Rect } from '../../../../base/pdf/types'
import { type Box, holdsCenterOf, toBox, transformBox } from '../box'
import type { Glyph, Link } from '../model'

interface LinkRecord {
  id: string
  subtype: string
  rect: Rect
  quadPoints?: ArrayLike<number> | null
  url?: string
  /** The address as the file has it, also where it only names a file beside this one. */
  unsafeUrl?: string
  dest?: unknown
  action?: unknown
}

const POINTS_PER_QUAD = 4

/** Sets the link of each glyph. Parts of a link on several lines are one link, since they have the same target. */
export async function addLinks(page: PDFPageProxy, matrix: Matrix, glyphs: readonly Glyph[]) {
  const links = new Map<string, Link>()
  for (const record of (await page.getAnnotations()) as LinkRecord[]) {
    if (record.subtype !== 'Link') continue
    const { id, unsafeUrl, dest, action } = record
    const target = JSON.stringify(unsafeUrl || dest || action ? [unsafeUrl, dest, action] : id)
    const link: Link = links.get(target) ?? { rect: record.rect, url: record.url }
    links.set(target, link)
    const boxes = areasOf(record).map((area) => transformBox(area, matrix))
    for (const glyph of glyphs) if (boxes.some((box) => holdsCenterOf(box, glyph))) glyph.link = link
  }
}

/** Returns the areas in user space, one for each line. */
function areasOf({ rect, quadPoints }: LinkRecord): Box[] {
  const quads = chunk(chunk(Array.from(quadPoints ?? []), 2), POINTS_PER_QUAD)
  if (!quads.length) return [toBox(rect)]
  return quads.map((points) => {
    const [xs, ys] = [points.map(([x = 0]) => x), points.map(([, y = 0]) => y)]
    return { left: Math.min(...xs), top: Math.min(...ys), right: Math.max(...xs), bottom: Math.max(...ys) }
  })
}
