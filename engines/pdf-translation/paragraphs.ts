// Collects the paragraphs to translate. They keep only what typesetting needs, since a whole book is in memory at once.
import { sortBy } from 'es-toolkit'
import { markOf } from '../../base/translation/marks'
import { areaOf, areNear } from '../common/pages/box'
import { glyphsOf } from '../common/pages/layout/roles'
import {
  type AnalyzedPage,
  type BlockKind,
  PROSE_KINDS,
  type Span,
  type TextBlock,
} from '../common/pages/model'
import { isRightToLeft } from '../common/pages/text/characters'
import { interruptsText } from '../common/pages/text/flow'
import { appendSpans, textOfSpans } from '../common/pages/text/spans'
import type { Flow, Look, Paragraph, Part } from './model'
import { holdsRule } from './rewrite/cuts'
import { linkOfLine } from './rewrite/links'
import type { PageRewrite } from './rewrite/page-rewrite'
import { findFlows } from './typeset/flows'
import { emphasizeMedium, lookOf } from './typeset/looks'
import { findWideBlanks } from './wide-blanks'

/** Matches addresses, and words with digits like dates, prices and article numbers. */
const NEEDS_NO_TRANSLATION = /\S+@\S+|(?:https?:|www\.)\S+|[\x21-\x7e]*\d[\x21-\x7e]*/g

/** A larger shape is the background of the page. */
const MAX_DRAWING_SHARE = 0.5

/** Leaves out blocks that have no words, only formulas, numbers, code or addresses. */
export const toTranslate = (blocks: readonly TextBlock[]) =>
  blocks.filter(({ kind, spans, continues }) => {
    const words = spans.filter(({ style }) => style !== 'formula' && style !== 'code')
    const hasWords = /\p{L}{2}|\p{Lo}/u.test(textOfSpans(words).replace(NEEDS_NO_TRANSLATION, ''))
    return (hasWords || continues) && PROSE_KINDS.some((prose) => prose === kind)
  })

/**
 * Returns the displayed formulas and the listings in the columns of translated text. Those in a frame or with drawings
 * are left out, since only their glyphs and the bars of fractions could be moved.
 */
export function findInsets(
  { isScan, frame, blocks, shapes }: AnalyzedPage,
  translated: readonly TextBlock[],
): TextBlock[] {
  if (isScan) return []
  const columns = new Set(translated.map(({ column }) => column))
  const drawings = shapes.filter((shape) => areaOf(shape) < frame.width * frame.height * MAX_DRAWING_SHARE)
  const hasDrawing = (block: TextBlock) =>
    drawings.some((shape) => areNear(shape, block, -1) && !(shape.kind === 'rule' && holdsRule(block, shape)))
  return blocks.filter(
    (block) =>
      (block.kind === 'formula' || block.kind === 'code') && columns.has(block.column) && !hasDrawing(block),
  )
}

export class ParagraphCollector {
  /** The paragraphs to translate. */
  readonly paragraphs: Paragraph[] = []
  readonly flows: Flow[] = []
  readonly #looks: { kind: BlockKind; look: Look }[] = []
  readonly #parts = new WeakMap<Paragraph, Part[]>()
  /** The last paragraph of the running text, which the next block may continue. */
  #open?: Paragraph

  /** Without a rewrite the page has nothing to translate. */
  addPage(page: AnalyzedPage, rewrite: PageRewrite | undefined) {
    const translated = new Set(toTranslate(page.blocks))
    const added = new Map<TextBlock, Paragraph>()
    for (const block of page.blocks) {
      const paragraph = rewrite && translated.has(block) ? this.#add(block, rewrite) : undefined
      const inset = rewrite?.insets.has(block) ? insetOf(block, rewrite) : undefined
      if (paragraph || inset) added.set(block, (paragraph ?? inset) as Paragraph)
      if (!interruptsText(block)) this.#open = paragraph
    }
    for (const flow of findFlows(page, added)) this.#addFlow(flow)
  }

  /** Must be called after the last page. */
  finish() {
    emphasizeMedium(this.#looks)
  }

  #addFlow(flow: Flow) {
    this.flows.push(flow)
    for (const part of flow.parts) {
      const earlier = this.#parts.get(part.paragraph) ?? []
      for (const one of earlier) one.laterLineCount += part.lineCount
      if (earlier[0]) indentLikeStart(part, earlier[0])
      this.#parts.set(part.paragraph, [...earlier, part])
    }
  }

  #add(block: TextBlock, rewrite: PageRewrite): Paragraph {
    const baseline = block.lines[0]?.baseline ?? 0
    const continued = block.continues && this.#open
    const paragraph: Paragraph = continued || {
      spans: [],
      formulas: new Map(),
      marker: rewrite.cutOut(block.marker, baseline) ?? textOfSpans(block.marker),
      leader: leaderOf(block, rewrite),
      look: lookOf(block),
      wideBlanks: findWideBlanks(block),
    }
    if (!continued) {
      this.paragraphs.push(paragraph)
      this.#looks.push({ kind: block.kind, look: paragraph.look })
    }
    const ownText = textOfSpans([...paragraph.spans, ...block.spans])
    const spans = block.spans.map(({ glyphs = [], ...span }): Span => {
      const line = block.lines.find((one) => glyphs[0] && one.glyphs.includes(glyphs[0]))
      const cut = line && rewrite.cutOut(glyphs, line.baseline)
      if (!cut) return { ...span, style: span.style === 'formula' ? 'plain' : span.style }
      let number = paragraph.formulas.size + 1
      while (paragraph.formulas.has(markOf(number)) || ownText.includes(markOf(number))) number++
      paragraph.formulas.set(markOf(number), cut)
      return { ...span, text: markOf(number) }
    })
    appendSpans(paragraph.spans, spans, block.continues ?? 'direct')
    return paragraph
  }
}

/** Gives a later part of a paragraph the indents of the first one, since a longer text above can push all of it there. */
function indentLikeStart(part: Part, { markerIndent, firstIndent, otherIndent, lineCount }: Part) {
  const edge = lineCount > 1 ? otherIndent : markerIndent
  const ownEdge = part.firstIndent
  part.markerIndent = ownEdge + markerIndent - edge
  part.firstIndent = ownEdge + firstIndent - edge
}

/** Returns the row of dots behind a contents entry. In Arabic the number is to the left, so that no dots lead to it. */
function leaderOf({ entryEnd, lines }: TextBlock, rewrite: PageRewrite): Paragraph['leader'] {
  const last = lines.at(-1)
  if (!entryEnd || !last || isRightToLeft(last.glyphs)) return undefined
  return rewrite.cutOut(entryEnd.dots, last.baseline)
}

const insetOf = (block: TextBlock, rewrite: PageRewrite): Paragraph => ({
  spans: [],
  formulas: new Map(),
  wideBlanks: [],
  // Viewers read the parts of a formula in the order of the file, which is that of its author.
  inset: rewrite.cutOut(sortBy(glyphsOf(block), ['order']), block.lines.at(-1)?.baseline ?? 0),
  insetLink: linkOfLine(block),
  look: lookOf(block),
})
