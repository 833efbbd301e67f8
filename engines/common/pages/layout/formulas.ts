// Finds the display formulas among the lines of a column.
import { type Box, boxAround, overlapX, overlapY, widthOf } from '../box'
import type { Glyph, Line } from '../model'
import { shareOf } from '../statistics'
import { BULLET, EQUATION_NUMBER, ITEM_NUMBER, LEADER } from './patterns'
import { isCode, isProse } from './segments'

const MATH_CHARACTER = /[\u2190-\u22ff\u27c0-\u27ff\u2a00-\u2aff±×÷\u{1d400}-\u{1d7ff}]/u
export const FUNCTION_NAME =
  /^(sinh?|cosh?|tanh?|log|exp|lim|max|min|sup|inf|arg|det|dim|mod|var|cov|diag|ln|tr)$/i
const MIN_NUMBER_GAP_EM = 1.5
/** Large braces are often drawn in pieces. */
const LEFT_BRACE = /^[{\u23a7-\u23aa\uf8f1-\uf8f4]$/
const MAX_BRACE_GAP_EM = 0.1
const MAX_CASE_GAP_EM = 0.6
const MAX_INDEX_GAP_EM = 0.6
const MAX_INDEX_SIZE_RATIO = 0.85
const STARTS_WITH_WORD = /^\p{Lu}\p{L}{3}/u
const WORD = /[\p{sc=Latin}\p{sc=Cyrillic}]{3,}|\p{Lo}/gu

export const isMathGlyph = ({ font, text }: Glyph) =>
  font.isMath || (!font.isMono && MATH_CHARACTER.test(text))

/** Returns groups of lines that follow each other; each group is one formula. */
export function findDisplayFormulas(lines: readonly Line[], area: Box): Line[][] {
  const formulas: Line[][] = []
  let taken = 0
  for (const [at, line] of lines.entries()) {
    if (at < taken || !isDisplayed(line, lines[at - 1], area)) continue
    let [first, end] = [at, at + 1]
    const belongsToIt = (other: Line | undefined) => {
      const found = lines.slice(first, end)
      return isPartOf(boxAround(found), other, area) || isCaseOf(found, other)
    }
    while (first > taken && belongsToIt(lines[first - 1])) first--
    while (belongsToIt(lines[end])) end++
    formulas.push(lines.slice(first, end))
    taken = end
  }
  return formulas
}

/** Returns the share of a line's glyphs that belong to words of normal size. */
function wordShare({ glyphs, size }: Line): number {
  let text = ''
  for (const [at, glyph] of glyphs.entries()) {
    if (glyph.left - (glyphs[at - 1]?.right ?? 0) > size * 0.14) text += ' '
    text += isMathGlyph(glyph) || glyph.size < size * 0.78 ? ' ' : glyph.text
  }
  const words = (text.match(WORD) ?? []).filter((word) => !FUNCTION_NAME.test(word))
  return words.join('').length / glyphs.length
}

/** Tells whether a line has the number of a formula. On the left that is further from the text than a list's number. */
function isNumbered({ segments, size, text, glyphs }: Line): boolean {
  const [first, second] = segments
  if (second && EQUATION_NUMBER.test(segments.at(-1)?.text ?? '')) return true
  if (!EQUATION_NUMBER.test(text.split(' ', 1)[0] ?? '')) return false
  const isApart = first && second && second.left - first.right > size * MIN_NUMBER_GAP_EM
  return isApart || shareOf(glyphs, isMathGlyph) > 0.25
}

function isDisplayed(line: Line, previous: Line | undefined, area: Box): boolean {
  const hasNumber = isNumbered(line)
  const mathGlyphs = line.glyphs.filter(isMathGlyph).length
  if ((!mathGlyphs && !line.text.includes('=')) || isCode(line) || LEADER.test(line.text)) return false
  const words = wordShare(line)
  if (hasNumber) return words < 0.8
  if (BULLET.test(line.text) || ITEM_NUMBER.test(line.text)) return false
  const indentEm = (line.left - area.left) / line.size
  const isClose = previous && line.baseline - previous.baseline < line.size * 1.5
  const goesOnWithText =
    isClose && wordShare(previous) > 0.4 && (indentEm < 0.5 || Math.abs(previous.left - line.left) < 1)
  const isCentered = indentEm > 2.5 && Math.abs(line.left - area.left - (area.right - line.right)) < line.size
  const hasMath = mathGlyphs > line.glyphs.length * 0.15 || (isCentered && line.text.includes('='))
  return (
    !goesOnWithText &&
    hasMath &&
    words < (isCentered && /[=≤≥≈∼<>]/.test(line.text) ? 0.6 : indentEm > 0.5 ? 0.35 : 0.2)
  )
}

/** Tells whether a line like "0, otherwise." is one of the cases behind the brace of a formula. */
function isCaseOf(formula: readonly Line[], line: Line | undefined): boolean {
  const start = line?.glyphs.find(({ text }) => !LEFT_BRACE.test(text))
  const around = boxAround(formula)
  if (!line || !start || isProse(line) || overlapY(around, line) < -line.size * MAX_CASE_GAP_EM) return false
  const glyphs = [...formula, line].flatMap((one) => one.glyphs)
  return glyphs.some(
    ({ text, right }) => LEFT_BRACE.test(text) && Math.abs(start.left - right) < line.size * MAX_BRACE_GAP_EM,
  )
}

/** Tells whether a line has the number of a tall formula, and only indices of its signs besides. */
const isNumberBesideIndices = ({ segments: [number, ...others] }: Line) =>
  number !== undefined &&
  EQUATION_NUMBER.test(number.text) &&
  others.length > 0 &&
  others.every(({ size }) => size < number.size * MAX_INDEX_SIZE_RATIO)

/** Tells whether a line next to a formula belongs to it: limits, numerators, further rows, or its number. */
function isPartOf(formula: Box, line: Line | undefined, area: Box): boolean {
  if (!line || LEADER.test(line.text)) return false
  const words = wordShare(line)
  // The units in the denominators of a tall formula are words too.
  if (overlapY(formula, line) > 0 && overlapX(formula, line) >= widthOf(line) && words < 0.6) return true
  const gapEm = Math.max(line.top - formula.bottom, formula.top - line.bottom) / line.size
  if (EQUATION_NUMBER.test(line.text)) return gapEm < 2
  if (isNumberBesideIndices(line)) return gapEm < MAX_INDEX_GAP_EM
  const isIndented = line.left - area.left > line.size * 0.5
  const isShort = widthOf(line) < widthOf(area) * 0.5
  if (!isIndented)
    return (
      gapEm < 0.6 && wordShare(line) < 0.2 && line.glyphs.some(isMathGlyph) && line.left > formula.left - 1
    )
  // "Theorem 2. If x > 0, then" leads to a formula.
  if (STARTS_WITH_WORD.test(line.text) && words > 0.2) return false
  return (gapEm < 0.9 && words < 0.4) || (gapEm < 0.25 && isShort && words < 0.5)
}
