// Tells where paragraphs end within a column.
import { isUnspaced } from '../../../../base/line-joint'
import { type Box, boxAround, centerX, overlapY, widthOf } from '../box'
import type { Glyph, Line } from '../model'
import { median } from '../statistics'
import { hasUnspacedWords, inReadingOrder, isRightToLeft, toCharacters } from '../text/characters'
import { continuesDefinition, startsDefinition } from './definitions'
import {
  BULLET,
  CAPTION,
  EMAIL_LINE,
  ITEM_NUMBER,
  LEADER,
  REFERENCE_LABEL,
  SECTION_NUMBER,
  SENTENCE_END,
  STARTS_LOWERCASE,
} from './patterns'
import { isBold, isCode, isProse, startsWithMark } from './segments'

export interface ColumnMeasures {
  area: Box
  /** The distance of baselines within a paragraph, as a multiple of the size. */
  pitchEm(size: number): number
  /** Recognised lines have less exact boxes, so their positions and sizes may differ more. */
  isScan: boolean
  /** Names of commands in the margin, each beside the first line of its text. */
  terms: readonly Box[]
}

const DEFAULT_PITCH_EM = 1.3
/** Japanese is set with more space between its lines, also in headings. */
const MAX_DEFAULT_PITCH_EM = 1.4
/** Lines with double spacing are this far apart. */
const MAX_PITCH_EM = 2.6
const MIN_INDENT_EM = 0.6
/** Japanese paragraphs are indented by one em. */
const MIN_INSET_EM = 1.1
const MIN_TITLE_SIZE_PT = 13
/** The full lines of a justified paragraph end nearer to the edge. */
const MIN_ROOM_ABOVE_TERM_PT = 1

/** `columns` are the lines of each column of a page. */
export function measurePitch(columns: readonly Line[][]): ColumnMeasures['pitchEm'] {
  const samples = columns.flatMap((lines) =>
    lines.flatMap((line, at) => {
      const next = lines[at + 1]
      const goesOn = next && isProse(line) && !SENTENCE_END.test(line.text) && haveSameSize(line, next)
      return goesOn ? { size: line.size, pitchEm: (next.baseline - line.baseline) / line.size } : []
    }),
  )
  const usualEm = median(samples.map(({ pitchEm }) => pitchEm))
  const defaultEm = Math.min(Math.max(usualEm, DEFAULT_PITCH_EM), MAX_DEFAULT_PITCH_EM)
  return (size) => {
    const alike = samples.filter(
      (sample) => Math.abs(sample.size - size) < size * 0.04 && sample.pitchEm < MAX_PITCH_EM,
    )
    return alike.length > 2 ? median(alike.map(({ pitchEm }) => pitchEm)) : defaultEm
  }
}

export const haveSameSize = (a: { size: number }, b: { size: number }, tolerance = 0.06) =>
  Math.abs(a.size - b.size) < Math.max(a.size, b.size) * tolerance

/** Returns the number in front of a line if it is light on a panel of its own, as in the contents of slides. */
export function badgeOf({ text, glyphs }: Line): RegExpExecArray | null {
  const badge = /^\d{1,2}\s+(?=\S)/.exec(text)
  const next = glyphs[badge?.[0].trim().length ?? 0]
  return badge && glyphs[0] && next && isLight(glyphs[0]) && !isLight(next) ? badge : null
}

const isLight = ({ color }: Glyph) => /^#([ef][\da-f]){3}$/.test(color)

/** Returns the bullet, number or label in front of a line. */
export function markerOf(line: Line): readonly Glyph[] {
  const marker =
    BULLET.exec(line.text) ?? ITEM_NUMBER.exec(line.text) ?? REFERENCE_LABEL.exec(line.text) ?? badgeOf(line)
  return marker ? inReadingOrder(line.glyphs).slice(0, marker[0].replace(/\s/g, '').length) : []
}

/** Returns the left edge of a line's text, behind its marker if it has one. */
export function textStart(line: Line): number {
  const { length } = isRightToLeft(line.glyphs) ? [] : markerOf(line)
  return length ? (line.glyphs[length]?.left ?? line.left) : line.left
}

export function continuesParagraph(
  paragraph: readonly Line[],
  line: Line,
  measures: ColumnMeasures,
): boolean {
  const previous = paragraph.at(-1) as Line
  const { size } = previous
  const isMidSentence = !SENTENCE_END.test(previous.text)
  // A raised letter in front of an institute refers to its authors and doesn't begin a word.
  const startsWithin = STARTS_LOWERCASE.test(line.text) && !startsWithMark(line)
  const readsOn = isMidSentence && (startsWithin || /\p{L}-$/u.test(previous.text))
  if (isTooFarBelow(paragraph, line, measures, readsOn)) return false
  const isAlike = haveSameSize(previous, line, sizeToleranceOf(previous, line, measures, readsOn))
  if (!isAlike && !isCode(line) && !isCode(previous)) return false
  // Light type stands on a panel of its own, like the title of a box.
  if (line.glyphs.every(isLight) !== previous.glyphs.every(isLight)) return false
  if (startsDefinition(paragraph, line, measures.area)) return false
  if (LEADER.test(previous.text) || (BULLET.test(line.text) && !(readsOn && /^[–—-]/.test(line.text))))
    return false
  if (
    EMAIL_LINE.test(line.text) !== EMAIL_LINE.test(previous.text) &&
    measures.area.right - previous.right > size
  )
    return false
  if (paragraph.every(isBold) !== isBold(line) && changesWeight(paragraph, line, measures.area)) return false

  const hasLabel = ITEM_NUMBER.test(line.text) || REFERENCE_LABEL.test(line.text)
  const first = paragraph[0] as Line
  if (startsWithMark(line) && (startsWithMark(first) || !isMidSentence)) return false
  if (hasLabel && (textStart(first) > first.left ? line.left < textStart(first) - 1 : !isMidSentence))
    return false
  // The label of a reference hangs out, also below one that ends with a year or with its title in another language.
  const isOutdented = previous.left - line.left > size * MIN_INDENT_EM
  if (isOutdented && REFERENCE_LABEL.test(line.text) && /[\d)）]$/.test(previous.text)) return false
  // The lines of a title are broken by hand, so a short one doesn't end it.
  if (
    size > MIN_TITLE_SIZE_PT &&
    (isBold(line) || measures.isScan) &&
    !previous.text.endsWith('.') &&
    !SECTION_NUMBER.test(line.text)
  )
    return true
  if (isCenteredPair(previous, line, measures.area)) {
    const widest = Math.max(widthOf(line), ...paragraph.map(widthOf))
    return (
      readsOn ||
      isBold(line) ||
      size > MIN_TITLE_SIZE_PT ||
      (widest - widthOf(previous) < firstWordWidth(line) && widest > size * 14)
    )
  }
  if (continuesDefinition(paragraph, line, measures.area)) return true
  return !changesIndent(paragraph, line, readsOn) && !endsEarly(paragraph, line, measures, readsOn)
}

function sizeToleranceOf(previous: Line, line: Line, { isScan }: ColumnMeasures, readsOn: boolean) {
  if (isScan) return readsOn ? 0.4 : 0.15
  // A few words in a slightly larger font, like names of functions, make a whole line count as larger.
  const [smaller, larger] = previous.size < line.size ? [previous, line] : [line, previous]
  const areWhole = previous.segments.length === 1 && line.segments.length === 1
  if (readsOn && areWhole && larger.glyphs.some((glyph) => haveSameSize(glyph, smaller))) return 0.12
  // A line of Latin words in a Japanese paragraph is often set larger than the others.
  return hasUnspacedWords(previous.glyphs) === hasUnspacedWords(line.glyphs) ? undefined : 0.1
}

function isTooFarBelow(
  paragraph: readonly Line[],
  line: Line,
  measures: ColumnMeasures,
  readsOn: boolean,
): boolean {
  const [before, previous] = [paragraph.at(-2), paragraph.at(-1) as Line]
  const pitchEm = (line.baseline - previous.baseline) / previous.size
  // A paragraph may be spaced more widely than the rest of its page.
  const isCutByEdge =
    isProse(previous) &&
    measures.area.right - previous.right < previous.size &&
    !SENTENCE_END.test(previous.text)
  const isBelowItem = textStart(previous) > previous.left && line.left < previous.left - 1
  const mayReadOn = readsOn || (isUnspaced(line.text.charAt(0)) && !isBelowItem)
  if (!before && isCutByEdge && mayReadOn) return pitchEm > MAX_PITCH_EM
  const hasFormula = previous.glyphs.some(({ font }) => font.isMath)
  const ownPitchEm = before && !hasFormula ? (previous.baseline - before.baseline) / previous.size : 0
  const usualEm = Math.max(measures.pitchEm(previous.size), ownPitchEm)
  // A tall formula pushes its line away from the one above.
  return pitchEm - usualEm > (readsOn ? 0.7 : measures.isScan ? 0.45 : 0.22)
}

/** After a paragraph of one full line, only the line that follows shows that `line` begins another one. */
export function isIndentedStart(previous: Line, line: Line, next: Line | undefined, area: Box): boolean {
  if (!next || !SENTENCE_END.test(previous.text)) return false
  const isFull = area.right - line.right < line.size
  const isOutdented =
    line.left - next.left > line.size * MIN_INDENT_EM && next.top - line.bottom < line.size * 0.9
  return isFull && isOutdented && [line, next].some(({ left }) => Math.abs(previous.left - left) < 1)
}

/** Tells whether the paragraph ends because bold type begins or ends. It goes on if the bold start fills its line. */
function changesWeight(paragraph: readonly Line[], line: Line, area: Box): boolean {
  const previous = paragraph.at(-1) as Line
  if (isBold(line)) return !previous.glyphs.at(-1)?.font.isBold && !STARTS_LOWERCASE.test(line.text)
  const isFull = area.right - previous.right < previous.size
  return (
    !isFull ||
    !(line.glyphs[0]?.font.isBold || STARTS_LOWERCASE.test(line.text) || CAPTION.test(previous.text))
  )
}

function isCenteredPair(previous: Line, line: Line, area: Box): boolean {
  const tolerance = line.size * 0.2
  const isInset = Math.max(previous.left, line.left) - area.left > line.size * MIN_INSET_EM
  return (
    isInset &&
    Math.abs(centerX(previous) - centerX(line)) < tolerance &&
    Math.abs(previous.left - line.left) > tolerance
  )
}

function changesIndent(paragraph: readonly Line[], line: Line, readsOn: boolean): boolean {
  const previous = paragraph.at(-1) as Line
  const shift = isRightToLeft(line.glyphs) ? previous.right - line.right : line.left - previous.left
  if (Math.abs(shift) < line.size * MIN_INDENT_EM) return false
  // The first line may be indented or hang out; later lines move only to make way for a figure.
  if (paragraph.length > 1) return !(readsOn && Math.abs(shift) > line.size * 3)
  // The text of a definition hangs beside its term.
  if (previous.segments.some(({ left }) => Math.abs(left - line.left) < 1)) return false
  if (textStart(previous) > previous.left) return shift < 0 && !readsOn && Math.abs(shift) > line.size * 2.5
  return !readsOn && Math.abs(shift) > line.size * (CAPTION.test(previous.text) ? 8 : 4.5)
}

/**
 * Tells whether the paragraph ends above `line` because its last line is too short: it would have had room for the
 * first word of `line`.
 */
function endsEarly(
  paragraph: readonly Line[],
  line: Line,
  { area, isScan, terms }: ColumnMeasures,
  readsOn: boolean,
): boolean {
  const previous = paragraph.at(-1) as Line
  const fromRight = isRightToLeft(previous.glyphs)
  const endOf = (box: Box) => (fromRight ? -box.left : box.right)
  const recent = [...paragraph.slice(-3), line]
  const isNarrow = recent.every((one) => widthOf(one) < Math.min(widthOf(area) * 0.7, one.size * 18))
  const farthest = Math.max(...recent.map(endOf))
  // Lines that all end at different places, like a list of authors, have no common edge.
  const shareEdge = recent.filter((one) => farthest - endOf(one) < one.size * 1.5).length > 1
  const edge = isNarrow || !shareEdge ? endOf(area) : farthest
  const room = edge - endOf(previous)
  if (readsOn) return room > firstWordWidth(line) + widthOf(area) * 0.35
  const isJustified =
    !isScan && paragraph.length > 2 && paragraph.slice(-3, -1).every((one) => edge - endOf(one) < 1)
  if (isJustified && room > previous.size && SENTENCE_END.test(previous.text)) return true
  const isBesideTerm = terms.some((term) => overlapY(term, line) > line.size / 2)
  const isFull = endOf(area) - endOf(previous) < MIN_ROOM_ABOVE_TERM_PT
  if (isBesideTerm && !isFull && SENTENCE_END.test(previous.text)) return true
  return room > firstWordWidth(line) + previous.size * (SENTENCE_END.test(previous.text) ? 0.5 : 2)
}

export function firstWordWidth({ glyphs, size }: Line): number {
  const characters = toCharacters(glyphs)
  const end = characters.findIndex(({ text }) => text === ' ' || isUnspaced(text))
  const word = (end < 0 ? characters : characters.slice(0, end)).flatMap((character) => character.glyphs)
  return word.length ? widthOf(boxAround(word)) : size
}
