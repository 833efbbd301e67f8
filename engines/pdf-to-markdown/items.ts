// Collects the blocks of all pages into the items of a document: whole paragraphs, lists, and floats with their captions.
import { minBy, round } from 'es-toolkit'
import { inverseTransform, unionRects } from '../../base/pdf/geometry'
import type { Rect } from '../../base/pdf/types'
import { type Box, boxAround, overlapX, overlapY, toBox, transformBox, widthOf } from '../common/pages/box'
import { textStart } from '../common/pages/layout/paragraphs'
import { CODE_CAPTION, TABLE_CAPTION } from '../common/pages/layout/patterns'
import { glyphsOf, rawTextOf } from '../common/pages/layout/roles'
import type { AnalyzedPage, Block, Frame, Line, Span, TextBlock } from '../common/pages/model'
import { median } from '../common/pages/statistics'
import { isRightToLeft } from '../common/pages/text/characters'
import { interruptsText } from '../common/pages/text/flow'
import { appendSpans, textOfSpans } from '../common/pages/text/spans'
import { type HeadingLook, headingLevels, lookOf } from './heading-levels'
import { isWebLink } from './inline-markdown'

export interface ListEntry {
  marker: string
  spans: Span[]
}

/** Where the text of an entry begins, since its number may be set against it. */
export interface Indent {
  /** On the page, in points. */
  x: number
  /** From the edge of the column, which is uncertain where it holds nothing but lists. */
  em: number
}

export type ItemContent =
  | { type: 'paragraph' | 'footnote' | 'pageNumber'; spans: Span[] }
  | { type: 'heading'; spans: Span[]; look: HeadingLook; level: number }
  | ({ type: 'listItem'; indent: Indent } & ListEntry)
  | { type: 'references'; entries: ListEntry[] }
  | { type: 'code'; code: string }
  | { type: 'figure' | 'formula'; picture: string; caption?: Span[] }
  /** A table has either its cells or, shown as a picture, only its lines. */
  | { type: 'table'; picture: string; caption?: Span[]; cells?: string[][]; text?: string }

/** An item belongs to the page on which it begins. `lines` are its lines on that page. */
export type Item = ItemContent & { box: Rect; lines: { box: Rect; text: string }[] }

export interface ConvertedPage {
  index: number
  size: [width: number, height: number]
  items: Item[]
}

const MAX_CAPTION_GAP_EM = 4

export class ItemCollector {
  readonly #pages: ConvertedPage[] = []
  /** The last item of the running text, which later blocks may continue. */
  #open?: Item

  /** `outlineDepths` holds the headings that the document's outline lists. */
  addPage(
    { index, frame, blocks }: AnalyzedPage,
    pictures: ReadonlyMap<Block, string>,
    outlineDepths: ReadonlyMap<Block, number>,
  ) {
    const items: Item[] = []
    const captions = pairCaptions(blocks)
    const paired = new Set(captions.values())
    for (const block of blocks) {
      if (block.kind === 'runningHead' || paired.has(block)) continue
      const outlineDepth = outlineDepths.get(block)
      const content = outlineDepth
        ? headingOf(block, outlineDepth)
        : contentOf(block, pictures.get(block), captions.get(block))
      const item = { ...content, ...placeOf(block, frame) }
      const open = this.#open
      const areReferences = open === items.at(-1) && 'entries' in item && open?.type === item.type
      if (open && (block.continues || areReferences)) {
        extendItem(open, item, block)
        if (items.includes(open)) extendPlace(open, item)
        continue
      }
      items.push(item)
      if (!interruptsText(block)) this.#open = item
    }
    // The reading view treats the page number as the end of its page.
    items.sort((a, b) => Number(a.type === 'pageNumber') - Number(b.type === 'pageNumber'))
    this.#pages.push({ index, size: [frame.view[2], frame.view[3]], items })
  }

  finish(): ConvertedPage[] {
    this.#unmarkContentsEntries()
    const headings = this.#pages.flatMap(({ items }) => items).filter((item) => item.type === 'heading')
    const levels = headingLevels(headings.map(({ look }) => look))
    for (const [at, heading] of headings.entries()) heading.level = levels[at] ?? 1
    return this.#pages
  }

  /** A single entry of a table of contents looks like a heading. It has the text of a later heading, and its page. */
  #unmarkContentsEntries() {
    const laterTitles = new Set<string>()
    for (const page of this.#pages.toReversed()) {
      for (const [at, item] of [...page.items.entries()].reverse()) {
        if (item.type !== 'heading') continue
        const text = textOfSpans(item.spans).trim()
        const [, title = '', number] = /^(.*\S)\s+(\d{1,4})$/.exec(text) ?? []
        if (laterTitles.has(title)) {
          const { box, lines } = item
          const spans: Span[] = [{ text: `${title} … ${number}`, style: 'plain' }]
          page.items[at] = { type: 'listItem', marker: '', spans, indent: { x: box[0], em: 0 }, box, lines }
        }
        laterTitles.add(text)
      }
    }
  }
}

/** Returns the caption of each figure and table that has one. */
function pairCaptions(blocks: readonly TextBlock[]): Map<Block, TextBlock> {
  const pairs = new Map<Block, TextBlock>()
  for (const caption of blocks.filter(
    (block) => block.kind === 'caption' && !CODE_CAPTION.test(rawTextOf(block)),
  )) {
    const kind = TABLE_CAPTION.test(rawTextOf(caption)) ? 'table' : 'figure'
    const distance = (float: Block) => Math.max(-overlapX(float, caption), -overlapY(float, caption))
    const float = minBy(
      blocks.filter((block) => block.kind === kind && !pairs.has(block)),
      distance,
    )
    if (float && distance(float) < caption.size * MAX_CAPTION_GAP_EM) pairs.set(float, caption)
  }
  return pairs
}

function contentOf(block: TextBlock, picture = '', caption?: TextBlock): ItemContent {
  const spans = withoutGlyphs(block.spans)
  const marker = block.marker.map(({ text }) => text).join('')
  switch (block.kind) {
    case 'title':
    case 'heading':
      return headingOf(block)
    case 'listItem':
      return { type: 'listItem', indent: indentOf(block), marker, spans }
    case 'reference':
      return { type: 'references', entries: [{ marker, spans }] }
    case 'code':
      return { type: 'code', code: codeOf(block.lines) }
    case 'table': {
      const texts = block.cells?.rows.map((row) => row.map((cell) => textOfSpans(cell.spans)))
      const cells = isRightToLeft(glyphsOf(block)) ? texts?.map((row) => row.toReversed()) : texts
      const text = cells ? undefined : block.lines.map((line) => line.text).join('\n')
      return { type: 'table', picture, caption: caption && withoutGlyphs(caption.spans), cells, text }
    }
    case 'figure':
    case 'formula':
      return { type: block.kind, picture, caption: caption && withoutGlyphs(caption.spans) }
    case 'footnote':
    case 'pageNumber':
      return { type: block.kind, spans }
    default:
      return { type: 'paragraph', spans }
  }
}

function indentOf({ lines: [first], column, size }: Block): Indent {
  if (!first) return { x: 0, em: 0 }
  if (isRightToLeft(first.glyphs)) return { x: first.right, em: (column.right - first.right) / size }
  const x = textStart(first)
  return { x, em: (x - column.left) / size }
}

function headingOf(block: TextBlock, outlineDepth?: number): ItemContent {
  // A numbered heading that was taken for an item of a list has its number apart.
  const marker = block.marker.map(({ text }) => text).join('')
  const spans = withoutGlyphs(block.spans)
  if (marker) spans.unshift({ text: `${marker} `, style: 'plain' })
  return { type: 'heading', spans, look: { ...lookOf(block), outlineDepth }, level: 1 }
}

/** Removes the glyphs, which would keep their whole page in memory, and links that lead to places within the document. */
function withoutGlyphs(spans: Span[]): Span[] {
  const joined: Span[] = []
  appendSpans(
    joined,
    spans.map(({ text, style, link }) => ({ text, style, ...(isWebLink(link) && { link }) })),
    'direct',
  )
  return joined
}

/** Restores indents, alignment and empty lines from the positions of the glyphs. */
function codeOf(lines: readonly Line[]): string {
  const { left } = boxAround(lines)
  const cell =
    median(lines.flatMap(({ glyphs }) => glyphs.map((glyph) => widthOf(glyph) / (glyph.text.length || 1)))) ||
    1
  const pitches = lines.map((line, at) => line.baseline - (lines[at - 1] ?? line).baseline)
  const pitch = Math.min(...pitches.filter(Boolean), (lines[0]?.size ?? 0) * 1.5)
  const rows = lines.map(({ segments }, at) => {
    let row = ''
    for (const segment of segments) {
      row +=
        ' '.repeat(Math.max(row ? 1 : 0, Math.round((segment.left - left) / cell) - row.length)) +
        segment.text
    }
    return (pitches[at] ?? 0) > pitch * 1.6 ? `\n${row}` : row
  })
  return rows.join('\n')
}

/**
 * The reader finds a box at [x0, height − y1, x1, height − y0] of the PDF's own coordinates. So boxes are measured from the top
 * of the unrotated page and from the left of its coordinates, whatever the crop box is.
 */
function placeOf(block: Block, { matrix, view }: Frame): Pick<Item, 'box' | 'lines'> {
  const toRect = (box: Box): Rect => {
    const { left, top, right, bottom } = transformBox(box, inverseTransform(matrix))
    return [left, view[3] - bottom, right, view[3] - top].map((value) => round(value, 1)) as Rect
  }
  const hasPicture = block.kind === 'figure' || block.kind === 'table' || block.kind === 'formula'
  return {
    box: toRect(block),
    lines: hasPicture ? [] : block.lines.map((line) => ({ box: toRect(line), text: line.text })),
  }
}

/** The box stays in the first column. The lines in other columns are added, so that they are highlighted too. */
function extendPlace(open: Item, { box, lines }: Item) {
  open.lines.push(...lines)
  if (overlapX(toBox(open.box), toBox(box)) > 0) open.box = unionRects([open.box, box]) ?? box
}

function extendItem(open: Item, item: Item, { continues, spans }: TextBlock) {
  if (open.type === 'code' && item.type === 'code') open.code += `\n${item.code}`
  else if ('spans' in open && continues) appendSpans(open.spans, withoutGlyphs(spans), continues)
  else if ('entries' in open && continues)
    appendSpans(open.entries.at(-1)?.spans ?? [], withoutGlyphs(spans), continues)
  else if ('entries' in open && 'entries' in item) open.entries.push(...item.entries)
}
