import { expect, test } from 'vitest'
import { orderLine, type PlacedCharacter } from './line-order'

/** Draws the text from left to right, with letters that are half as wide as high. */
const draw = (text: string, left: number): PlacedCharacter[] =>
  Array.from(text, (character, index) => ({
    text: character,
    start: left + index * 5,
    end: left + index * 5 + 5,
    height: 10,
    spaceAfter: false,
  }))

test('a line that is drawn twice to make it bold is read once', () => {
  const line = [...draw('ללכה', 0), ...draw('ללכה', 0.4)]
  expect(orderLine(line).map(({ text }) => text)).toEqual(['ה', 'כ', 'ל', 'ל'])
})
