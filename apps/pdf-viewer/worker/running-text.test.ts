/*
 * Builds small pages with createTextPage and checks two kinds of marks on their letters: isolated
 * for heads, feet and numbers in the margin, ignorable for hyphens that only divide a word at a
 * line end. The marking functions change the letters in place, so the tests read these flags
 * afterwards. Where both run, markHeads comes before markHyphens.
 */
import { expect, test } from 'vitest'
import { markHyphens } from './hyphens'
import { markHeads } from './running-heads'
import { createTextPage, type Line } from './testing'
import type { TextPage } from './text-page'

/** The pages have different texts at the same positions. */
const bodyOf = (page: number) => [
  { text: `${'abcd'[page]} line of text on this page`, y: 600 },
  { text: `and ${'abcd'[page]} second one`, y: 588 },
]

/**
 * The keys are distances: for the second of three pages they are -1 and 1. The page itself is left
 * out.
 */
const neighboursOf = (pages: TextPage[], index: number) =>
  new Map(pages.flatMap((page, other) => (other === index ? [] : [[other - index, page]])))

/** Returns the lines of each page that are not part of the running text. */
function headsOf(...pages: Line[][]) {
  // All pages exist before the first is marked, because each one is compared with the others.
  // Marks set on earlier pages are still there when later ones are judged.
  const read = pages.map((lines) => createTextPage(lines))
  return read.map((page, index) => {
    markHeads(page, neighboursOf(read, index))
    // The first letter of a line stands for the whole line here. A page without isolated lines
    // gives an empty string.
    return page.lines
      .filter(({ first }) => page.letters[first]?.isolated)
      .map((line) => page.textOf(line))
      .join(' / ')
  })
}

// An empty string expects that nothing is isolated, even if a line repeats at the same place.
// "Name and size" at 612 is just 12 above the body at 600, the distance between the body's own
// lines, so it belongs to the table.
test.each<[reason: string, pages: Line[][], heads: string[]]>([
  [
    'titles and numbers of left and right pages',
    ['12 On Reading', 'Chapter 2: Letters 13', '14 On Reading', 'Chapter 2: Letters 15'].map((text, page) => [
      { text, y: 700 },
      ...bodyOf(page),
    ]),
    ['12 On Reading', 'Chapter 2: Letters 13', '14 On Reading', 'Chapter 2: Letters 15'],
  ],
  [
    'a number that stands below on the first page of a chapter',
    [
      [...bodyOf(0), { text: '7', y: 100 }],
      ...['8', '9'].map((text, page) => [{ text, y: 700 }, ...bodyOf(page + 1)]),
    ],
    ['7', '8', '9'],
  ],
  [
    'the first row of a table that goes on',
    [0, 1].map((page) => [{ text: 'Name and size', y: 612 }, ...bodyOf(page)]),
    ['', ''],
  ],
  [
    'titles of slides',
    [0, 1].map((page) => [{ text: 'Results', y: 700, size: 20 }, ...bodyOf(page)]),
    ['', ''],
  ],
  [
    'steps of one drawing',
    [6, 7].map((count) =>
      Array.from({ length: count }, (_, row) => ({ text: 'ever more', y: 700 - row * 30 })),
    ),
    ['', ''],
  ],
  [
    'what runs along the edge of the paper',
    [[...bodyOf(0), { text: 'v1 2020', x: -30, y: 300, runsUpwards: true }]],
    ['v1 2020'],
  ],
])('heads and feet: %s', (_, pages, heads) => {
  expect(headsOf(...pages)).toEqual(heads)
})

// The third column is other text on the page, which can decide whether a hyphen stays:
// "well-known" elsewhere keeps it. In the results "¬" is an ignorable letter, and a blank appears
// only where a line break also separates words.
test.each([
  ['recog-', 'nition', '', 'recog¬nition'],
  ['well-', 'known', 'It is well-known.', 'well-known'],
  ['lower-', 'triangular', 'the lower one, of triangular shape', 'lower-triangular'],
  ['be-', 'tween us', 'it may be so', 'be¬tweenus'],
  ['may in-', 'stead be', 'as in this', 'mayin¬steadbe'],
  ['Trace-', 'Monkey', 'as TraceMonkey does', 'Trace¬Monkey'],
  ['Jean-', 'Paul', '', 'Jean-Paul'],
  ['state-of-', 'the-art', '', 'state-of-the-art'],
  ['pre-', 'and postwar', '', 'pre- andpostwar'],
  ['a –', 'b', '', 'a– b'],
])('%s %s', (end, start, elsewhere, expected) => {
  const show = (page: TextPage, count: number) =>
    page.letters
      .slice(0, count)
      .map(({ c, ignorable, lineBreakAfter, spaceAfter }) =>
        ignorable ? '¬' : c + (lineBreakAfter && spaceAfter ? ' ' : ''),
      )
      .join('')
  const lines = [end, start].map((text, row) => ({ text, y: 612 - row * 12 }))
  const others = elsewhere ? [{ text: elsewhere, y: 500 }] : []
  const page = createTextPage([...lines, ...others])
  markHyphens(page, new Map())
  // Blanks are flags of the letter before them, not letters, so the count leaves them out. It also
  // cuts off the text from elsewhere.
  expect(show(page, `${end}${start}`.replaceAll(' ', '').length)).toBe(expected)

  // The same must work at the end of a page, above its footer.
  const pages = [
    [lines[0] as Line, { text: '1', y: 100 }],
    [{ text: '2', y: 100 }, lines[1] as Line, ...others],
  ].map((each) => createTextPage(each))
  const [first, next] = pages as [TextPage, TextPage]
  markHeads(first, neighboursOf(pages, 0))
  markHyphens(first, neighboursOf(pages, 0))
  // Marking a page may read its neighbours but must not change them.
  expect(next.letters.some(({ ignorable }) => ignorable)).toBe(false)
  // The last letter is the footer "1", so it is left out. For "recog-" the rest shows as "recog¬",
  // with which "recog¬nition" begins.
  expect(expected.startsWith(show(first, first.letters.length - 1).trimEnd())).toBe(true)
})

test.each([
  ['left', -40],
  ['right', 200],
])('numbers of lines in the %s margin are not part of the text', (_, x) => {
  // The numbers run from 95 to 106, so their width changes from two to three digits on the way.
  const rows = Array.from({ length: 12 }, (_, row) => ({ number: `${row + 95}`, y: 600 - row * 12 }))
  const page = createTextPage(
    rows.flatMap(({ number, y }) => {
      // Only the first row ends with a hyphen. Its word continues in the second row, with a margin
      // number between the two parts.
      const line = [
        { text: y === 600 ? 'a line that recog-' : 'nition goes on', y },
        { text: number, x, y, size: 6 },
      ]
      // Glyphs are reported from left to right, so a number in the left margin comes before its
      // line.
      return x < 0 ? line.reverse() : line
    }),
  )
  markHeads(page, new Map())
  markHyphens(page, new Map())
  const text = page.letters.filter(({ isolated, ignorable }) => !isolated && !ignorable)
  expect(text.map(({ c }) => c).join('')).toBe(`alinethatrecog${'nitiongoeson'.repeat(11)}`)
  // The 24 pieces make 12 lines, as each number shares the line of the text beside it.
  expect(page.lines).toHaveLength(12)
})

test('numbers of rows in a table are text', () => {
  // Unlike the margin numbers above, these have the size of the text and stand close to it.
  const rows = Array.from({ length: 12 }, (_, row) => [
    { text: `${row + 1}`, y: 600 - row * 12 },
    { text: 'of many', x: 30, y: 600 - row * 12 },
  ])
  const page = createTextPage(rows.flat())
  markHeads(page, new Map())
  expect(page.letters.some(({ isolated }) => isolated)).toBe(false)
})
