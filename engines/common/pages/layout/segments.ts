// Joins glyphs to segments, and the segments of a column to lines.
import { maxBy, partition, pull } from 'es-toolkit'
import { isUnspaced } from '../../../../base/line-joint'
import { boxAround, extend, heightOf, overlapX, overlapY, widthOf } from '../box'
import { ASCENT_EM, DESCENT_EM } from '../content/page-content'
import type { Glyph, Line, Segment } from '../model'
import { mostCommon, roundTo, shareOf } from '../statistics'
import { hasUnspacedWords, isRightToLeft, toCharacters } from '../text/characters'
import { BULLET, SENTENCE_END } from './patterns'

/** Gutters between columns are wider; nearly all blanks are narrower. */
export const MAX_WORD_GAP_EM = 0.75
const MAX_SCRIPT_SHIFT_EM = 0.55
const MIN_INITIAL_SIZE_RATIO = 1.9
/** Of the segments in one line. */
const MAX_SIZE_RATIO = 3
const MIN_PROSE_WIDTH_EM = 12
/** Other private characters may be numerals, which stand in front of headings. */
const MEANINGLESS_SIGN = /^[\uf020-\uf0ff\ufffd]$/
const MIN_BULLET_GAP_EM = 0.2
const MAX_BULLET_GAP_EM = 5

export function findSegments(glyphs: readonly Glyph[]): Segment[] {
  const segments = joinNeighbours(piecesInFileOrder(glyphs)).map(toSegment)
  return attachInitials(segments).sort((a, b) => a.order - b.order)
}

/** Returns segments without joining text that the file draws at different times. */
export const segmentsInFileOrder = (glyphs: readonly Glyph[]) =>
  piecesInFileOrder(glyphs).map((piece) => toSegment(piece.glyphs))

/** Returns lines from top to bottom. Indices, exponents and small fractions join the line that they reach into. */
export function findLines(segments: readonly Segment[]): Line[] {
  const rows: { band: Segment; segments: Segment[] }[] = []
  for (const segment of segments.toSorted((a, b) => widthOf(b) - widthOf(a))) {
    const core = coreOf(segment)
    const row = maxBy(
      rows.filter(({ band }) => !isOfOtherText(band, segment)),
      ({ band }) => overlapY(band, core),
    )
    const fits = row && overlapY(row.band, core) > 0.45 * Math.min(heightOf(row.band), heightOf(core))
    if (fits) row.segments.push(segment)
    else rows.push({ band: core, segments: [segment] })
  }
  for (const row of [...rows]) {
    const host = rows.find(({ segments }) => segments !== row.segments && isLimitOf(segments, row.band))
    host?.segments.push(...row.segments)
    if (host) pull(rows, [row])
  }
  const lines = rows
    .map(({ band, segments }) => {
      const ordered = segments.sort((a, b) => a.left - b.left)
      const glyphs: Glyph[] = []
      const [small, large] = partition(ordered, ({ size }) => size < band.size * 0.85)
      for (const segment of [...large, ...small]) insertGlyphs(glyphs, segment.glyphs)
      return { ...toSegment(glyphs), ...boxAround(ordered), baseline: band.baseline, segments: ordered }
    })
    .sort((a, b) => a.baseline - b.baseline)
  for (const [at, line] of lines.entries()) readBullet(line, lines[at - 1])
  return lines
}

/**
 * A sign without a meaning at the start of a line is a bullet. Word takes its bullets from fonts of symbols. In front of a
 * formula it is rather a bracket, far from the text a warning in the margin, and within a sentence an arrow or a key.
 */
function readBullet(line: Line, above: Line | undefined) {
  const { glyphs } = line
  const [sign, next] = isRightToLeft(glyphs) ? glyphs.toReversed() : glyphs
  if (!sign || !next || next.font.isMath || !MEANINGLESS_SIGN.test(sign.text)) return
  const gapEm = -overlapX(sign, next) / sign.size
  if (gapEm < MIN_BULLET_GAP_EM || gapEm > MAX_BULLET_GAP_EM) return
  if (gapEm < MAX_WORD_GAP_EM && above && readsOn(above, line)) return
  sign.text = '•'
  line.text = toSegment(glyphs).text
}

/** Tells whether a line may belong to the sentence of the line above. */
function readsOn(above: Line, line: Line): boolean {
  const edge = isRightToLeft(line.glyphs) ? 'right' : 'left'
  return (
    isProse(above) &&
    !SENTENCE_END.test(above.text) &&
    !BULLET.test(above.text) &&
    Math.abs(above[edge] - line[edge]) < 1 &&
    -overlapY(above, line) < line.size * 0.5
  )
}

export function toSegment(glyphs: Glyph[]): Segment {
  const size = typeSizeOf(glyphs)
  const onBaseline = glyphs.filter((glyph) => !glyph.font.hangs && glyph.size > size * 0.85)
  const lowest = glyphs[0] as Glyph
  return {
    ...boxAround(glyphs),
    glyphs,
    text: toCharacters(glyphs).reduce((text, character) => text + character.text, ''),
    size,
    baseline:
      mostCommon(onBaseline, ({ baseline }) => roundTo(baseline, 0.1)) ?? lowest.bottom - size * DESCENT_EM,
    order: glyphs.reduce((first, { order }) => Math.min(first, order), Infinity),
  }
}

export const isCode = ({ glyphs }: Segment) => shareOf(glyphs, ({ font }) => font.isMono) > 0.85

/** Tells whether a line is code, apart from a line number in front, which is often set in another font. */
export function isCodeLine(line: Line): boolean {
  const [number] = /^\d+(?= )/.exec(line.text) ?? ['']
  const hasNumber = number && line.segments.length > 1
  return isCode(line) || Boolean(hasNumber && isCode({ ...line, glyphs: line.glyphs.slice(number.length) }))
}

export const isBold = ({ glyphs }: Pick<Segment, 'glyphs'>) =>
  shareOf(glyphs, ({ font }) => font.isBold || font.isMath || font.isMono) > 0.9 &&
  glyphs.some(({ font }) => font.isBold)

/** Tells whether a line begins with a sign like "*" or a raised character, as a footnote does. */
export function startsWithMark({ glyphs, size, baseline, text }: Segment): boolean {
  const first = isRightToLeft(glyphs) ? glyphs.at(-1) : glyphs[0]
  return (
    /^[*∗†‡§¶]/.test(text) ||
    Boolean(first && first.size < size * 0.9 && first.baseline < baseline - size * 0.15)
  )
}

/** Tells whether a segment is a long run of words, as in a paragraph. Labels and most table cells are shorter. */
export const isProse = (segment: Segment) =>
  widthOf(segment) >= segment.size * MIN_PROSE_WIDTH_EM &&
  (segment.text.match(/\p{L}/gu)?.length ?? 0) > segment.text.length * 0.55

/** Returns the usual edges of lines of prose, so that a line that sticks out doesn't widen their column. */
export function usualEdges(prose: readonly Segment[]): Pick<Segment, 'left' | 'right'> {
  const lefts = prose.map(({ left }) => left).sort((a, b) => a - b)
  const rights = prose.map(({ right }) => right).sort((a, b) => b - a)
  const outliers = Math.floor(prose.length / 8)
  return { left: lefts[outliers] ?? 0, right: rights[outliers] ?? 0 }
}

/**
 * Returns the largest size that a fair part of the words have, since small capitals, indices and code are smaller. Latin
 * words within Japanese are often larger, so they don't count there.
 */
function typeSizeOf(glyphs: readonly Glyph[]): number {
  const words = glyphs.filter(({ font }) => !font.isMath && !font.isMono)
  const counted = hasUnspacedWords(words)
    ? words.filter(({ text }) => isUnspaced(text))
    : words.length > 2
      ? words
      : glyphs
  const sizes = counted.map(({ size }) => size).sort((a, b) => b - a)
  return sizes[Math.floor(sizes.length * 0.12)] ?? 0
}

/** Tells whether `limit` belongs to a sum within a line of text, although it may stand clear of the line. */
const isLimitOf = (line: readonly Segment[], limit: Segment) =>
  line.some((segment) => isProse(segment) && limit.size < segment.size * 0.85) &&
  line.some(({ glyphs }) =>
    glyphs.some(
      (glyph) => glyph.font.hangs && overlapX(glyph, limit) > 0 && overlapY(glyph, limit) > -glyph.size * 0.5,
    ),
  )

/** Tells whether two segments are too far apart and too different in size for one line, like a logo and a date. */
const isOfOtherText = (a: Segment, b: Segment) =>
  Math.max(a.size, b.size) > Math.min(a.size, b.size) * MAX_SIZE_RATIO &&
  overlapX(a, b) < -Math.max(a.size, b.size)

const coreOf = (segment: Segment): Segment => ({
  ...segment,
  top: segment.baseline - segment.size * ASCENT_EM,
  bottom: segment.baseline + segment.size * DESCENT_EM,
})

interface Piece {
  glyphs: Glyph[]
  left: number
  right: number
  /** The largest glyph; the others are measured against its baseline. */
  anchor: Glyph
}

function piecesInFileOrder(glyphs: readonly Glyph[]): Piece[] {
  const pieces: Piece[] = []
  for (const glyph of glyphs) {
    const piece = pieces.at(-1)
    if (piece && continuesPiece(piece, glyph)) {
      piece.glyphs.push(glyph)
      piece.right = Math.max(piece.right, glyph.right)
      if (glyph.size > piece.anchor.size * 1.05 && !glyph.font.hangs) piece.anchor = glyph
    } else {
      pieces.push({ glyphs: [glyph], left: glyph.left, right: glyph.right, anchor: glyph })
    }
  }
  return pieces
}

function continuesPiece({ anchor, right, glyphs }: Piece, glyph: Glyph): boolean {
  const last = glyphs.at(-1) as Glyph
  const size = Math.max(anchor.size, glyph.size)
  const isInitial = glyphs.length === 1 && anchor.size > glyph.size * MIN_INITIAL_SIZE_RATIO
  const isBeside = glyph.font.hangs
    ? overlapY(glyph, anchor) > size * 0.6
    : Math.abs(glyph.baseline - anchor.baseline) < size * MAX_SCRIPT_SHIFT_EM || isScriptOf(last, glyph)
  // An accent, or an index below an exponent, steps back; a line of Arabic may be stored from the right.
  const stepsBack = glyph.left < last.left - (glyph.size < size * 0.9 ? size * 3 : size * 0.1)
  return !isInitial && isBeside && !stepsBack && glyph.left - right < size * MAX_WORD_GAP_EM
}

/** In an exponent or a fraction, an exponent stands far from the line, but close to its own base or first sign. */
const isScriptOf = (base: Glyph, glyph: Glyph) =>
  (glyph.size < base.size * 0.9 || Math.abs(glyph.baseline - base.baseline) < 0.1) &&
  Math.abs(glyph.left - base.right) < base.size * 0.2 &&
  Math.abs(glyph.baseline - base.baseline) < base.size * MAX_SCRIPT_SHIFT_EM

/** Joins pieces that the file draws at different times, such as all bold words last. */
function joinNeighbours(pieces: Piece[]): Glyph[][] {
  const joined: Piece[] = []
  const byBaseline = new Map<number, Piece>()
  for (const piece of pieces.sort((a, b) => a.left - b.left)) {
    const key = Math.round(piece.anchor.baseline)
    const before = [key, key - 1, key + 1]
      .map((near) => byBaseline.get(near))
      .find((other) => other && isNextTo(other, piece))
    if (before) {
      insertGlyphs(before.glyphs, piece.glyphs)
      before.right = Math.max(before.right, piece.right)
    } else {
      joined.push(piece)
      byBaseline.set(key, piece)
    }
  }
  return joined.map(({ glyphs }) => glyphs)
}

function isNextTo(before: Piece, piece: Piece): boolean {
  const sizes = [before.anchor.size, piece.anchor.size]
  const size = Math.min(...sizes)
  const gapEm = (piece.left - before.right) / size
  const collides = gapEm < -1 && piece.right > before.right + size * 3
  return Math.max(...sizes) < size * MIN_INITIAL_SIZE_RATIO && gapEm < MAX_WORD_GAP_EM && !collides
}

/**
 * Inserts `more` in one piece before the first glyph to the right of its centre. A second copy of the same text, as for
 * a shadow, goes to the end.
 */
function insertGlyphs(glyphs: Glyph[], more: readonly Glyph[]) {
  const { left, right } = boxAround(more)
  const isCopy =
    more.length > 1 && glyphs.some((glyph) => glyph.text === more[0]?.text && Math.abs(glyph.left - left) < 1)
  const at = isCopy ? -1 : glyphs.findIndex((glyph) => glyph.left > (left + right) / 2)
  glyphs.splice(at < 0 ? glyphs.length : at, 0, ...more)
}

/** A dropped capital becomes the first letter of its line, and the lines beside it don't count as indented. */
function attachInitials(segments: Segment[]): Segment[] {
  const attached = new Set<Segment>()
  for (const initial of segments.filter(({ text }) => /^\p{Lu}$/u.test(text))) {
    const [first, ...others] = segments
      .filter((other) => initial.size > other.size * MIN_INITIAL_SIZE_RATIO && other.glyphs.length > 5)
      .filter((other) => other.baseline > initial.top && other.baseline < initial.baseline + other.size * 0.5)
      .filter((other) => other.left > initial.left && Math.abs(overlapX(initial, other)) < other.size)
      .sort((a, b) => a.baseline - b.baseline)
    const next = first?.glyphs[0]
    if (!first || !next || !others.length) continue
    const letter = { ...next, text: initial.text, left: initial.left, right: next.left }
    Object.assign(first, toSegment([{ ...letter, source: initial.glyphs[0]?.source }, ...first.glyphs]))
    for (const other of others) extend(other, { ...other, left: initial.left })
    attached.add(initial)
  }
  return segments.filter((segment) => !attached.has(segment))
}
