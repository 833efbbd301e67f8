// Groups the lines of each column into paragraphs, code, formulas and tables, with the floats in their places.
import { partition } from 'es-toolkit'
import { type Box, boxAround, centerY } from '../box'
import type { Block, BlockKind, Line, Segment } from '../model'
import { median, shareOf } from '../statistics'
import { type Column, isSegment } from './columns'
import { findPlainEntries, mayEndEntry } from './contents'
import { findDisplayFormulas } from './formulas'
import { type ColumnMeasures, continuesParagraph, isIndentedStart, measurePitch } from './paragraphs'
import { LEADER, SENTENCE_END } from './patterns'
import { findLines, isCode, isCodeLine, isProse, startsWithMark, usualEdges } from './segments'
import { countUnruledRows } from './tables'

/** Code may contain empty lines, so its lines can be this far apart. */
const MAX_CODE_GAP_EM = 2.9
/**
 * Measured in the size of the lower formula's first line: at 10 pt, rows less than 1.5 pt apart
 * are one formula. Rows that overlap have a negative gap and always pass.
 */
const MAX_FORMULA_GAP_EM = 0.15

/** Returns the blocks of each column. All running text is of the kind "paragraph" so far. */
export function findBlocks(
  columns: readonly Column[],
  isScan: boolean,
  notes: readonly Segment[] = [],
): Block[][] {
  const parts = columns.map(({ area, items }) => {
    const [segments, floats] = partition(items, isSegment)
    const lines = findLines(segments)
    return { area: textAreaOf(lines, area), lines, floats }
  })
  // The pitch is measured over the lines of all columns at once, so no column can be grouped
  // before every column has its lines.
  const pitchEm = measurePitch(parts.map(({ lines }) => lines))
  const terms = notes.filter(isCode)
  return parts.map(({ area, lines, floats }) => {
    const blocks = groupLines(lines, { area, pitchEm, isScan, terms })
    // Text is grouped first, then each float goes before the first block that begins below its
    // centre: one centred at 300 precedes a block with its top at 310. Without such a block it
    // goes last.
    for (const float of floats.sort((a, b) => a.top - b.top || a.left - b.left)) {
      // The float's own box comes last to replace that of its lines, which would leave out the
      // drawing around them.
      const block = { ...toBlock(float.kind, findLines(float.segments), area), ...boxAround([float]) }
      const next = blocks.findIndex((other) => other.top > centerY(float))
      blocks.splice(next < 0 ? blocks.length : next, 0, block)
    }
    return blocks
  })
}

export const toBlock = (kind: BlockKind, lines: Line[], column: Box): Block => ({
  ...boxAround(lines),
  kind,
  lines,
  column,
  size: median(lines.map(({ size }) => size)),
})

/**
 * Narrows the column to the usual edges of its prose. Fewer than five such lines prove too little,
 * and so do edges much closer than the column: of 200 pt, edges 180 pt apart are taken, but 160 pt
 * are not.
 */
function textAreaOf(lines: readonly Line[], area: Box): Box {
  const prose = lines.filter((line) => isProse(line) && !isCode(line))
  if (prose.length < 5) return area
  const { left, right } = usualEdges(prose)
  const isMuchNarrower = right - left < (area.right - area.left) * 0.85
  return isMuchNarrower ? area : { ...area, left, right }
}

/**
 * Each round takes a whole formula, a run of table rows or a single line, and moves on by as many
 * lines. A formula is looked up by its first line, so its lines must follow each other in `lines`.
 */
function groupLines(lines: readonly Line[], measures: ColumnMeasures): Block[] {
  const formulas = new Map(findDisplayFormulas(lines, measures.area).map((formula) => [formula[0], formula]))
  const plainEntries = findPlainEntries(lines)
  const groups: { kind: BlockKind; lines: Line[]; isPlainEntry?: boolean }[] = []
  for (let at = 0; at < lines.length; ) {
    const line = lines[at] as Line
    const last = groups.at(-1)
    const formula = formulas.get(line)
    const isPlainEntry = !formula && plainEntries.has(line)
    const rows = formula || isPlainEntry ? 0 : countUnruledRows(lines, at)
    // Without rows one line is still taken, or the loop would never end.
    const taken = formula ?? lines.slice(at, at + Math.max(1, rows))
    if (formula && last?.kind === 'formula' && isPartOfFormulaAbove(last.lines, formula))
      last.lines.push(...formula)
    else if (formula || rows) groups.push({ kind: formula ? 'formula' : 'table', lines: taken })
    else if (last?.kind === 'code' && continuesCode(last.lines, line)) last.lines.push(line)
    else if (
      last?.kind === 'paragraph' &&
      !last.isPlainEntry &&
      continuesText(last.lines, line, lines[at + 1], measures) &&
      (!(isPlainEntry || LEADER.test(line.text)) || mayEndEntry(last.lines.at(-1) as Line, line))
    ) {
      // A line with a page number joins only if the line above reaches past its centre. If it runs
      // from 100 to 400, a line above that ends at 200 is left alone.
      last.lines.push(line)
      // Once the line with the number has joined, the entry is complete and the next line begins a
      // new block.
      last.isPlainEntry = isPlainEntry
    } else groups.push({ kind: isCodeLine(line) ? 'code' : 'paragraph', lines: [line], isPlainEntry })
    at += taken.length
  }
  return groups.map(({ kind, lines, isPlainEntry }) => ({
    ...toBlock(kind, lines, measures.area),
    isPlainEntry,
  }))
}

/** The rows of one formula reach into each other, unlike formulas that follow each other. */
const isPartOfFormulaAbove = (above: Line[], formula: Line[]) =>
  boxAround(formula).top - boxAround(above).bottom < (formula[0] as Line).size * MAX_FORMULA_GAP_EM

function continuesCode(code: readonly Line[], line: Line): boolean {
  // A single segment that starts with a mark in a proportional font ends the code, however close
  // it is.
  if (line.glyphs[0]?.font.isMono === false && line.segments.length === 1 && startsWithMark(line))
    return false
  const gapEm = (line.top - (code.at(-1) as Line).bottom) / line.size
  const isMostlyCode = shareOf(line.glyphs, ({ font }) => font.isMono) > 0.6 && gapEm < 0.4
  // At 10 pt, a mostly monospaced line joins within 4 pt, while one that passes as code by itself
  // may follow an empty line, up to 29 pt below.
  return isMostlyCode || (isCodeLine(line) && gapEm < MAX_CODE_GAP_EM)
}

function continuesText(
  paragraph: readonly Line[],
  line: Line,
  next: Line | undefined,
  measures: ColumnMeasures,
): boolean {
  const previous = paragraph.at(-1) as Line
  // An address or a command may fill a line of a paragraph.
  const endsInCode = previous.glyphs.at(-1)?.font.isMono
  if (
    isCodeLine(line) &&
    !endsInCode &&
    SENTENCE_END.test(previous.text) &&
    !/^(https?:|www\.|doi)/i.test(line.text)
  )
    return false
  // Asked only for the second line, while `previous` is still the paragraph's first.
  if (paragraph.length === 1 && isIndentedStart(previous, line, next, measures.area)) return false
  return continuesParagraph(paragraph, line, measures)
}
