import { expect, test } from 'vitest'
import { DocumentText } from './document-text'
import { createDocument } from './testing'

/** Each letter is 5 units wide. Each piece is a text and the position at which it begins. */
test.each<[string, [text: string, x: number][]]>([
  [
    'naïve',
    [
      ['na¨', 0],
      ['ıve', 10],
    ],
  ],
  [
    'Ça',
    [
      ['C', 0],
      ['¸a', 0],
    ],
  ],
  ['`a', [['`a', 0]]], // The accent stands beside the letter.
  [
    'ˆx',
    [
      ['ˆ', 0],
      ['x', 0],
    ],
  ], // Unicode has no such letter.
])('loose accents in %s', async (expected, pieces) => {
  const document = createDocument([pieces.map(([text, x]) => ({ text, x, y: 600 }))])
  const letters = await new DocumentText(document).readLetters(0, { handler: null, task: null })
  expect(letters.map(({ c }) => c).join('')).toBe(expected)
})
