// The paragraphs to translate. They keep only what typesetting needs, since all of a book's are in memory at once.
import { type AnalyzedPage, PROSE_KINDS, type Span, type TextBlock } from '../common/pages/model'
import { interruptsText } from '../common/pages/text/flow'
import { appendSpans, textOfSpans } from '../common/pages/text/spans'
import { markOf } from './marks'
import type { Cut } from './rewrite/cuts'
import type { PageRewrite } from './rewrite/page-rewrite'
import { type Look, lookOf, type Slot, slotsOf } from './typeset/slots'

export interface Paragraph {
  /** A formula's text is its mark. */
  spans: Span[]
  /** By mark. */
  formulas: Map<string, Cut>
  /** The bullet or number of a list item. */
  marker?: Cut | string
  look: Look
  /** More than one when it goes on in another column or page. */
  slots: Slot[]
}

const ADDRESS = /\S+@\S+|(?:https?:|www\.)\S+/g

export const sourceTextOf = ({ spans }: Paragraph) => textOfSpans(spans).trim()

/** Leaves out blocks that have no words, only formulas, numbers, code or addresses. */
export const toTranslate = (blocks: readonly TextBlock[]) =>
  blocks.filter(({ kind, spans, continues }) => {
    const words = spans.filter(({ style }) => style !== 'formula' && style !== 'code')
    const hasWords = /\p{L}{2}|\p{Lo}/u.test(textOfSpans(words).replace(ADDRESS, ''))
    return (hasWords || continues) && PROSE_KINDS.some((prose) => prose === kind)
  })

export class ParagraphCollector {
  readonly paragraphs: Paragraph[] = []
  /** The last paragraph of the running text. */
  #open?: Paragraph

  /** Without a rewrite the page has nothing to translate. */
  addPage(page: AnalyzedPage, rewrite: PageRewrite | undefined) {
    const translated = new Set(toTranslate(page.blocks))
    for (const block of page.blocks) {
      const paragraph = rewrite && translated.has(block) ? this.#add(block, page, rewrite) : undefined
      if (!interruptsText(block.kind)) this.#open = paragraph
    }
  }

  #add(block: TextBlock, page: AnalyzedPage, rewrite: PageRewrite): Paragraph {
    const baseline = block.lines[0]?.baseline ?? 0
    const paragraph: Paragraph = (block.continues && this.#open) || {
      spans: [],
      formulas: new Map(),
      marker: rewrite.cutOut(block.marker, baseline) ?? textOfSpans(block.marker),
      look: lookOf(block),
      slots: [],
    }
    if (!paragraph.slots.length) this.paragraphs.push(paragraph)
    const ownText = textOfSpans([...paragraph.spans, ...block.spans])
    const spans = block.spans.map(({ text, style, glyphs = [] }): Span => {
      const line = block.lines.find((one) => glyphs[0] && one.glyphs.includes(glyphs[0]))
      const cut = line && rewrite.cutOut(glyphs, line.baseline)
      if (!cut) return { text, style: style === 'formula' ? 'plain' : style }
      let number = paragraph.formulas.size + 1
      while (paragraph.formulas.has(markOf(number)) || ownText.includes(markOf(number))) number++
      paragraph.formulas.set(markOf(number), cut)
      return { text: markOf(number), style }
    })
    appendSpans(paragraph.spans, spans, block.continues ?? 'direct')
    paragraph.slots.push(...slotsOf(block, page))
    return paragraph
  }
}
