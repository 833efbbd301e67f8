// Separates texts that stand far apart on one line, like a note at the foot of a page and its date, so that each keeps
// its place.
import { areNear, type Box, boxAround, contains, grow, widthOf } from '../common/pages/box'
import { toSegment } from '../common/pages/layout/segments'
import { type AnalyzedPage, PROSE_KINDS, type Segment, type TextBlock } from '../common/pages/model'
import { spansOfLines } from '../common/pages/text/spans'
import { MAX_WIDE_BLANK_EM } from './wide-blanks'

const MIN_DISTANCE_EM = 2
/** A much longer text belongs to the short one before it, like the explanation of an option. */
const MAX_EXPLANATION_RATIO = 3

export const separateFarTexts = (page: AnalyzedPage): AnalyzedPage => ({
  ...page,
  blocks: page.blocks.flatMap((block) => separate(block, page)),
})

function separate(block: TextBlock, page: AnalyzedPage): TextBlock[] {
  const { kind, lines, marker, entryEnd, continues } = block
  const [line] = lines
  const isText = PROSE_KINDS.some((prose) => prose === kind)
  if (!line || lines.length > 1 || !isText || marker.length || entryEnd || continues) return [block]
  const texts: Segment[][] = []
  for (const segment of line.segments) {
    const text = texts.at(-1)
    if (text && !isFar(boxAround(text), segment, block, page)) text.push(segment)
    else texts.push([segment])
  }
  if (texts.length === 1) return [block]
  return texts.map((segments) => {
    const glyphs = segments.flatMap((segment) => segment.glyphs)
    const part = { ...toSegment(glyphs), baseline: line.baseline, segments }
    return { ...block, ...boxAround([part]), lines: [part], spans: spansOfLines([part], new Set()) }
  })
}

function isFar(text: Box, next: Segment, block: TextBlock, { blocks, shapes }: AnalyzedPage): boolean {
  const gap = { ...block, left: text.right, right: next.left }
  const isExplained = widthOf(next) > widthOf(text) * MAX_EXPLANATION_RATIO
  if (widthOf(gap) < block.size * (isExplained ? MAX_WIDE_BLANK_EM : MIN_DISTANCE_EM)) return false
  // A sentence can go on behind a formula or a small picture.
  const isFilled =
    blocks.some((other) => other !== block && areNear(other, gap, -1)) ||
    shapes.some((shape) => shape.kind !== 'rule' && contains(grow(gap, 1), shape))
  return !isFilled
}
