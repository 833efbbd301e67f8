/*
 * Checks the path from a raw transcript to subtitle items: entries become numbered units, units
 * are cut into batches, a model's answer about a batch is parsed into groups, and groups become
 * timed items again. Model answers are plain strings written into the cases, so no model is
 * called. The helpers build units with predictable times and reduce groups and batches to their
 * first and last numbers, which keeps the expected values short. An answer that can't be used is
 * expected to give undefined rather than an exception.
 */
import { expect, test } from 'vitest'
import { parseWindowPlan, planSegmentBatches, type SegmentBatch } from './batches'
import {
  groupsToTranscriptItems,
  parseJsonSubtitleGroups,
  parseStructuredSubtitleGroups,
  parseSubtitleLines,
  type SubtitleGroup,
} from './groups'
import { extractTranscriptUnits, isSegmentBoundary, type TranscriptUnit } from './units'

/**
 * Unit 3 runs from 3000 to 3900 ms, so neighbours are 100 ms apart, far below the pause of 850 ms
 * that ends a batch. `start` and `end` are bare numbers instead of clock times, to make joined
 * ranges easy to read.
 */
const unit = (index: number, text = `word${index}`, startMs = index * 1000): TranscriptUnit => ({
  index,
  text,
  startMs,
  endMs: startMs + 900,
  start: `${index}`,
  end: `${index + 1}`,
})
/**
 * Both ends are included: (0, 6) gives seven units. An undefined `text` lets the default of `unit`
 * apply, so that each text names its own number.
 */
const unitsFrom = (first: number, last: number, text?: string) =>
  Array.from({ length: last - first + 1 }, (_, position) => unit(first + position, text)) as SegmentBatch

const rangesOf = (groups: SubtitleGroup[] | undefined) =>
  groups?.map(({ startIndex, endIndex }) => [startIndex, endIndex])
/**
 * Reads `batch[0]` without a check, so an empty batch would throw here.
 */
const endsOf = (batches: SegmentBatch[] | undefined) =>
  batches?.map((batch) => [batch[0].index, batch.at(-1)?.index])

/**
 * The fallback for cases without usable raw units. Its text "edited" occurs nowhere in the raw
 * data, which lets the test derive the expected source from the text.
 */
const items = [{ timestamps: { from: '00:00:07,000', to: '00:00:08,500' }, text: 'edited' }]

// The end 2 before the start 3 is raised to the start, giving 3000 for both. The empty
// `transcription` is passed over, and the search goes on inside `payload`. A raw list whose
// entries lack a text or aren't objects yields no units, so the items are used as if there were no
// raw part.
test.each([
  ['seconds', [{ start: 1.5, end: 2.25, text: ' a\n b ' }], 'a b', 1500, 2250],
  ['milliseconds', [{ startMs: 1500, endMs: 2250, content: 'a' }], 'a', 1500, 2250],
  ['clock times', [{ start: '00:00:01.500', end: '00:01:02,250', text: 'a' }], 'a', 1500, 62_250],
  [
    'an end before the start',
    { data: { result: { segments: [{ start: 3, end: 2, text: 'a' }] } } },
    'a',
    3000,
    3000,
  ],
  [
    'an empty list before the full one',
    { transcription: [], payload: [{ from: 1, to: 2, text: 'a' }] },
    'a',
    1000,
    2000,
  ],
  ['the items without a raw text', [{ start: 1, end: 2 }, null], 'edited', 7000, 8500],
  ['the items without a raw part', undefined, 'edited', 7000, 8500],
])('units are read from %s', (_case, raw, text, startMs, endMs) => {
  const { units, source } = extractTranscriptUnits(raw, items)
  expect(units).toMatchObject([{ text, startMs, endMs }])
  expect(source).toBe(text === 'edited' ? 'transcript' : 'raw')
})

test('an entry that is left out keeps its number', () => {
  // The middle text is blank after collapsing, so its entry is dropped. The others keep their
  // places in the source list, hence 0 and 2 and not 0 and 1. A start of 0 must count as a time,
  // not as a missing value.
  const raw = [0, 1, 2].map((start) => ({ start, end: start + 1, text: start === 1 ? ' ' : 'a' }))
  expect(extractTranscriptUnits(raw, []).units.map(({ index }) => index)).toEqual([0, 2])
})

// An ASCII full stop is no sentence end here, while "。" is one even with a closing quote behind
// it. The pause limit is inclusive: 849 ms is too short, 850 ms is enough.
test.each([
  ['end.', 300, false],
  ['好。”', 300, true],
  ['so', 849, false],
  ['so', 850, true],
])('"%s" and a pause of %i ms end a batch: %s', (text, pauseMs, ends) => {
  const first = unit(0, text)
  // The first unit ends at 900 ms, so a pause of 850 ms puts the next start at 1750 ms.
  expect(isSegmentBoundary(first, unit(1, 'next', first.endMs + pauseMs))).toBe(ends)
})

test('batches end after a sentence near their limit', () => {
  const units = unitsFrom(0, 199)
  // Only the texts change. The times stay evenly spaced, so these three sentences are the only
  // boundaries inside the list.
  for (const index of [40, 70, 75]) units[index] = unit(index, 'Done!')
  // The first batch ends at 75, the latest of the three sentence ends, rather than at 40 or 70. No
  // sentence ends after that, so the second batch runs to 80 units (76 to 155) and the last takes
  // the remaining 44.
  expect(endsOf(planSegmentBatches(units))).toEqual([
    [0, 75],
    [76, 155],
    [156, 199],
  ])
  // Two units are far from the limit on their number, so it is the length of their texts that must
  // separate them.
  const long = 'x'.repeat(2000)
  expect(planSegmentBatches([unit(0, long), unit(1, long)])).toHaveLength(2)
})

// A plan has to cover 0 to 121 without a gap or an overlap. A reversed range is turned round and
// prose before the ranges is ignored, but a missing 51, a repeated 59, a 122 outside the window or
// an end at 58 makes the whole plan undefined.
test.each([
  [
    '[0-58]\n\n [121 - 59]',
    [
      [0, 58],
      [59, 121],
    ],
  ],
  ['Here you are:\n[0-121]', [[0, 121]]],
  ['[0-50]\n[52-121]', undefined],
  ['[0-60]\n[59-121]', undefined],
  ['[0-58]\n[59-122]', undefined],
  ['[0-58]', undefined],
  ['I cannot do that.', undefined],
])('the plan %j gives %j', (answer, ends) => {
  expect(endsOf(parseWindowPlan(answer, unitsFrom(0, 121)))).toEqual(ends)
})

// Unlike a plan, lines are repaired. Numbers from 1 to 7 are moved down by one to fit units 0 to
// 6, the units 3 and 4 that no line names become a group of their own, and a second line that
// starts at 3 after a first one up to 4 is cut to begin at 5. Full-width brackets and list marks
// are accepted too.
test.each([
  [
    '[0-3] Open the settings\n[4-6] then choose',
    [
      [0, 3],
      [4, 6],
    ],
  ],
  [
    '[1-4] Open the settings\n[5-7] then choose',
    [
      [0, 3],
      [4, 6],
    ],
  ],
  [
    'Sure!\n1. 【0～3】：打开\n- 4至6 选择',
    [
      [0, 3],
      [4, 6],
    ],
  ],
  [
    '[0-2] Open\n[5-6] choose',
    [
      [0, 2],
      [3, 4],
      [5, 6],
    ],
  ],
  [
    '[0-4] Open\n[3-6] choose',
    [
      [0, 4],
      [5, 6],
    ],
  ],
  ['Sorry.', undefined],
])('the lines %j cover %j', (answer, ranges) => {
  expect(rangesOf(parseSubtitleLines(answer, unitsFrom(0, 6)))).toEqual(ranges)
})

// The batch holds units 100 to 139, but the model may count from 0 or from 1.
test('numbers that count from the start of a batch are shifted', () => {
  const batch = unitsFrom(100, 139)
  expect(rangesOf(parseSubtitleLines('[0-19] a\n[20-39] b', batch))).toEqual([
    [100, 119],
    [120, 139],
  ])
  // Counting from 1 means a shift of 99: 1 becomes 100, 20 becomes 119 and 40 becomes 139.
  expect(rangesOf(parseSubtitleLines('[1-20] a\n[21-40] b', batch))).toEqual([
    [100, 119],
    [120, 139],
  ])
})

test('JSON answers are found between sentences', () => {
  // The "1" given as a string is accepted, the fractional 2.5 makes its entry drop out, and the
  // entry without a text gets that of its unit, "word2".
  const groups = [
    { start: 0, end: '1', text: 'a' },
    { from: 2, to: 2.5, text: 'no' },
    { begin: 2, finish: 2 },
  ]
  const batch = unitsFrom(0, 2)
  const expected = [
    { startIndex: 0, endIndex: 1, text: 'a' },
    { startIndex: 2, endIndex: 2, text: 'word2' },
  ]
  expect(parseJsonSubtitleGroups(`Here: ${JSON.stringify({ groups })}.`, batch)).toEqual(expected)
  expect(parseStructuredSubtitleGroups({ subtitleGroups: groups }, batch)).toEqual(expected)
  expect(parseStructuredSubtitleGroups(JSON.stringify(groups), batch)).toEqual(expected)
  // Broken JSON, an empty list and an object without a known list all count as no answer.
  for (const answer of ['{', '[]', '{"other":1}'])
    expect(parseStructuredSubtitleGroups(answer, batch)).toBeUndefined()
})

test('a line lasts from its first unit to its last, and units without a line are joined as their script asks', () => {
  const batch: SegmentBatch = [unit(0, 'end.'), unit(1, 'Next'), unit(2, '你好'), unit(3, '世界')]
  // Only unit 2 has a line. Units 0 and 1 before it are joined with a space into an item from "0"
  // to "2", the start of the first and the end of the last, and unit 3 after it stays alone.
  const groups = parseSubtitleLines('[2-2] 你好', batch) ?? []
  expect(groupsToTranscriptItems(groups, batch)).toEqual([
    { timestamps: { from: '0', to: '2' }, text: 'end. Next' },
    { timestamps: { from: '2', to: '3' }, text: '你好' },
    { timestamps: { from: '3', to: '4' }, text: '世界' },
  ])
})
