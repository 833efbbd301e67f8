// Turns the units that an engine has recognised in a piece into the segments of a transcript.
import { clamp, minBy, sumBy } from 'es-toolkit'
import type { TimedText } from '../common/segment'
import type { Recognizer } from './recognizers/recognizer'

/** The width of two subtitle lines. A Chinese or Japanese character is as wide as several letters. */
const SUBTITLE_WIDTH = 84
const WIDE_CHARACTER_WIDTH = 2.5
const PAUSE_MS = 400

const WIDE = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}ー、。，！？；：]/gu
const WITHOUT_BLANKS =
  /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Thai}\p{sc=Lao}\p{sc=Khmer}\p{sc=Myanmar}]/u
const SENTENCE_END = /[.!?…。！？؟।]["'”’」』）)]*$/
const ABBREVIATION = /^\s*(Mr|Mrs|Ms|Dr|Prof|St|vs|(\p{L}\.)*\p{Lu}|e\.g|i\.e)\.$/u
const PUNCTUATION = /[,;:،，、；：]["'”’」』）)]*$/

/** Puts an engine's times in order and inside the piece. Text that would have no duration is added to the text before it. */
export function placeInPiece(units: TimedText[], fromMs: number, toMs: number): TimedText[] {
  const placed: TimedText[] = []
  for (const unit of units) {
    const text = unit.text.replace(/\s+/g, ' ').trim()
    if (!text) continue
    const last = placed.at(-1)
    const from = clamp(Math.round(fromMs + unit.from), last?.to ?? fromMs, toMs)
    const to = clamp(Math.round(fromMs + unit.to), from, toMs)
    if (to > from) placed.push({ from, to, text })
    else if (last) last.text += WITHOUT_BLANKS.test(text[0] ?? '') ? text : ` ${text}`
    else placed.push({ from: Math.min(from, toMs - 1), to: Math.min(from + 1, toMs), text })
  }
  return placed
}

/** With `maxLength` 0, segments are at most as long as a subtitle. */
export function cutIntoSegments(
  units: TimedText[],
  kind: Recognizer['unit'],
  maxLength: number,
): TimedText[] {
  const limit = maxLength || SUBTITLE_WIDTH
  const measure = (text: string) => (maxLength ? text.length : widthOf(text))
  const wordsOfUnits = units.map((unit) => splitIntoWords(unit, limit))
  const passages = kind === 'word' ? [wordsOfUnits.flat()] : wordsOfUnits
  return passages
    .flatMap(splitAtSentenceEnds)
    .flatMap((sentence) => splitToFit(sentence, limit, measure))
    .map((words) => ({ from: words[0]?.from ?? 0, to: words.at(-1)?.to ?? 0, text: textOfWords(words) }))
}

const widthOf = (text: string) => text.length + (text.match(WIDE)?.length ?? 0) * (WIDE_CHARACTER_WIDTH - 1)

const textOfWords = (words: TimedText[]) =>
  words
    .map(({ text }) => text)
    .join('')
    .trim()

/** Splits a unit into words, which keep the space before them. Each word gets a share of the time by its length. */
function splitIntoWords({ from, to, text }: TimedText, limit: number): TimedText[] {
  const words = text
    .split(' ')
    .flatMap((word) =>
      (WITHOUT_BLANKS.test(word) ? splitByDictionary(word) : [word])
        .flatMap((part) => splitOverlong(part, limit))
        .map((part, index) => (index === 0 ? ` ${part}` : part)),
    )
  const total = sumBy(words, ({ length }) => length)
  const timeAt = (chars: number) => Math.round(from + ((to - from) * chars) / total)
  let chars = 0
  return words.map((word) => {
    chars += word.length
    return { from: timeAt(chars - word.length), to: timeAt(chars), text: word }
  })
}

const segmenter = new Intl.Segmenter(undefined, { granularity: 'word' })

/** Splits a text without spaces into words. Opening marks stay with the next word, other punctuation with the last one. */
function splitByDictionary(text: string): string[] {
  const words: string[] = []
  for (const { segment, isWordLike } of segmenter.segment(text)) {
    const last = words.at(-1)
    const opens = (mark: string) => /[\p{Ps}\p{Pi}]$/u.test(mark)
    const joinsLast = last !== undefined && (opens(last) || !(isWordLike || opens(segment)))
    if (joinsLast) words[words.length - 1] += segment
    else words.push(segment)
  }
  return words
}

function splitOverlong(word: string, limit: number): string[] {
  const parts = ['']
  for (const character of word) {
    const last = parts.at(-1) ?? ''
    if (last && last.length + character.length > limit) parts.push(character)
    else parts[parts.length - 1] += character
  }
  return parts
}

function splitAtSentenceEnds(words: TimedText[]): TimedText[][] {
  const sentences: TimedText[][] = []
  for (const [index, word] of words.entries()) {
    const before = words[index - 1]
    if (!before || word.from - before.to >= PAUSE_MS || endsSentence(before.text, word.text))
      sentences.push([])
    sentences.at(-1)?.push(word)
  }
  return sentences
}

const endsSentence = (word: string, next: string) =>
  SENTENCE_END.test(word) && !ABBREVIATION.test(word) && !/^\s*\p{Ll}/u.test(next)

function splitToFit(words: TimedText[], limit: number, measure: (text: string) => number): TimedText[][] {
  const lines: TimedText[][] = []
  for (let rest = words; rest.length > 0; ) {
    const count = countFirstLine(rest, limit, measure)
    lines.push(rest.slice(0, count))
    rest = rest.slice(count)
  }
  return lines
}

/** Cuts at punctuation if possible, or else so that the lines have about the same length. */
function countFirstLine(words: TimedText[], limit: number, measure: (text: string) => number): number {
  const total = measure(textOfWords(words))
  if (total <= limit) return words.length
  const cuts: { count: number; width: number; line: string }[] = []
  for (let count = 1; count < words.length; count++) {
    const line = textOfWords(words.slice(0, count))
    if (measure(line) > limit) break
    cuts.push({ count, width: measure(line), line })
  }
  const evenWidth = total / Math.ceil(total / limit)
  // In languages with spaces, a comma near the start would leave a line of one word.
  const atPunctuation = cuts.findLast(
    ({ line, width }) => PUNCTUATION.test(line) && (WITHOUT_BLANKS.test(line) || width >= evenWidth / 2),
  )
  return (atPunctuation ?? minBy(cuts, ({ width }) => Math.abs(width - evenWidth)))?.count ?? 1
}
