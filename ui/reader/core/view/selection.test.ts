/*
 * Checks how offsets, points and stored rectangles become ranges of text, one for each page, and
 * how these are changed, reversed and joined. Each test builds its own pages, so none depends on
 * another. Unless a test sets its own boxes, points count on letters 10 wide from x = 0, with
 * lines around y = 705, 685 and 665. Blanks are not characters, so offsets count letters only: in
 * "one two" the second word begins at 3.
 */
import { expect, test } from 'vitest'
import type { PageChar, PageData, Rect } from '../../../../base/pdf/types'
import {
  getModifiedSelectionRanges,
  getRangeRects,
  getReversedSelectionRanges,
  getSelectionRanges,
  getSelectionRangesByPosition,
  getTextFromChars,
  getWordSelectionRanges,
  joinTexts,
} from './selection'
import { pointPosition } from './shapes'
import { textPage } from './testing'

const pagesOf = (...pages: string[][]) =>
  new Map<number, PageData>(pages.map((lines, index) => [index, textPage(lines, index)]))

const at = (pageIndex: number, offset: number) => ({ pageIndex, offset })

test('a selection covers the pages between its ends whole and knows where it began', () => {
  const pages = pagesOf(['one'], ['two'], ['three'])
  const marks = (from: number, to: number) =>
    getSelectionRanges(pages, at(from, 1), at(to, 2)).map((range) => [
      range.text,
      ...(range.anchor ? ['anchor'] : []),
      ...(range.head ? ['head'] : []),
    ])
  expect(marks(0, 2)).toEqual([['ne', 'anchor'], ['two'], ['th', 'head']])
  // Ranges stay in page order and only the marks show the direction. Backwards, page 0 runs from
  // its end, 3, to the head at 2, which leaves "e".
  expect(marks(2, 0)).toEqual([['e', 'head'], ['two'], ['t', 'anchor']])
})

test('one that begins behind the last letter of a page has the text of the next', () => {
  const ranges = getSelectionRanges(pagesOf(['one'], ['two']), at(0, 3), at(1, 2))
  // Page 0 gives the empty range 3 to 3, which is dropped before the ends are marked, so the range
  // that is left carries both marks.
  expect(ranges).toMatchObject([{ text: 'tw', anchor: true, head: true }])
  expect(ranges[0]?.collapsed).toBeUndefined()
})

// The end of a page and the start of the next are one place in the text, so a step across also
// passes a letter: 6 becomes 1 on the next page, and 0 becomes 5 on the one before.
test.each([
  ['right', at(0, 6), [1, 1]],
  ['left', at(1, 0), [0, 5]],
  ['down', at(0, 0), [0, 3]],
  ['up', at(0, 5), [0, 1]],
  ['up', at(0, 2), [0, 0]],
  ['down', at(1, 5), [1, 6]],
] as const)('the head goes %s from %o', (direction, head, expected) => {
  const pages = pagesOf(['one', 'two'], ['red', 'hat'])
  // No head in the table is 3, so the first selection is not collapsed. Going down from 0 lands on
  // the anchor, and that empty range must still carry the head.
  const anchor = at(head.pageIndex, 3)
  const moved = getModifiedSelectionRanges(pages, getSelectionRanges(pages, anchor, head), direction)
  const end = moved.find((range) => range.head)
  expect([end?.position.pageIndex, end?.headOffset]).toEqual(expected)
})

test('text and page heads are never selected together', () => {
  const page = textPage(['head', 'text'])
  const chars = page.chars.map((char, index): PageChar => ({ ...char, isolated: index < 4 }))
  const pages = new Map([[0, { ...page, chars }]])
  expect(getSelectionRanges(pages, at(0, 2), at(0, 7))[0]?.text).toBe('ad')
  // Backwards, the last covered character, x at index 6, decides the kind, so the header letters
  // at 2 and 3 fall away.
  expect(getSelectionRanges(pages, at(0, 7), at(0, 2))[0]?.text).toBe('tex')
})

test('text is selected up to where the pointer is, wherever the PDF has put the head of the page', () => {
  const page = textPage(['head', 'text', 'more'])
  const order = [4, 5, 6, 7, 8, 9, 10, 11, 0, 1, 2, 3]
  // `offset` must equal the new index, because the search among characters of one kind returns it
  // as an index.
  const chars = order.map((place, offset) => ({
    ...(page.chars[place] as PageChar),
    offset,
    isolated: place < 4,
  }))
  const pages = new Map([[0, { ...page, chars }]])
  const select = (from: [number, number], to: [number, number]) =>
    getSelectionRanges(pages, pointPosition(0, from), pointPosition(0, to)).map(({ text }) => text)
  // The anchor, left of the middle of "r", is 6. The head is on the header, but the selection
  // began in text, so the nearest text letter gives 0.
  expect(select([21, 665], [1, 705])).toEqual(['text mo']) // up, onto the header
  expect(select([1, 750], [21, 685])).toEqual(['te']) // from the empty margin above the header
  // Begun in the header at 8, the selection ends at the header letter nearest to the pointer, "a",
  // whose left half gives 10.
  expect(select([1, 705], [21, 685])).toEqual(['he'])
})

test('a stored mark becomes a selection whose ends can be exchanged', () => {
  const pages = pagesOf(['one two'], ['three'])
  const position = {
    pageIndex: 0,
    rects: [[30, 700, 60, 710]] as Rect[],
    nextPageRects: [[0, 700, 20, 710]] as Rect[],
  }
  const ranges = getSelectionRangesByPosition(pages, position)
  expect(ranges.map(({ text }) => text)).toEqual(['two', 'th'])
  const [first, second] = getReversedSelectionRanges(ranges)
  // The range covered 3 to 6 with the head at 6. Only its ends are exchanged, not the order of the
  // pages.
  expect(first).toMatchObject({ head: true, anchorOffset: 6, headOffset: 3 })
  expect(first?.anchor).toBeUndefined()
  expect(second).toMatchObject({ anchor: true, anchorOffset: 2, headOffset: 0 })
})

test('the end of a paragraph gives two blanks', () => {
  const chars = textPage(['ab cd', 'e']).chars
  Object.assign(chars[3] as PageChar, { paragraphBreakAfter: true })
  expect(getTextFromChars(chars)).toBe('ab cd  e')
})

test.each<[reason: string, lines: string[], marks: Partial<PageChar>[], text: string]>([
  ['a hyphen that only the line end has brought', ['re-', 'ad'], [{}, {}, { ignorable: true }], 'read'],
  ['one of the word', ['well-', 'known'], [], 'well-known'],
  ['a dash between blanks', ['a –', 'b'], [{}, { spaceAfter: true }], 'a – b'],
  ['joined letters', ['ﬁnd'], [], 'find'],
  ['text without blanks', ['我们', '在，', '学习 x', 'y'], [], '我们在，学习 x y'],
])('lines become one: %s', (_, lines, marks, text) => {
  const { chars } = textPage(lines)
  // Ignorable characters are dropped before neighbours are compared, so in the first case "e" is
  // followed directly by "a".
  expect(getTextFromChars(chars.map((char, index) => ({ ...char, ...marks[index] })))).toBe(text)
})

/** Marks "re-" at the end of a line or page and "ad" at the start of the next as parts of one word. */
const parted = (chars: PageChar[]) =>
  chars.map((char) => ({
    ...char,
    ...(char.c === '-' && { ignorable: true }),
    wordBreakAfter: char.c === 'd',
  }))

test('a word goes on over the end of its line and page', () => {
  const lines = textPage(['re-', 'ad'])
  // The only word end is behind "d", so a pointer on the second line takes the unit from 0 to 5.
  const word = getWordSelectionRanges(
    new Map([[0, { ...lines, chars: parted(lines.chars) }]]),
    pointPosition(0, [15, 685]),
    pointPosition(0, [15, 685]),
  )
  expect(word.map(({ text }) => text)).toEqual(['read'])

  const pages = new Map(['re-', 'ad'].map((line, index) => [index, textPage([line], index)]))
  for (const [index, page] of pages) pages.set(index, { ...page, chars: parted(page.chars) })
  // The hyphen is missing from the text of page 0 but is still its last character, and being
  // ignorable it keeps the blank out.
  expect(joinTexts(pages, getSelectionRanges(pages, at(0, 0), at(1, 2)))).toBe('read')
})

test('a found word is marked whole also where text runs upwards', () => {
  const chars = textPage(['word']).chars.map((char, index): PageChar => {
    const rect: Rect = [100, 10 * index, 110, 10 * index + 10]
    return { ...char, rect, inlineRect: rect, rotation: 90 }
  })
  expect(getRangeRects(chars, 0, 3)).toEqual([[100, 0, 110, 40]])
})

test('the pointer takes whole letters, whichever way they run', () => {
  const chars = textPage(['שלום']).chars.map((char, index): PageChar => {
    const rect: Rect = [90 - 10 * index, 700, 100 - 10 * index, 710]
    return { ...char, rect, inlineRect: rect }
  })
  const pages = new Map([[0, { ...textPage([]), chars }]])
  const under = (x: number) => pointPosition(0, [x, 705])
  // 99 is right of the middle of the first letter, which is its start here, and gives 0. 81 is in
  // the left half of the second and gives 2.
  expect(getSelectionRanges(pages, under(99), under(81))[0]?.text).toBe('של')
})
