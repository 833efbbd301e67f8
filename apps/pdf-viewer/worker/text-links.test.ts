import { expect, test } from 'vitest'
import type { Rect } from '../../../base/pdf/types'
import { DocumentText } from './document-text'
import { createDocument, type Line } from './testing'
import { type OwnLink, TextLinkFinder, type TextLinks } from './text-links'

/** Returns a page with some text, and below it each line as a separate paragraph. Lines with a star are bold. */
const page = (...lines: string[]): Line[] => [
  ...Array.from({ length: 8 }, (_, row) => ({ text: 'of many lines', y: 736 + row * 12 })).reverse(),
  ...lines.map((text, row) => ({
    text: text.replace('*', ''),
    y: 700 - row * 30,
    ...(text.startsWith('*') && { font: 'Bold' }),
  })),
]

/** Returns the texts of these paragraphs. */
const textsOf = (lines: Line[]) => lines.slice(9).map(({ text }) => text)

const find = (pages: Line[][], pageIndex = 0, ownLinks: OwnLink[] = []) =>
  new TextLinkFinder(new DocumentText(createDocument(pages))).find(pageIndex, ownLinks, {
    handler: null,
    task: null,
  })

/** Returns the page and row of each part. */
const partsIn = ({ parts }: TextLinks) =>
  parts.map(({ target }) => `${target.pageIndex}:${(700 - (target.rects[0]?.[1] ?? 0) - 2) / 30}`)

const textsIn = ({ texts, entries }: TextLinks) =>
  texts.map((text) => text.entries.map((entry) => entries[entry]?.text))

test.each([
  ['as shown in Fig. 1 and Table 2', ['1:0', '1:2']],
  ['see Figures 1 and 3', ['1:0', '2:0']],
  ['Section 4.1 and Eq. (5)', ['2:1', '2:2']],
  ['Figure 3b', ['2:0']],
  ['Figure 9, Figure 1 of Smith (2010), Section 4.1 in [3]', []],
  ['prefigure 1, Table 2.5, Chapter 4.1', []],
])('%s', async (text, expected) => {
  const pages = [
    page(text),
    page('Figure 1: A way', 'Table 2 shows that a reader', 'Table 2. Returns'),
    page('Figure 3 | Another way', '*4.1 Method', 'a = b'),
  ]
  pages[2]?.push({ text: '(5)', x: 200, y: 640 })
  expect(partsIn(await find(pages))).toEqual(expected)
})

const numbered = page(
  '*References',
  '[1] A. Miller. Turning back.',
  '[2] C. Rivers. Memory.',
  '[3] D. Brook.',
)
const [miller, rivers, brook] = textsOf(numbered)

test.each([
  ['confirmed [2] by', [[rivers]]],
  ['confirmed [1–3]', [[miller, rivers, brook]]],
  ['confirmed [1, 3]', [[miller], [brook]]],
  ['see [2, Theorem 4]', [[rivers]]],
  ['an interval [0, 1], x[2], and [4]', []],
])('%s', async (text, expected) => {
  expect(textsIn(await find([page(text), numbered]))).toEqual(expected)
})

const works = page(
  '*References',
  'Miller A, Stone B (2011a). Turning back.',
  'Miller A (2011b). Going on.',
  'Müller C (1998). Memory.',
  'Hill F, Lake G, Shore H (2003). Links.',
  'Hill F, Brook D (2003). Costs.',
)
const [turning, going, memory, , costs] = textsOf(works)

test.each([
  ['(Miller and Stone, 2011a; Müller 1998)', [[turning], [memory]]],
  ['Miller (2011a, b)', [[turning, going]]],
  ["Muller's (1998) view", [[memory]]],
  ['Hill and Brook (2003)', [[costs]]],
  ['Hill et al. (2003)', []], // Two works match.
  ['Stone (2011a), May 2011, Rivers 1998', []],
])('%s', async (text, expected) => {
  expect(textsIn(await find([page(text), works]))).toEqual(expected)
})

test('the bibliography itself refers to nothing', async () => {
  expect(textsIn(await find([page('text'), works], 1))).toEqual([])
})

test.each([
  ['to the same work gives way to its text', 662, [[rivers]], [0]],
  ['elsewhere stays', 400, [], []],
])('a link of the document %s', async (_, top, texts, replaced) => {
  const target = { pageIndex: 1, rects: [[0, top, 0, top]] as Rect[] }
  const links = await find([page('confirmed [2]'), numbered], 0, [{ rects: [[50, 698, 60, 710]], target }])
  expect([textsIn(links), links.replaced]).toEqual([texts, replaced])
})

const raised = (text: string, x: number) => ({ text, x, y: 704, size: 6 })

test.each([
  ['works', '1,3', [[miller, brook]]],
  ['nothing that is known', '7', []],
])('a raised number without a footnote names %s', async (_, sign, expected) => {
  const text = [...page('as known'), raised(sign, 40)]
  expect(textsIn(await find([text, numbered]))).toEqual(expected)
})

test('a sign leads to its footnote, an exponent does not', async () => {
  const text = [...page('a note'), raised('1', 30), { text: 'and x', x: 40, y: 700 }, raised('2', 65)]
  const notes = ['1 Only once.', '2 Nowhere.'].map((note, row) => ({ text: note, y: 90 - row * 10, size: 8 }))
  const { texts, entries } = await find([[...text, ...notes]])
  expect(texts).toEqual([{ type: 'reference', rects: [[28, 698, 35, 708]], entries: [0] }])
  expect(entries[0]?.text).toBe('1 Only once.')
})
