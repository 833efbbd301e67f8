// PDFs hold lines of Arabic and Hebrew as they lie on the page, mostly from left to right. This module puts them into the
// order in which they are read.
import createBidi from 'bidi-js'
import { once } from 'es-toolkit'

/** A character with its place along the line, where `start` is its left side. */
export interface PlacedCharacter {
  text: string
  start: number
  end: number
  height: number
  /** Whether the PDF has a blank between this character and the next one of the list. */
  spaceAfter: boolean
}

const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/

export const hasRightToLeft = (text: string) => RIGHT_TO_LEFT.test(text)

/** Returns whether the text consists of vowel signs and the like, which have places of their own but no width. */
export const isRightToLeftMark = (text: string) => hasRightToLeft(text) && /^\p{M}+$/u.test(text)

/**
 * Takes the characters of a line in the order of the PDF, and returns them as they are read. `spaceAfter` is then that of
 * the line as it is read.
 */
export function orderLine<T extends PlacedCharacter>(line: readonly T[]): T[] {
  const clusters = withoutCopies(toClusters(line).sort(byPlace))
  const parts = clusters.flatMap((cluster, index) => {
    const next = clusters[index + 1]
    return next && isBlankBetween(cluster, next) ? [cluster, undefined] : [cluster]
  })
  const ordered: T[] = []
  for (const { index, text } of getReadingOrder(parts.map((part) => part?.base.text ?? ' '))) {
    const part = parts[index]
    const last = ordered.at(-1)
    if (part)
      ordered.push(
        { ...part.base, text, spaceAfter: false },
        ...part.marks.map((mark) => ({ ...mark, spaceAfter: false })),
      )
    else if (last) last.spaceAfter = true
  }
  return ordered
}

// Marks and blanks

/** A character without width, like the joiners of Persian, comes before the one that begins at the same place. */
const byPlace = ({ base: a }: Cluster<PlacedCharacter>, { base: b }: Cluster<PlacedCharacter>) =>
  a.start - b.start || a.end - b.end

/** A character with the marks over and under it. */
interface Cluster<T> {
  base: T
  marks: T[]
  isBesideBlank: boolean
}

function toClusters<T extends PlacedCharacter>(line: readonly T[]): Cluster<T>[] {
  const besideBlank = new Set(
    line.flatMap((character, index) => (character.spaceAfter ? [character, line[index + 1]] : [])),
  )
  const clusters: Cluster<T>[] = []
  // From left to right, a mark comes before its letter. So such a line is taken from its end.
  for (const character of runsForward(line) ? line.toReversed() : line) {
    const isBesideBlank = besideBlank.has(character)
    const cluster = clusters.at(-1)
    if (cluster && isRightToLeftMark(character.text)) {
      cluster.marks.push(character)
      cluster.isBesideBlank ||= isBesideBlank
    } else {
      clusters.push({ base: character, marks: [], isBesideBlank })
    }
  }
  return clusters
}

/** Relative to the width of the character. Some fonts have no widths, and then nothing counts as a copy. */
const MAX_COPY_SHIFT = 0.3

/** Some programs draw a line twice, a little apart, to make it bold. Then each character would follow its copy. */
function withoutCopies<T extends PlacedCharacter>(sorted: readonly Cluster<T>[]): Cluster<T>[] {
  const kept: Cluster<T>[] = []
  for (const cluster of sorted) {
    const last = kept.at(-1)
    const { text, start } = cluster.base
    const isCopy =
      last?.base.text === text && start - last.base.start < (last.base.end - last.base.start) * MAX_COPY_SHIFT
    if (isCopy) last.isBesideBlank ||= cluster.isBesideBlank
    else kept.push(cluster)
  }
  return kept
}

/** Most programs write the characters from left to right, some as they are read. */
function runsForward(line: readonly PlacedCharacter[]): boolean {
  const starts = line
    .filter(({ text }) => hasRightToLeft(text) && !isRightToLeftMark(text))
    .map(({ start }) => start)
  const forward = starts.filter((start, index) => index && start > (starts[index - 1] as number))
  return forward.length * 2 >= starts.length - 1
}

/** Relative to the height of the line. A PDF can have needless blanks beside marks, within words. */
const MIN_BLANK = 0.25
const MIN_KNOWN_BLANK = 0.1

function isBlankBetween(left: Cluster<PlacedCharacter>, right: Cluster<PlacedCharacter>): boolean {
  const distance = (right.base.start - left.base.end) / left.base.height
  return distance > (left.isBesideBlank || right.isBesideBlank ? MIN_KNOWN_BLANK : MIN_BLANK)
}

// Order

/** Unicode's rules for text of mixed directions. Their tables take a few milliseconds. */
export const getBidi = once(createBidi)

const BRACKET_PAIRS = /[([{][^()[\]{}]*[)\]}]/g
const TURNED_PAIRS = /[)\]}][^()[\]{}]*[([{]/g

/**
 * Most programs store a bracket as it looks. Some store it as it was typed, so that a line has ")" before "(". A single
 * bracket may also belong to the line above or below.
 */
const hasTypedBrackets = (text: string) =>
  (text.match(TURNED_PAIRS)?.length ?? 0) > (text.match(BRACKET_PAIRS)?.length ?? 0)

/**
 * Takes the characters from left to right. The algorithm is made for the other way, but a line that is turned round twice
 * is the same again.
 */
function getReadingOrder(line: readonly string[]): { index: number; text: string }[] {
  const bidi = getBidi()
  const text = line.map(toSingleUnit).join('')
  const embedding = bidi.getEmbeddingLevels(text, isReadFromRight(line) ? 'rtl' : 'ltr')
  const areBracketsTurned = !hasTypedBrackets(text)
  return bidi.getReorderedIndices(text, embedding).map((index) => {
    const character = line[index] as string
    const isTurned = areBracketsTurned && (embedding.levels[index] as number) % 2 === 1
    return { index, text: (isTurned && bidi.getMirroredCharacter(character)) || character }
  })
}

/** Returns a character of the same direction, because the algorithm counts UTF-16 units. */
const toSingleUnit = (character: string) =>
  character.length === 1 ? character : hasRightToLeft(character) ? 'א' : 'a'

const MIN_SHARE = 0.4

/** A PDF doesn't tell the direction of a line, and a line of either direction can hold words of the other one. */
function isReadFromRight(line: readonly string[]): boolean {
  const text = line.join('').trim()
  if (/^[.,;:!?،؛؟]/.test(text)) return true // Here the sign ends the line.
  const letters = line.filter((character) => /\p{L}/u.test(character))
  const fromRight = letters.filter(hasRightToLeft)
  if (/[.,;:!?]$/.test(text)) return fromRight.length === letters.length
  const isAtEdge = [letters[0], letters.at(-1)].some((letter = '') => hasRightToLeft(letter))
  return isAtEdge && fromRight.length >= letters.length * MIN_SHARE
}
