/*
 * Checks where setFlows puts translated paragraphs in a column and how small it makes their type.
 * Each test describes its source by counts of lines and words, builds flows and measured texts
 * from them, and compares the baselines, scales or line ends that come back. Paragraph objects are
 * the keys between flows and texts, so a paragraph that continues in another column must be the
 * same object in both.
 */
import { describe, expect, test } from 'vitest'
import { findTranslationLanguage, type TranslationLanguage } from '../../../base/translation/languages'
import type { Flow, Paragraph, Part } from '../model'
import { chooseFonts } from './fonts'
import { MeasuredText } from './measured-text'
import { setFlows } from './set-flows'
import { SourcePitches } from './settings'
import type { Word } from './words'

/**
 * At type size 10 this equals the 1.2 em that SourcePitches assumes for sizes without a paragraph
 * of several lines, so columns of single lines get the same pitch.
 */
const PITCH = 12
const { script } = chooseFonts(findTranslationLanguage('de') as TranslationLanguage)

/** A line of the column holds five of these words. */
const word = { width: 18, blankWidth: 2, breakBefore: 'free', hang: 0 } as Word

interface Source {
  lines: number
  /** The number of words in the translation. */
  words: number
  isHeading?: boolean
  /** A formula stands on its last line. */
  isFormula?: boolean
}

/** Sets paragraphs that stand below each other. Returns the first baselines and scales, in lines of the source. */
function setColumn(sources: Source[], spareLines = 0) {
  const parts: Part[] = []
  const texts = new Map<Paragraph, MeasuredText>()
  for (const { lines, words, isHeading = false, isFormula } of sources) {
    const inset = isFormula ? { left: 0, width: 18, glyphs: [], rules: '' } : undefined
    const paragraph = { look: { size: 10, isHeading }, inset } as Paragraph
    texts.set(paragraph, new MeasuredText(Array(words).fill(word), 3))
    const firstBaseline = (parts.at(-1)?.lastBaseline ?? 0) + PITCH
    const lastBaseline = firstBaseline + (lines - 1) * PITCH
    // A formula counts no lines and has both baselines on its last line, so it affects neither the
    // usual pitch nor the style of the flow. Its top still covers the full height.
    parts.push({
      left: 0,
      right: 100,
      top: firstBaseline - 8,
      bottom: lastBaseline + 2,
      paragraph,
      firstBaseline: isFormula ? lastBaseline : firstBaseline,
      lastBaseline,
      lineCount: isFormula ? 0 : lines,
      laterLineCount: 0,
      markerIndent: 0,
      firstIndent: 0,
      otherIndent: 0,
      alignment: 'justify',
    })
  }
  // Four source lines with two spare ones hold six lines, enough for 10 and 20 words at full size.
  const flow: Flow = { pageIndex: 0, foot: (parts.at(-1)?.bottom ?? 0) + spareLines * PITCH, parts }
  return { flow, texts }
}

const set = (columns: ReturnType<typeof setColumn>[]) => {
  const flows = columns.map(({ flow }) => flow)
  const texts = new Map(columns.flatMap((column) => [...column.texts]))
  return setFlows(flows, { texts, pitches: new SourcePitches(flows), script })
}
/**
 * Rounds to tenths of a line, so a baseline at 31.2 becomes 2.6.
 */
const rowsOf = (parts: { firstBaseline: number }[] = []) =>
  parts.map(({ firstBaseline }) => Math.round((firstBaseline / PITCH) * 10) / 10)

describe('a column', () => {
  test.each<[string, Source[], number, number[]]>([
    [
      'a text that grows pushes the next one down',
      [
        { lines: 2, words: 15 },
        { lines: 3, words: 10 },
      ],
      0,
      [1, 4],
    ],
    [
      'a heading keeps its place below a text that shrinks',
      [
        { lines: 4, words: 16 },
        { lines: 1, words: 2, isHeading: true },
        { lines: 2, words: 10 },
      ],
      0,
      [1, 5, 6],
    ],
    [
      'the room that short texts leave does not gather above the heading',
      [
        { lines: 3, words: 5 },
        { lines: 3, words: 5 },
        { lines: 1, words: 2, isHeading: true },
        { lines: 20, words: 100 },
      ],
      0,
      [1, 2.6, 4.5, 5.7],
    ],
    [
      'the room below is used before the type shrinks',
      [
        { lines: 2, words: 10 },
        { lines: 2, words: 20 },
      ],
      2,
      [1, 3],
    ],
  ])('%s', (_, sources, spareLines, rows) => {
    const [parts] = set([setColumn(sources, spareLines)])
    expect(parts?.every(({ scale }) => scale === 1)).toBe(true)
    expect(rowsOf(parts)).toEqual(rows)
  })

  test('only the one that is really full gets smaller type', () => {
    const usual = () => setColumn([{ lines: 20, words: 100 }])
    // The outer columns hold 40 of the 43 lines, about 93%, which is over the 90% that decides the
    // usual setting. The middle one needs five lines at full size but has three.
    const sets = set([usual(), setColumn([{ lines: 3, words: 25 }]), usual()])
    const scales = sets.map(([part]) => part?.scale ?? 0)
    expect([scales[0], scales[2]]).toEqual([1, 1])
    expect(scales[1]).toBeLessThan(0.9)
  })
})

test('a word that is far too wide is set all the same', () => {
  const column = setColumn([{ lines: 1, words: 0 }])
  const { paragraph } = column.flow.parts[0] as Part
  // Even at the smallest scale, 0.1, this word is 500 wide in a column of 100. setFlows throws if
  // no setting takes a flow.
  column.texts.set(paragraph, new MeasuredText([word, { ...word, width: 5000 }, word], 3))
  expect(set([column])[0]?.[0]?.lineEnds.at(-1)).toBe(3)
})

/** Returns two columns, and a paragraph that goes on from the end of one to the start of the other. */
function setAcross(first: Source[], second: Source[]) {
  const columns = [setColumn(first), setColumn(second)] as const
  const [start, end] = [columns[0].flow.parts.at(-1), columns[1].flow.parts[0]] as [Part, Part]
  // The second column's own first text is no longer used, so its word count in the tests has no
  // effect.
  end.paragraph = start.paragraph
  start.laterLineCount = end.lineCount
  return set([...columns])
}

test('a paragraph fills its column and goes on in the next one, whole', () => {
  const [top, rest] = setAcross([{ lines: 5, words: 60 }], [{ lines: 7, words: 1 }]).flat()
  // Five lines of five words take 25, which leaves 35 for the seven lines of the next column.
  expect(top?.lineEnds).toHaveLength(5)
  expect([rest?.start, rest?.lineEnds.at(-1)]).toEqual([top?.lineEnds.at(-1), 60])
})

test('a column takes more of a paragraph before the type shrinks where it goes on', () => {
  // At five words a line, 40 lines leave 14 words, too many for two lines. A 41st line leaves
  // nine, which fit.
  const [first, second] = setAcross(
    [{ lines: 40, words: 214 }],
    [
      { lines: 2, words: 1 },
      { lines: 2, words: 10 },
    ],
  )
  const scales = [...(first ?? []), ...(second ?? [])].map(({ scale }) => scale)
  expect(Math.min(...scales)).toBeGreaterThan(0.95)
})

test('a heading keeps two lines of its text at the foot of a column', () => {
  const above = [
    { lines: 20, words: 105 },
    { lines: 1, words: 2, isHeading: true },
  ]
  // The 105 words above need 21 lines instead of 20, which pushes the heading and its text towards
  // the foot.
  const [parts] = setAcross([...above, { lines: 2, words: 50 }], [{ lines: 9, words: 1 }])
  expect(parts?.at(-1)?.lineEnds.length).toBeGreaterThan(1)
})

test('a formula at the top of its column reaches no higher than the text that has left it', () => {
  const formula = { lines: 4, words: 1, isFormula: true }
  const [, parts] = setAcross([{ lines: 5, words: 25 }], [{ lines: 1, words: 1 }, formula])
  expect(rowsOf(parts)).toEqual([4])
})
