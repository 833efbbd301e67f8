// Divides a line into runs, which are drawn at once, and finds the order in which they stand on the page.
import { range } from 'es-toolkit'
import { getBidi } from '../../../base/line-order'
import type { Face, Word } from './words'

/** Neighbouring words of one look and one direction. */
export interface Run {
  words: [Word, ...Word[]]
  direction: 'ltr' | 'rtl'
  /** Its rank among all places of the line, from the left. */
  place: number
  /** The same for the blank before it. */
  blankPlace: number
}

/** A word, or the part of one that has a single direction. */
interface Part {
  word: Word
  /** Its index in the text of the line. */
  start: number
}

/** Formulas run from left to right, like this letter. */
const FORMULA = 'x'

/** Returns the runs in the order in which they are read. Skia orders mixed directions only within a run. */
export function runsOf(words: readonly Word[]): Run[] {
  const runs = joinParts(
    words.map((word) => ({ word, start: 0 })),
    () => true,
  )
  return runs.map(([first, ...others], at) => ({
    words: [first.word, ...others.map(({ word }) => word)],
    direction: 'ltr',
    place: at * 2 + 1,
    blankPlace: at * 2,
  }))
}

/** The same for a right-to-left line, where numbers, formulas and foreign words run the other way. */
export function runsOfRightToLeft(
  words: readonly Word[],
  measure: (text: string, face: Face) => number,
): Run[] {
  const starts: number[] = []
  let text = ''
  for (const word of words) {
    if (word.blankWidth) text += ' '
    starts.push(text.length)
    text += 'text' in word ? word.text : FORMULA
  }
  const bidi = getBidi()
  const embedding = bidi.getEmbeddingLevels(text, 'rtl')
  const places = new Map(bidi.getReorderedIndices(text, embedding).map((index, place) => [index, place]))
  const isOneWay = (from: number, to: number) =>
    range(from, to).every((at) => embedding.levels[at] === embedding.levels[at + 1])
  const parts = words.flatMap((word, at) => divideWord(word, starts[at] as number, isOneWay, measure))
  return joinParts(parts, (previous, { start }) => isOneWay(previous.start, start)).map(
    ([first, ...others]) => ({
      words: [first.word, ...others.map(({ word }) => word)],
      direction: (embedding.levels[first.start] as number) % 2 ? 'rtl' : 'ltr',
      place: places.get(first.start) as number,
      blankPlace: places.get(first.start - 1) ?? -1,
    }),
  )
}

function divideWord(
  word: Word,
  start: number,
  isOneWay: (from: number, to: number) => boolean,
  measure: (text: string, face: Face) => number,
): Part[] {
  if (!('text' in word) || isOneWay(start, start + word.text.length - 1)) return [{ word, start }]
  const ends = range(1, word.text.length).filter((at) => !isOneWay(start + at - 1, start + at))
  const widthPerUnit = word.width / measure(word.text, word.face)
  return [0, ...ends].map((from, at) => {
    const text = word.text.slice(from, ends[at])
    const width = measure(text, word.face) * widthPerUnit
    return { word: { ...word, text, width, blankWidth: at ? 0 : word.blankWidth }, start: start + from }
  })
}

function joinParts(
  parts: readonly Part[],
  isOneWay: (previous: Part, part: Part) => boolean,
): [Part, ...Part[]][] {
  const runs: [Part, ...Part[]][] = []
  for (const part of parts) {
    const run = runs.at(-1)
    const previous = run?.at(-1)
    if (previous && haveSameLook(previous.word, part.word) && isOneWay(previous, part)) run?.push(part)
    else runs.push([part])
  }
  return runs
}

const haveSameLook = (previous: Word, word: Word) =>
  !word.isSetOff &&
  'face' in previous &&
  'face' in word &&
  previous.face === word.face &&
  previous.phrase === word.phrase
