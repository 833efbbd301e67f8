/*
 * Checks `orderLine` on lines built by hand. `place` lays out the characters of a string from left
 * to right as a page would show them, and `read` orders them and joins them into text, with a
 * blank wherever `spaceAfter` is set. The table covers mixed directions, brackets and marks. The
 * later tests change the placed characters or their order first.
 */
import { expect, test } from 'vitest'
import { isRightToLeftMark, orderLine } from './line-order'

/** Places the text from left to right. A mark stands over the letter to its right, or to its left if it `isTyped`. */
function place(text: string, isTyped = false) {
  let start = 0
  const line = [...text].map((character) => {
    const left = start
    // A mark doesn't move the place on, so it starts where the next letter starts and has no
    // width. Other characters are 5 wide and 10 high, so a blank leaves a gap of 0.5 of the
    // height, which is more than both limits for a blank.
    if (!isRightToLeftMark(character)) start += 5
    return { text: character, start: left, end: start, height: 10, spaceAfter: false }
  })
  for (const [index, { text }] of line.entries()) {
    const previous = line[index - 1]
    if (text === ' ' && previous) previous.spaceAfter = true
  }
  // Only the gap and `spaceAfter` still tell of a blank from here on.
  const characters = line.filter(({ text }) => text !== ' ')
  return isTyped ? characters.reverse() : characters
}

const read = (line: ReturnType<typeof place>) =>
  orderLine(line)
    .map(({ text, spaceAfter }) => (spaceAfter ? `${text} ` : text))
    .join('')

test.each([
  ['a sentence with a number', '.1984-ב דלונ', 'נולד ב-1984.'],
  [
    'a sentence that is mostly English',
    '.Portable Document Format אוה PDF',
    'PDF הוא Portable Document Format.',
  ],
  ['an English sentence that ends in Hebrew', 'Peace is םולש.', 'Peace is שלום.'],
  ['brackets that are stored as they look', 'ג (ב) א', 'א (ב) ג'],
  ['brackets that are stored as they were typed', 'ג )ב( א', 'א (ב) ג'],
  ['a bracket that closes on the next line', 'ד) ג (ב) א', 'א (ב) ג (ד'],
  ['a Hebrew line that begins with a colon', 'ב א :', ': א ב'],
  ['marks, which are stored before their letters', 'םֹולָש', 'שָלוֹם'],
])('reads %s', (_, line, expected) => {
  expect(read(place(line))).toBe(expected)
})

test('reads a line whose characters are stored in the order of reading', () => {
  expect(read(place('12 תב', true))).toBe('בת 12')
})

test('reads a line once that is drawn twice, a little apart, to make it bold', () => {
  // A shift of 0.4 is below 0.3 of the width of 5, which is 1.5, so these count as copies. The two
  // equal letters within the word start 5 apart and must both stay.
  const copy = place('הככל').map((character) => ({ ...character, start: character.start + 0.4 }))
  expect(read([...place('הככל'), ...copy])).toBe('לככה')
})

test('reads a joiner without width in its place', () => {
  const line = place('הדג\u200cבא').map((character) => ({ ...character }))
  // `place` gave the joiner a width of 5. The letters after it move back by 5, and the joiner then
  // shares its start with the next letter, so that only the end decides which of the two comes
  // first.
  const [joiner, next] = [line[3], line[4]]
  for (const character of line.slice(4)) {
    character.start -= 5
    character.end -= 5
  }
  if (joiner && next) joiner.end = joiner.start = next.start
  expect(read(line)).toBe('אב\u200cגדה')
})

test('reads all letters of a font without widths', () => {
  // With a width of 0 the allowed shift is 0 too, and a distance of 0 isn't below it. So the equal
  // letters aren't taken for copies.
  expect(read(place('הככל').map((character) => ({ ...character, start: 0, end: 0 })))).toHaveLength(4)
})
