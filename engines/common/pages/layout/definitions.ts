// The entries of lists of symbols and of other terms: a short term, and what it means.
import { type Box, widthOf } from '../box'
import type { Line } from '../model'
import { LABELED_ENTRY, SENTENCE_END, SYMBOL_ENTRY } from './patterns'
import { isCode } from './segments'

const MAX_TERM_WIDTH_EM = 12
const MIN_TEXT_WIDTH_EM = 20
const EDGE_TOLERANCE_PT = 1

/** Tells whether the lines above `line` are one entry of a list, and `line` begins the next. */
export function startsDefinition(above: readonly Line[], line: Line, area: Box): boolean {
  const [first, previous] = [above[0] as Line, above.at(-1) as Line]
  if (SYMBOL_ENTRY.test(first.text) && SYMBOL_ENTRY.test(line.text)) return true
  const isFull =
    area.right - previous.right < previous.size && widthOf(previous) > previous.size * MIN_TEXT_WIDTH_EM
  if (!isFull && LABELED_ENTRY.test(first.text) && LABELED_ENTRY.test(line.text)) return true
  // Notes in the margin may stand beside each line of a paragraph, which goes on.
  return !(isFull && !SENTENCE_END.test(previous.text)) && sharedMeaningStart(first, line) !== undefined
}

/** Tells whether `line` stands below the meaning of a term. That may have lines that are broken by hand. */
export function continuesDefinition(above: readonly Line[], line: Line, area: Box): boolean {
  const [first, previous] = [above[0] as Line, above.at(-1) as Line]
  const isIndentedText = line.left - area.left > line.size && line.segments.length === 1 && !isCode(line)
  return isIndentedText && !SENTENCE_END.test(previous.text) && meaningStarts(first).some(isNear(line.left))
}

/** Returns the edge from which on both lines explain the terms that they begin with. */
export const sharedMeaningStart = (line: Line, other: Line): number | undefined =>
  meaningStarts(line).find((edge) => meaningStarts(other).some(isNear(edge)))

const isNear = (edge: number) => (other: number) => Math.abs(edge - other) < EDGE_TOLERANCE_PT

/** Returns the edges behind a short term from which on it may be explained. */
const meaningStarts = ({ segments, left, size }: Line) =>
  segments.flatMap((segment, at) => {
    const term = segments[at - 1]
    return term && term.right - left < size * MAX_TERM_WIDTH_EM ? segment.left : []
  })
