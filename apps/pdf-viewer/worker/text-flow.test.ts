import { expect, test } from 'vitest'
import { pack, unpack } from './packed'
import { createTextPage, type Line } from './testing'
import { markWords } from './text-flow'

function readLines(lines: Line[]) {
  const { letters } = createTextPage(lines)
  markWords(letters)
  return unpack(pack(letters), 0)
}

const show = (lines: Line[]) =>
  readLines(lines)
    .map(
      (char) =>
        char.c +
        (char.wordBreakAfter ? '|' : '') +
        (char.lineBreakAfter ? '/' : char.spaceAfter ? ' ' : '') +
        (char.paragraphBreakAfter ? '¶' : ''),
    )
    .join('')

test.each([
  ["don't pay 3.14, e-mail", "don't| pay| 3.14|,| e|-|mail|/¶"],
  ['我们在学习中文', '我们|在|学习|中文|/¶'],
])('words of %s', (text, expected) => {
  expect(show([{ text, y: 0 }])).toBe(expected)
})

test.each<[reason: string, lines: Line[], paragraphs: number]>([
  [
    'lines of one paragraph',
    [
      { text: 'one two six', y: 24 },
      { text: 'ten eleven', y: 12 },
      { text: 'end', y: 0 },
    ],
    1,
  ],
  [
    'a last line with room for the next word',
    [
      { text: 'a long line', y: 24 },
      { text: 'end', y: 12 },
      { text: 'a new line', y: 0 },
    ],
    2,
  ],
  [
    'an indented line',
    [
      { text: 'one two', y: 24 },
      { text: 'three', x: 10, y: 12 },
      { text: 'four on', y: 0 },
    ],
    2,
  ],
  [
    'a wider distance',
    [
      { text: 'one two', y: 44 },
      { text: 'six ten', y: 32 },
      { text: 'new one', y: 12 },
      { text: 'the end', y: 0 },
    ],
    2,
  ],
  [
    'a column below a wide head',
    [
      { text: 'a head over two columns', y: 50 },
      { text: 'one two six', y: 24 },
      { text: 'ten eleven', y: 12 },
      { text: 'end', y: 0 },
    ],
    2,
  ],
  [
    'another size',
    [
      { text: 'Title', y: 20, size: 20 },
      { text: 'and a text', y: 0 },
    ],
    2,
  ],
])('%s', (_, lines, paragraphs) => {
  expect(show(lines).match(/¶/g)).toHaveLength(paragraphs)
})

test('letters of a line share its height, also those raised above it, and whichever way it runs', () => {
  const lines = [
    { text: 'text', y: 0 },
    { text: '1', x: 20, y: 4, size: 6 },
  ]
  const [first, sign] = [readLines(lines)[0], readLines(lines).at(-1)]
  expect(first).toMatchObject({ rotation: 0, inlineRect: [0, -2, 5, 8] })
  expect(sign).toMatchObject({ rect: [20, 2.8, 23, 8.8], inlineRect: [20, -2, 23, 8] })

  const upwards = readLines(
    lines.map(({ x = 0, y, ...line }) => ({ ...line, x: -y, y: x, runsUpwards: true })),
  )
  expect(upwards[0]).toMatchObject({ rotation: 90, inlineRect: [-8, 0, 2, 5] })
  expect(upwards.at(-1)?.inlineRect).toEqual([-8, 20, 2, 23])
})
