/*
 * Checks how recognised text is cut into lines and how its times are kept in order, using small
 * hand-written units.
 */
import { expect, test } from 'vitest'
import { cutIntoSegments, placeInPiece } from './segments'

const timed = (from: number, to: number, text: string) => ({ from, to, text })

// A limit of 0 means subtitle width. In the second row, 33 characters exceed 28, so two lines of
// about 16.5 are wanted; the cut after 18 is closer than the one after 13.
test.each([
  ['Dr. Smith came. He left, e.g. by car.', 0, ['Dr. Smith came.', 'He left, e.g. by car.']],
  ['one two three four five six seven', 28, ['one two three four', 'five six seven']],
  ['When it rains, we stay at home all day', 30, ['When it rains,', 'we stay at home all day']],
  ['an extraordinarily long', 8, ['an', 'extraord', 'inarily', 'long']],
  ['清晨，图书馆开门了。他说“好”。', 8, ['清晨，', '图书馆开门了。', '他说“好”。']],
  ['我们用 PDF 文件', 120, ['我们用 PDF 文件']],
  [`${'图书'.repeat(10)}，${'读者'.repeat(10)}。`, 0, [`${'图书'.repeat(10)}，`, `${'读者'.repeat(10)}。`]],
  ['𠀀𠀁', 1, ['𠀀', '𠀁']],
])('"%s" with the limit %i', (text, maxLength, lines) => {
  const segments = cutIntoSegments([timed(1000, 9000, text)], 'phrase', maxLength)
  expect(segments.map((segment) => segment.text)).toEqual(lines)
  const times = segments.flatMap(({ from, to }) => [from, to])
  // Lines may touch but not overlap, and together they must span the whole unit.
  expect(times).toEqual(times.toSorted((a, b) => a - b))
  expect([times[0], times.at(-1)]).toEqual([1000, 9000])
})

// The gap of 50 ms joins two words; the one of 600 ms exceeds the pause of 400 ms.
test('words are joined up to a pause, phrases never', () => {
  const units = [timed(0, 300, 'he'), timed(350, 600, 'was'), timed(1200, 1500, 'not')]
  expect(cutIntoSegments(units, 'word', 0)).toEqual([timed(0, 600, 'he was'), timed(1200, 1500, 'not')])
  expect(cutIntoSegments(units, 'phrase', 0)).toEqual(units)
})

test('times that overlap or lie outside the piece are corrected, and no text is lost', () => {
  const heard = [
    timed(-50, 2000, ' a '),
    timed(1500, 9000, 'b'),
    timed(9000, 9500, ' '),
    timed(9500, 9900, 'c'),
  ]
  // "c" would start and end at 15,000, so it joins "b".
  expect(placeInPiece(heard, 10_000, 15_000)).toEqual([
    timed(10_000, 12_000, 'a'),
    timed(12_000, 15_000, 'b c'),
  ])
})
