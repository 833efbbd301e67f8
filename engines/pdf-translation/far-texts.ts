// Separates texts that stand far apart on one line, like a note at the foot of a page and its date, so that each keeps
// its place.
import type { TranslationLanguage } from '../../base/translation/languages'
import { type Box, boxAround, widthOf } from '../common/pages/box'
import { isMathGlyph } from '../common/pages/layout/formulas'
import { STARTS_LOWERCASE } from '../common/pages/layout/patterns'
import { toSegment } from '../common/pages/layout/segments'
import {
  type AnalyzedPage,
  type Line,
  PROSE_KINDS,
  type Segment,
  type TextBlock,
} from '../common/pages/model'
import { shareOf } from '../common/pages/statistics'
import { spansOfLines } from '../common/pages/text/spans'
import { MAX_WIDE_BLANK_EM } from './wide-blanks'

const MIN_DISTANCE_EM = 2
/** A much longer text belongs to the short one before it, like the explanation of an option. */
const MAX_EXPLANATION_RATIO = 3

export const separateFarTexts = (page: AnalyzedPage, language: TranslationLanguage): AnalyzedPage => ({
  ...page,
  blocks: page.blocks.flatMap((block) => separate(block, language)),
})

function separate(block: TextBlock, language: TranslationLanguage): TextBlock[] {
  const { kind, lines, marker, entryEnd, continues } = block
  const isText = PROSE_KINDS.some((prose) => prose === kind)
  if (!isText || marker.length || entryEnd || continues) return [block]
  const found = lines.map((line) => textsOf(line, block))
  if (found.every((texts) => texts.length === 1)) return [block]
  const withLines = (own: Line[]): TextBlock => ({
    ...block,
    ...boxAround(own),
    lines: own,
    spans: spansOfLines(own, new Set()),
  })
  const separated: TextBlock[] = []
  let others: Line[] = []
  for (const texts of found) {
    if (texts.length === 1) others.push(...texts)
    else {
      if (others.length) separated.push(withLines(others))
      separated.push(...texts.map((text) => inOwnColumn(withLines([text]), language)))
      others = []
    }
  }
  return others.length ? [...separated, withLines(others)] : separated
}

function textsOf(line: Line, block: TextBlock): Line[] {
  const texts: Segment[][] = []
  for (const [at, segment] of line.segments.entries()) {
    const text = texts.at(-1)
    const isOneText = block.lines.length > 1 || isInSentence(line.segments, at)
    if (text && !isFar(boxAround(text), segment, block.size, isOneText)) text.push(segment)
    else texts.push([segment])
  }
  if (texts.length === 1) return [line]
  return texts.map((segments) => {
    const glyphs = segments.flatMap((segment) => segment.glyphs)
    return { ...toSegment(glyphs), baseline: line.baseline, segments }
  })
}

/** Tells whether the blank before a segment belongs to a formula within a sentence, since some have much room. */
function isInSentence(segments: readonly Segment[], at: number): boolean {
  const isFormula = ({ glyphs }: Segment) => shareOf(glyphs, isMathGlyph) > 0.5
  const words = segments.slice(at).find((segment) => !isFormula(segment))
  return (
    segments.slice(Math.max(0, at - 1), at + 1).some(isFormula) && STARTS_LOWERCASE.test(words?.text ?? '')
  )
}

/** Returns the text with the room that it may use. Text from right to left would begin at the far end of more room. */
function inOwnColumn(text: TextBlock, { direction }: TranslationLanguage): TextBlock {
  const reach = direction === 'rtl' ? 0 : widthOf(text)
  const isAtRightEdge = text.column.right - text.right < text.size * 0.3
  const edges = isAtRightEdge
    ? { left: text.left - reach, right: text.right }
    : { left: text.left, right: text.right + reach }
  return { ...text, column: { ...text.column, ...edges } }
}

function isFar(text: Box, next: Segment, size: number, isOneText: boolean): boolean {
  const isExplained = isOneText || widthOf(next) > widthOf(text) * MAX_EXPLANATION_RATIO
  return next.left - text.right > size * (isExplained ? MAX_WIDE_BLANK_EM : MIN_DISTANCE_EM)
}
