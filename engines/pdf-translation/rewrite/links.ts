// Moves the links of translated text to the words that translate theirs.
import { PDFArray, PDFDict, type PDFDocument, PDFName, PDFNumber, type PDFObject } from '@cantoo/pdf-lib'
import { inverseTransform } from '../../../base/pdf/geometry'
import { type Box, boxAround, holdsCenterOf, toBox, transformBox } from '../../common/pages/box'
import { glyphsOf } from '../../common/pages/layout/roles'
import type { AnalyzedPage, Block, Frame, Glyph, Link } from '../../common/pages/model'

export interface PlacedLink extends Box {
  link: Link
}

const [ANNOTATIONS, SUBTYPE, LINK, RECT] = ['Annots', 'Subtype', 'Link', 'Rect'].map((name) =>
  PDFName.of(name),
) as [PDFName, PDFName, PDFName, PDFName]
/** Belong to the old place of a link, or to its page. */
const ENTRIES_OF_PLACE = ['P', 'StructParent', 'QuadPoints', 'AP', 'NM'].map((name) => PDFName.of(name))

/** Returns the link that all letters of a single line belong to, like an address that stands by itself. */
export function linkOfLine(block: Block): Link | undefined {
  const [link, ...others] = new Set(glyphsOf(block).map((glyph) => glyph.link))
  return block.lines.length === 1 && !others.length ? link : undefined
}

/** The links of all translated pages, since a paragraph can go on at the next page. */
export class LinkMover {
  readonly #sources = new WeakMap<Link, PDFDict>()

  constructor(private readonly document: PDFDocument) {}

  /** Returns the annotations of the page that stay, which are those that lie on text without a translation. */
  takeFrom(page: AnalyzedPage, blocks: readonly Block[]): PDFObject[] {
    const { frame } = page
    const { node } = this.document.getPage(page.index)
    const glyphs = blocks.flatMap(glyphsOf)
    const stayingGlyphs = page.blocks.filter((block) => !blocks.includes(block)).flatMap(glyphsOf)
    const links = new Set(glyphs.flatMap(({ link }) => link ?? []))
    const kept: PDFObject[] = []
    for (const entry of node.lookupMaybe(ANNOTATIONS, PDFArray)?.asArray() ?? []) {
      const annotation = this.document.context.lookup(entry)
      const area = annotation instanceof PDFDict && annotation.get(SUBTYPE) === LINK && areaOf(annotation)
      if (!area) {
        kept.push(entry)
        continue
      }
      const [source] = [...links].filter(({ rect }) => isSameArea(toBox(rect), area))
      if (source && !this.#sources.has(source)) this.#sources.set(source, annotation)
      const place = transformBox(area, frame.matrix)
      const isUnder = (glyph: Glyph) => glyph.link && holdsCenterOf(place, glyph)
      const staying = stayingGlyphs.filter(isUnder)
      if (!glyphs.some(isUnder)) kept.push(entry)
      // The link of a contents entry leads from its title and from its page number.
      else if (staying[0]?.link)
        kept.push(...this.place(frame, [{ link: staying[0].link, ...boxAround(staying) }]))
    }
    return kept
  }

  /** Returns an annotation for each place. */
  place(frame: Frame, links: readonly PlacedLink[]): PDFObject[] {
    const { context } = this.document
    const toUserSpace = inverseTransform(frame.matrix)
    return links.flatMap(({ link, ...box }) => {
      const annotation = this.#sources.get(link)?.clone()
      if (!annotation) return []
      for (const entry of ENTRIES_OF_PLACE) annotation.delete(entry)
      const { left, top, right, bottom } = transformBox(box, toUserSpace)
      annotation.set(RECT, context.obj([left, top, right, bottom]))
      return context.register(annotation)
    })
  }
}

/** Returns undefined for a damaged annotation, which stays as it is. */
function areaOf(annotation: PDFDict): Box | undefined {
  const rect = annotation.lookup(RECT)
  const isWhole =
    rect instanceof PDFArray &&
    rect.size() === 4 &&
    rect.asArray().every((_, at) => rect.lookup(at) instanceof PDFNumber)
  if (!isWhole) return undefined
  const { x, y, width, height } = rect.asRectangle()
  return { left: x, top: y, right: x + width, bottom: y + height }
}

const isSameArea = (a: Box, b: Box) =>
  (['left', 'top', 'right', 'bottom'] as const).every((side) => Math.abs(a[side] - b[side]) < 0.01)
