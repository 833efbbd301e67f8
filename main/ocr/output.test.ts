/*
 * Feeds hand-built program output to both parsers and compares whole results. This pins down the
 * order of the lines, which box goes with which text, and the rounding of corners.
 */
import { expect, test } from 'vitest'
import { parseRapidOcrOutput, parseVisionOcrOutput } from './output'

/**
 * Clockwise from the top left, the order in which both parsers return corners.
 */
const corners = (x: number, y: number) => [
  { x, y },
  { x: x + 9, y },
  { x: x + 9, y: y + 4 },
  { x, y: y + 4 },
]
const boxLine = (n: number, x: number, y: number) =>
  `TextBox[${n}](+padding)[score(0.98),${corners(x, y)
    .map((point) => `[x: ${point.x}, y: ${point.y}]`)
    .join(', ')}]`

// The cases share one expectation, so the boxes of the texts that remain must lie at (1, 2) and
// (1, 9).
test.each([
  [
    'two lines',
    [boxLine(0, 1, 2), boxLine(1, 1, 9), 'textLine[0](Hello)', 'textLine[1](World)'],
    ['Hello', 'World'],
  ],
  [
    'lines out of order',
    ['textLine[10](b)', 'textLine[9](a)', boxLine(10, 1, 9), boxLine(9, 1, 2)],
    ['a', 'b'],
  ],
  [
    'an empty line, which leaves the others their boxes',
    [
      boxLine(0, 5, 5),
      boxLine(1, 1, 2),
      boxLine(2, 1, 9),
      'textLine[0]()',
      'textLine[1](a)',
      'textLine[2](b)',
    ],
    ['a', 'b'],
  ],
  [
    'brackets in a text, and talk around it',
    [
      '=====Init=====',
      boxLine(0, 1, 2),
      boxLine(1, 1, 9),
      'textLine[0](see (3) there)',
      'textLine[1](b)\r',
      'ms (2)',
    ],
    ['see (3) there', 'b'],
  ],
])('reads %s', (_, lines, texts) => {
  expect(parseRapidOcrOutput(lines.join('\n'))).toEqual({
    textBoxes: texts.map((text, index) => ({ index, boxes: corners(1, 2 + 7 * index), text })),
    textInfo: texts.join(''),
  })
})

test('corners given as fractions become whole pixels', () => {
  const quad = {
    bottomLeft: { x: 0.1, y: 1 },
    bottomRight: { x: 0.5, y: 1 },
    topLeft: { x: 0.1, y: 0 },
    topRight: { x: 0.5, y: 0 },
  }
  const observations = [{ quad, text: '你好' }]
  // 0.1 × 101 = 10.1 becomes 10, and 0.5 × 101 = 50.5 becomes 51.
  expect(parseVisionOcrOutput(JSON.stringify({ info: { width: 101, height: 20 }, observations }))).toEqual({
    textBoxes: [
      {
        index: 0,
        boxes: [
          { x: 10, y: 0 },
          { x: 51, y: 0 },
          { x: 51, y: 20 },
          { x: 10, y: 20 },
        ],
        text: '你好',
      },
    ],
    textInfo: '你好',
  })
})
