// Typesets the translations. Each style has one size and line distance. Only flows that are too full get smaller type.
import { groupBy, range, sumBy } from 'es-toolkit'
import { widthOf } from '../../common/pages/box'
import type { Flow, Look, Paragraph, Part } from '../model'
import type { FontChoice } from './fonts'
import type { Hyphenate } from './hyphenation'
import { MeasuredText } from './measured-text'
import type { SetPart } from './set-flow'
import { setFlows } from './set-flows'
import { SourcePitches } from './settings'
import { type Word, WordMaker } from './words'

/** No word is wider than this share of its column, except for a formula. */
const MAX_WORD_SHARE = 0.9

/**
 * Smallest space between the end of the text and the first leader dot, in ems of the source size.
 */
const MIN_LEADER_GAP_EM = 0.4

/**
 * One line ready to be drawn. Markers and leader dots become lines of their own, so several
 * entries can share a baseline.
 */
export interface SetLine {
  part: Part
  look: Look
  /** The type size as a multiple of the source's. */
  scale: number
  baseline: number
  indent: number
  /**
   * Widths in here are at the source size and need `scale` applied to give the room on the page.
   */
  words: Word[]
  alignment: Part['alignment']
}

/** Returns a function that gives the lines of a page. It makes their words only when it is called, to save memory. */
export function typeset(
  { paragraphs, flows }: { paragraphs: readonly Paragraph[]; flows: readonly Flow[] },
  translations: readonly string[],
  fonts: FontChoice,
  hyphenate: Hyphenate,
): (pageIndex: number) => SetLine[] {
  const maker = new WordMaker(fonts, hyphenate)
  const translated = new Map(paragraphs.map((paragraph, at) => [paragraph, translations[at] ?? '']))
  // A paragraph may run through parts of different widths but is cut into words only once, so the
  // narrowest part sets the limit. With parts of 200 and 150, words may be 150 * 0.9 = 135 wide.
  const narrowest = new Map<Paragraph, number>()
  for (const part of flows.flatMap(({ parts }) => parts))
    narrowest.set(part.paragraph, Math.min(widthOf(part), narrowest.get(part.paragraph) ?? Infinity))
  // Runs once for measuring and again for each part drawn. Both runs must give the same words,
  // because the line ends are indexes into this list.
  const wordsOf = (paragraph: Paragraph) =>
    maker.wordsOf(
      paragraph,
      translated.get(paragraph) ?? '',
      (narrowest.get(paragraph) ?? 0) * MAX_WORD_SHARE,
    )
  const measure = (paragraph: Paragraph) =>
    new MeasuredText(wordsOf(paragraph), maker.widthOf('-', maker.faceOf(paragraph), paragraph.look.size))

  const texts = new Map([...narrowest.keys()].map((paragraph) => [paragraph, measure(paragraph)]))
  const set = setFlows(flows, { texts, pitches: new SourcePitches(flows), script: fonts.script })
  const pages = groupBy(
    flows.map(({ pageIndex }, at) => ({ pageIndex, parts: set[at] ?? [] })),
    ({ pageIndex }) => pageIndex,
  )
  // `set` has the order of `flows`, which is how the parts found their page above. A page without
  // flows gives an empty list.
  return (pageIndex) =>
    (pages[pageIndex] ?? []).flatMap(({ parts }) =>
      parts.flatMap((part) => linesOf(part, wordsOf(part.part.paragraph), maker)),
    )
}

function linesOf(set: SetPart, words: readonly Word[], maker: WordMaker): SetLine[] {
  const { part, scale, firstBaseline, pitch, start, lineEnds } = set
  const { look, marker } = part.paragraph
  const face = maker.faceOf(part.paragraph)
  const lines = lineEnds.map((end, row): SetLine => {
    // Line ends are exclusive word indexes, so a row starts where the one before it ended. With
    // `start` 0 and ends 4 and 9, the rows hold words 0 to 3 and 4 to 8.
    const first = row ? (lineEnds[row - 1] as number) : start
    // The word at `end` opens the next line. After the last word there is none, so no hyphen is
    // added.
    const isParted = words[end]?.breakBefore === 'hyphen'
    return {
      part,
      look,
      scale,
      words: isParted ? withHyphen(words.slice(first, end), maker, look.size) : words.slice(first, end),
      baseline: firstBaseline + row * pitch,
      indent: first ? part.otherIndent : part.firstIndent,
      alignment: part.alignment === 'justify' && end === words.length ? 'start' : part.alignment,
    }
  })
  const [first, last] = [lines[0], lines.at(-1)]
  if (last && lineEnds.at(-1) === words.length) lines.push(...leaderAfter(last))
  // A part with a `start` above 0 continues a paragraph whose marker already stands in an earlier
  // part.
  if (!marker || !first || start) return lines
  const content =
    typeof marker === 'string'
      ? { text: marker, face, width: maker.widthOf(marker, face, look.size) }
      : { cut: marker, width: marker.width }
  const word: Word = { ...content, blankWidth: 0, breakBefore: 'none', hang: 0 }
  return [{ ...first, words: [word], indent: part.markerIndent, alignment: 'start' }, ...lines]
}

/** Returns the row of dots behind a contents entry. If the translation is shorter, copies of the row fill the gap. */
function leaderAfter(line: SetLine): SetLine[] {
  const { leader, look } = line.part.paragraph
  const [first, last] = [leader?.glyphs[0], leader?.glyphs.at(-1)]
  // A single dot gives no distance to repeat, and the division by `length - 1` below would be by
  // zero.
  if (!leader || !first || !last || first === last) return []
  const width = sumBy(line.words, (word) => word.width + word.blankWidth) * line.scale
  const from = line.part.left + line.indent + width + look.size * MIN_LEADER_GAP_EM
  // Adds one more gap to the span of the dots, so that copies join evenly. Five dots spanning 40
  // have four gaps of 10, which makes 40 * 5 / 4 = 50.
  const rowWidth = ((last.left - first.left) * leader.glyphs.length) / (leader.glyphs.length - 1)
  // With the row at 200, text ending at 80 and a row width of 50, this is ceil(2.4) + 1 = 4
  // copies, at 200, 150, 100 and 50. If the text reaches past the row, one copy remains.
  const copies = Math.max(1, Math.ceil((leader.left - from) / rowWidth) + 1)
  return range(copies).map((copy): SetLine => {
    const start = leader.left - copy * rowWidth
    // Drops the dots that would touch the text, which also shortens the original row when the
    // translation is longer.
    const cut = { ...leader, glyphs: leader.glyphs.filter((dot) => start + dot.left > from) }
    const word: Word = { cut, width: leader.width, blankWidth: 0, breakBefore: 'none', hang: 0 }
    return { ...line, scale: 1, words: [word], indent: start - line.part.left, alignment: 'start' }
  })
}

/**
 * Builds a new last word instead of changing the one in the paragraph's list. A cut has no text to
 * extend, so it stays as it is.
 */
function withHyphen(words: Word[], maker: WordMaker, size: number): Word[] {
  const last = words.at(-1)
  if (!last || !('text' in last)) return words
  const width = last.width + maker.widthOf('-', last.face, size)
  return [...words.slice(0, -1), { ...last, text: `${last.text}-`, width }]
}
