// Follows the running text from page to page, to find references and paragraphs that continue in the next column.
import { jointBetween, wholeWordsOf } from '../../../../base/line-joint'
import { widthOf } from '../box'
import { entryEndOf } from '../layout/contents'
import { badgeOf, haveSameSize, markerOf, textStart } from '../layout/paragraphs'
import { BULLET, ITEM_NUMBER, REFERENCES_HEADING, SENTENCE_END, STARTS_LOWERCASE } from '../layout/patterns'
import { rawTextOf } from '../layout/roles'
import { toSegment } from '../layout/segments'
import type { Block, BlockKind, Line, Segment, Span, TextBlock } from '../model'
import { spansOfLines } from './spans'

/** Kinds of blocks that may stand in the middle of a paragraph. */
const INTERRUPTIONS: readonly BlockKind[] = [
  'figure',
  'table',
  'cell',
  'caption',
  'footnote',
  'marginNote',
  'runningHead',
  'pageNumber',
]
/**
 * Blocks of these kinds get empty spans and no marker from `#withText`. Their lines stay on the
 * block.
 */
const WITHOUT_TEXT: readonly BlockKind[] = ['figure', 'table', 'formula', 'code']

/**
 * Matches years from 1600 to 2099. There is no word boundary at the end, so that "2019a" counts
 * too, while "12019" doesn't because of the one at the start.
 */
const YEAR = /\b(1[6-9]|20)\d\d/

export const interruptsText = ({ kind, isFloat }: Block) => isFloat || INTERRUPTIONS.includes(kind)

/**
 * The vocabulary helps to decide how two lines are joined, so words that are collected after a
 * page was added no longer affect that page.
 */
export class TextFlow {
  readonly #vocabulary = new Set<string>()
  /**
   * The latest block that is no interruption. Figures, footnotes and the like only set
   * `isInterrupted`, so the paragraph before them can still be continued after them.
   */
  #last?: { block: TextBlock; pageIndex: number; isInterrupted: boolean }
  #isInReferences = false

  collectWords(segments: readonly Segment[]) {
    for (const { text } of segments) {
      for (const word of wholeWordsOf(text)) this.#vocabulary.add(word)
    }
  }

  /** Returns the blocks with their text. Must be called for each page, in ascending order. */
  addPage(blocks: readonly Block[], pageIndex: number): TextBlock[] {
    // One page without running text may lie between the two parts: after page 3, page 5 can still
    // continue the text, but page 6 can't.
    if (this.#last && pageIndex > this.#last.pageIndex + 2) this.#last = undefined
    return blocks.map((block) => this.#add(block, pageIndex))
  }

  /** Forgets the previous page. Must be called between two pages that don't follow each other. */
  interrupt() {
    this.#last = undefined
    this.#isInReferences = false
  }

  /**
   * The kind is settled before the text is made, because only a list item gets a marker: one that
   * turns into a reference keeps its number in its text.
   */
  #add(found: Block, pageIndex: number): TextBlock {
    const block = this.#withText({ ...found, kind: this.#kindOf(found) })
    const last = this.#last
    if (interruptsText(block)) {
      if (last) last.isInterrupted = true
      return block
    }
    // Neighbours in the same column of the same page, with nothing between them, stay separate
    // blocks. Columns are compared by identity, so blocks of one column must share the same
    // object.
    const isElsewhere =
      last && (last.isInterrupted || last.pageIndex !== pageIndex || last.block.column !== block.column)
    if (isElsewhere && continuesBlock(last.block, block)) {
      // Taking over the kind lets a chain go on: a paragraph that continues a reference becomes
      // one itself, and is then compared as such with the block after it.
      block.kind = last.block.kind
      block.continues = jointBetween(last.block.lines.at(-1)?.text ?? '', rawTextOf(block), this.#vocabulary)
    }
    this.#last = { block, pageIndex, isInterrupted: false }
    return block
  }

  /**
   * Also updates the state: each heading or title starts or ends the references, so blocks must
   * come in reading order. Cells of tables don't pass through here and keep their kind.
   */
  #kindOf(block: Block): BlockKind {
    if (block.kind === 'heading' || block.kind === 'title')
      this.#isInReferences = REFERENCES_HEADING.test(rawTextOf(block))
    // A section may also be about references, and an appendix may follow them without a heading.
    const isEntry =
      block.kind === 'listItem' ||
      (block.kind === 'paragraph' && (YEAR.test(rawTextOf(block)) || hasHangingIndent(block)))
    return this.#isInReferences && isEntry ? 'reference' : block.kind
  }

  /** The row of dots in a table of contents becomes one ellipsis. */
  #spansOf(lines: Line[], entryEnd: TextBlock['entryEnd']): Span[] {
    // The cast holds because `#withText` returns early for a block without lines.
    const last = lines.at(-1) as Line
    if (!entryEnd) return spansOfLines(lines, this.#vocabulary)
    const { dots, number } = entryEnd
    const end = new Set([...dots, ...number])
    // Glyphs are matched by identity, so a point or digit elsewhere in the entry stays.
    const entry = { ...last, glyphs: last.glyphs.filter((glyph) => !end.has(glyph)) }
    const spans = spansOfLines([...lines.slice(0, -1), entry], this.#vocabulary)
    return [...spans, { text: ` … ${number.map(({ text }) => text).join('')}`, style: 'plain' }]
  }

  #withText({ cells, ...block }: Block): TextBlock {
    const [first, ...others] = block.lines
    if (cells) {
      const rows = cells.rows.map((row) => row.map((cell) => this.#withText(cell)))
      return { ...block, cells: { ...cells, rows }, spans: [], marker: [] }
    }
    if (!first || WITHOUT_TEXT.includes(block.kind)) return { ...block, spans: [], marker: [] }
    const hasMarker =
      block.kind === 'listItem' && (BULLET.test(first.text) || ITEM_NUMBER.test(first.text) || badgeOf(first))
    const marker = hasMarker ? [...markerOf(first)] : []
    // If the marker is the whole line, `rest` is empty and the line is kept as it is. Otherwise
    // the baseline of the full line is put back, since raised and lowered characters are measured
    // from it.
    const rest = first.glyphs.filter((glyph) => !marker.includes(glyph))
    const text: Line =
      marker.length && rest.length ? { ...first, ...toSegment(rest), baseline: first.baseline } : first
    const lines = [text, ...others]
    const entryEnd = entryEndOf(lines.at(-1) as Line, block.isPlainEntry)
    return { ...block, spans: this.#spansOf(lines, entryEnd), marker, entryEnd }
  }
}

/**
 * At size 10, the second line must start more than 5 units to the right of the first. A block of
 * one line has no hanging indent.
 */
const hasHangingIndent = ({ lines: [first, second], size }: Block) =>
  first && second && second.left - first.left > size * 0.5

/**
 * Judges by kind and size first, then by the layout of the last line before the break and the
 * first lines after it. The order matters: each test relies on the cases that the earlier ones
 * have settled.
 */
function continuesBlock(before: TextBlock, block: TextBlock): boolean {
  if (before.kind === 'code' || block.kind === 'code') return before.kind === block.kind
  const isReference = before.kind === 'reference'
  const fits = isReference ? ['reference', 'paragraph'].includes(block.kind) : block.kind === 'paragraph'
  if (!fits || !['paragraph', 'listItem', 'reference'].includes(before.kind) || !haveSameSize(before, block))
    return false
  const [end, start, second] = [before.lines.at(-1) as Line, block.lines[0] as Line, block.lines[1]]
  // The last line must end less than 3 em before the expected right edge. That edge is the block's
  // own, but at least 80% of the column's width from the block's left. In a column from 0 to 200,
  // a single line from 0 to 90 at size 10 misses the edge of 160 by 70, so it isn't full; one to
  // 140 misses it by 20 and is.
  const isFull =
    Math.min(before.column.right, Math.max(before.right, before.left + widthOf(before.column) * 0.8)) -
      end.right <
    end.size * 3
  const indentEm = (start.left - block.column.left) / start.size
  // The rest of a reference starts at the hanging indent, level with its second line, whereas a
  // new entry starts further left.
  if (isReference)
    return (
      isFull && indentEm > 0.5 && textStart(start) === start.left && start.left - (second ?? start).left > -1
    )
  if (!SENTENCE_END.test(end.text) && STARTS_LOWERCASE.test(start.text))
    return isFull || before.lines.length > 1
  // Without a second line to compare, the column's edge must do. This counts only after a
  // paragraph, since the rest of a list item is itself indented.
  const isIndented = second
    ? start.left - second.left > start.size * 0.5
    : indentEm > 0.5 && before.kind === 'paragraph'
  if (!isFull || isIndented || block.spans[0]?.style === 'bold' || widthOf(end) < end.size * 12) return false
  // Two single lines give too little evidence to join them.
  if (!second && before.lines.length === 1) return false
  // After a full stop only a justified last line and a missing indent tell that the paragraph goes on.
  const isIndentUsual = before.continues || (before.lines[0] as Line).left - end.left > end.size * 0.5
  return !SENTENCE_END.test(end.text) || (Boolean(isIndentUsual) && before.column.right - end.right < 1)
}
