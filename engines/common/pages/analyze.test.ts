/*
 * Draws small PDF pages with exact positions, runs them through the page analysis and compares the
 * blocks it finds, often as "kind: text". `blocksOf` builds on `analyze`, which passes its pages
 * to `analyzePage`; the earlier pages are neighbours that may repeat a head, a title or a bar.
 * `analyzePage` writes to one path in a shared temporary folder, so one call must be awaited
 * before the next. Heights given to `textAt` grow downwards, while raw drawing operators count
 * upwards from the lower edge of a page 792 points high.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { range } from 'es-toolkit'
import { afterAll, expect, test, vi } from 'vitest'
import { analyzePages } from './analyze'
import { inkOf, isSignFont } from './content/signs'
import type { TextBlock } from './model'
import { openPdf } from './pdf-file'
import { LINE_PITCH_PT, makePdf, ruleAt, type TestPage, textAt } from './testing/make-pdf'

const folder = mkdtempSync(join(tmpdir(), 'sivu-pages-'))
// The folder still holds the PDFs at the end, and `rmSync` removes a folder only with `recursive`.
afterAll(() => rmSync(folder, { recursive: true }))

/** Returns the blocks of the last page. */
const analyze = (...pages: (TestPage | string)[]) => analyzePage(pages.length - 1, pages)

/**
 * `index` counts from zero and picks the page to analyse. All pages go into the file nevertheless,
 * since what counts as a running head or a repeated title depends on the other pages.
 */
async function analyzePage(index: number, pages: (TestPage | string)[]): Promise<TextBlock[]> {
  const path = await makePdf(join(folder, 'made.pdf'), pages)
  // The path of `package.json` leads to the root folder of the package, wherever the package
  // manager has put it.
  const document = await openPdf({ path, pdfjsFolder: dirname(require.resolve('pdfjs-host/package.json')) })
  const blocks: TextBlock[] = []
  for await (const page of analyzePages(document, [index])) blocks.push(...page.blocks)
  // Ends the work of pdf.js on this document before the next call overwrites the file.
  await document.loadingTask.destroy()
  return blocks
}

/** Returns the kind and the text of each block. */
const blocksOf = async (...pages: (TestPage | string)[]) =>
  (await analyze(...pages)).map(({ kind, lines }) => `${kind}: ${lines.map(({ text }) => text).join(' ')}`)

/**
 * Each line ends with its own number, so that a lost, doubled or swapped line shows in the joined
 * text. A line has 71 characters while the number has one digit. It ends without a full stop, so a
 * following line can continue its sentence.
 */
const prose = (count: number) =>
  range(count).map((at) => `the whales of the northern sea sing their songs through all of winter ${at}`)

// The two rules and the two columns resemble a table. But the left column has three lines beside
// the six of the abstract, so the lines don't pair up as rows.
test('an abstract beside a narrow column between rules is a paragraph', async () => {
  const info = textAt(72, 212, ['Received in May', 'Accepted in June', 'whales, songs'])
  const content = [ruleAt(72, 500, 200), info, textAt(200, 212, prose(6)), ruleAt(72, 500, 290)].join('')
  expect(await blocksOf(content)).toContain(`paragraph: ${prose(6).join(' ')}`)
})

test('a table with a rule under each row is whole, also where a cell holds a paragraph', async () => {
  let top = 200
  const rows = [
    ['Song', ['Meaning']],
    ['short', ['hello']],
    ['long', prose(6)],
    ['none', ['goodbye']],
  ] as const
  // `top` is the rule above the row and moves down with each one, so the rows must be built in
  // order. The text is placed before `top` changes, and the rule after it. The row with six lines
  // thus becomes six line pitches and 4 points high.
  const content = rows.map(([name, text]) => {
    const row = textAt(76, top + 11, name) + textAt(190, top + 11, [...text])
    top += text.length * LINE_PITCH_PT + 4
    return row + ruleAt(72, 530, top)
  })
  // A single block from the first cell to the last shows that the six lines in one cell neither
  // end the table nor become a paragraph.
  expect(await blocksOf(ruleAt(72, 530, 200) + content.join(''))).toEqual([
    expect.stringMatching(/^table: Song.*goodbye$/),
  ])
})

// The first three numbers are separate texts at 400, far from their titles, while the last two
// stand in one text with their dots. Both forms must give one item for each line.
test('entries of a table of contents stay apart, with dots and without', async () => {
  const entries = ['1 The whales of the north', '2 Their songs', '3 What sailors heard']
  const numbers = entries.map((_, at) => textAt(400, 200 + at * LINE_PITCH_PT, `${at + 5}`))
  const dotted = textAt(72, 300, ['4 Ships . . . . . . . . 12', '5 Harbours . . . . . . 14'])
  const blocks = await blocksOf(textAt(72, 200, entries) + numbers.join('') + dotted)
  // Removes all from the first blank before a dot to the last dot, so "4 Ships . . . 12" becomes
  // "4 Ships 12". The test thus doesn't depend on how the dots are spaced.
  expect(blocks.map((block) => block.replace(/ \..*\./, ''))).toEqual([
    ...entries.map((entry, at) => `listItem: ${entry} ${at + 5}`),
    ...['listItem: 4 Ships 12', 'listItem: 5 Harbours 14'],
  ])
})

// "Part II" has no number and stays a paragraph between the entries. The sixth title has none
// either, but it runs on in the next row, so both rows form the one entry that ends with 57.
test('chapters without dots are entries between sections with dots and long titles', async () => {
  const rows = [
    ['The growth of the marsh', '35'],
    ['How it was measured . . . . . . . . . . . . . . . . .', '36'],
    ['Part II', ''],
    ['Old charts and new photographs', '42'],
    ['What the sailors of the north have drawn into their maps of the marsh', '51'],
    ['What the sailors of the south have told their children', ''],
    ['of the marsh and its many birds', '57'],
  ] as const
  const content = rows.map(([title, number], at) => {
    const y = 200 + at * LINE_PITCH_PT
    return textAt(72, y, title) + textAt(362, y, number)
  })
  expect(await blocksOf(content.join(''))).toEqual([
    'listItem: The growth of the marsh 35',
    expect.stringMatching(/^listItem: How it was measured [. ]+ 36$/),
    'paragraph: Part II',
    'listItem: Old charts and new photographs 42',
    'listItem: What the sailors of the north have drawn into their maps of the marsh 51',
    'listItem: What the sailors of the south have told their children of the marsh and its many birds 57',
  ])
})

// Here the numbers begin at 185, 216 and 108, right behind their titles. They share no column, so
// only the order of title and number in each line marks an entry.
test('numbers that follow their titles end contents entries too', async () => {
  const entries = [
    [185, 'The growth of the marsh', '35'],
    [216, 'Old charts and new photographs', '42'],
    [108, 'Birds', '57'],
  ] as const
  const content = entries.map(([x, title, number], at) => {
    const y = 200 + at * LINE_PITCH_PT
    return textAt(72, y, title) + textAt(x, y, number)
  })
  expect(await blocksOf(content.join(''))).toEqual(
    entries.map(([, title, number]) => `listItem: ${title} ${number}`),
  )
})

// "(2)" at the left edge looks like the marker of a list item. The Symbol font shows the letters
// a, b and g as α, β and γ, hence the Greek text in the result.
test('a formula with its number on the left is no list item', async () => {
  const formula = textAt(72, 250, '(2)') + textAt(250, 250, 'a + b = g', 'Symbol')
  expect(await blocksOf(textAt(72, 200, prose(3)) + formula + textAt(72, 300, prose(3)))).toContain(
    'formula: (2) α + β = γ',
  )
})

// The formula has rows at 240 and 258, and its number stands at 249, halfway between them. The
// result therefore has the number and the small index between the two rows.
test('the number of a formula belongs to it, also with an index beside it', async () => {
  const rows = textAt(200, 240, 'a + b =', 'Symbol') + textAt(260, 258, 'a + b + g', 'Symbol')
  const number = textAt(72, 249, '(2)') + textAt(250, 249, 'G', 'Roman', 7)
  expect(await blocksOf(textAt(72, 200, prose(3)) + rows + number + textAt(72, 300, prose(3)))).toContain(
    'formula: α + β = (2) G α + β + γ',
  )
})

// The cases stand at 240 and 252, around the brace at 246. The text below begins at the same left
// edge of 214.8, so the edge can't tell it from a case, but it follows after 16 points instead of
// 12.
test('the cases behind a brace belong to the formula, the text below does not', async () => {
  const cases = [textAt(214.8, 240, 'b, if g < d', 'Symbol'), textAt(214.8, 252, '0, otherwise.')]
  const formula = textAt(180, 246, 'a =', 'Symbol') + textAt(210, 246, '{', 'Symbol') + cases.join('')
  const below = textAt(214.8, 268, 'Songs of whales that sing in the north')
  const blocks = await blocksOf(textAt(72, 200, prose(3)) + formula + below)
  // The first block is the paragraph above the formula, which doesn't matter here.
  expect(blocks.slice(1)).toEqual([
    expect.stringMatching(/^formula.*otherwise\.$/),
    'paragraph: Songs of whales that sing in the north',
  ])
})

// The counterpart of the abstract between rules: again there is a narrow column beside a wide one,
// but now each of the six letters has an entry of its own, so the lines are rows.
test('a table whose wide column has an entry in each row is no text', async () => {
  const entries = ['Song', 'Sailor', 'Ship', 'Winter', 'Harbour', 'Whale'].map(
    (word) => `${word} of which the sailors of the northern sea speak`,
  )
  // Spreading the text gives six lines of one letter each.
  const rows = textAt(76, 213, [...'abcdef']) + textAt(110, 213, entries)
  const rules = [200, 280].map((y) => ruleAt(72, 330, y)).join('')
  expect(await blocksOf(rules + rows)).toEqual([expect.stringMatching(/^table: a Song.*f Whale/)])
})

// The words "GeV 155" are plain text in size 8, only 8 points below the baseline of the large
// formula. The line that leads to it also contains "a = b", but stands 22 points above and must
// remain a paragraph.
test('the words in a denominator belong to the formula, those that lead to it do not', async () => {
  const formula = textAt(200, 250, 'a + b = g + d', 'Symbol', 20) + textAt(205, 258, 'GeV 155', 'Roman', 8)
  const lead = textAt(112, 228, 'Theorem 2. Write a = b. Then')
  expect(await blocksOf(textAt(72, 200, prose(2)) + lead + formula)).toEqual([
    `paragraph: ${prose(2).join(' ')}`,
    'paragraph: Theorem 2. Write a = b. Then',
    'formula: α + β = γ + δ GeV 155',
  ])
})

// The first line is full and so doesn't show by its length that a paragraph ends. Only the indent
// of 12 points in the second line does. Dropping "the " from that line keeps it from reaching much
// farther right than the others.
test('after a paragraph of one full line an indented one begins', async () => {
  const [single = '', first = '', ...others] = prose(4).map((line) => `${line}.`)
  const content = textAt(72, 200, single) + textAt(84, 212, first.slice(4)) + textAt(72, 224, others)
  expect((await blocksOf(content))[0]).toBe(`paragraph: ${single}`)
})

// The third of the four lines is wholly Latin, so its size differs from that of the other lines. A
// change of size would usually divide a paragraph.
test('Latin words that are larger than the Japanese around them divide no paragraph', async () => {
  const kana = (x: number, y: number, count: number) => textAt(x, y, 'm'.repeat(count), 'Kana', 9.2)
  const words = 'the songs of whales in the northern sea'
  const content = [
    ...[kana(81, 200, 47), kana(72, 216, 26), textAt(262, 216, words)],
    ...[textAt(72, 232, `${words} and those of the birds in the marsh and islands`), kana(72, 248, 12)],
  ]
  const blocks = await analyze(content.join(''))
  // One block with four lines is expected, and its size is that of the Japanese signs, 9.2, not
  // that of the larger Latin words.
  expect(blocks.map(({ lines, size }) => [lines.length, size])).toEqual([[4, 9.2]])
})

// The name in size 11 begins the second line, and the rest of the line follows at 125 in the usual
// size. Neither the line nor the paragraph may break there.
test('words that are slightly larger than those around them divide no paragraph', async () => {
  const [first = '', second = '', third = ''] = prose(3)
  const name = 'sing_whale'
  const line = textAt(72, 212, name, 'Roman', 11) + textAt(125, 212, second)
  const content = textAt(72, 200, first) + line + textAt(72, 224, third)
  expect(await blocksOf(content)).toEqual([`paragraph: ${first} ${name} ${second} ${third}`])
})

// The name of the journal is 34 points large, so the date, whose baseline is only 8 points higher,
// overlaps its letters in height. The date must still be a block of its own. Small type drawn upon
// the letters turns the name from a title into a figure.
test.each([
  ['with small type upon it is a figure', textAt(80, 80, 'Northern', 'Roman', 9), /^figure: /],
  ['of type alone is a text of its own', '', /^title: Songs$/],
])("a journal's logo %s and takes no date into its line", async (_, upon, logo) => {
  const head = textAt(72, 100, 'Songs', 'Roman', 34) + upon + textAt(300, 92, 'January of 2000', 'Roman', 9)
  const found = await blocksOf(head + textAt(72, 200, prose(4)))
  expect(found).toEqual([
    expect.stringContaining('January of 2000'),
    expect.stringMatching(logo),
    `paragraph: ${prose(4).join(' ')}`,
  ])
})

// The pieces of each line are placed separately, as a typesetting program would do, so a formula
// is spread over several texts and may begin or end within one.
test('a list of numbers is one formula, and so is a function with what it is taken of', async () => {
  const content = [
    textAt(72, 200, 'The songs have the numbers'),
    ...[textAt(190, 200, 'a', 'Symbol'), textAt(197, 200, '= 1, . . . ,'), textAt(240, 200, 'b', 'Symbol')],
    ...[textAt(249, 200, 'and the length log'), textAt(325, 200, 'g', 'Symbol')],
    textAt(333, 200, 'in the northern sea.'),
    ...[textAt(72, 212, 'Their sum is'), textAt(125, 212, 'a =', 'Symbol'), textAt(142, 212, 'tr(')],
    ...[textAt(152, 212, 'b', 'Symbol'), textAt(158, 212, ').')],
  ]
  const [block] = await analyze(content.join(''))
  // Takes only the formula spans. "log" is the end of a longer plain text and must be cut from it,
  // and the bracket after β belongs to the formula, but the full stop behind it doesn't.
  const formulas = block?.spans.filter(({ style }) => style === 'formula').map(({ text }) => text)
  expect(formulas).toEqual(['α= 1, . . . , β', 'log γ', 'α = tr(β)'])
})

// The text above the code ends without a full stop and the text below begins with a small letter,
// so the sentence could go on in both cases. Only the caption decides.
test.each([
  ['a listing with a caption may stand in the middle of a sentence', 'Listing 1: What whales do', 'blank'],
  ['other code ends the paragraph above it', '', undefined],
])('%s', async (_, caption, continues) => {
  const code = textAt(72, 250, ['sing(whale)', 'dive(whale)'], 'Mono') + textAt(72, 286, caption)
  const blocks = await analyze(textAt(72, 200, prose(3)) + code + textAt(72, 320, prose(3)))
  // The last block is the paragraph below the code, which says whether it continues an earlier
  // one.
  expect(blocks.at(-1)?.continues).toBe(continues)
})

// The remark begins 4 points above the first line of the text, so the baselines differ only
// slightly and the lines could be taken for one. The gap between the columns has to keep them
// apart.
test('a remark in the margin shares no line with the text, and stands beside its paragraph', async () => {
  const remark = textAt(20, 196, ['Do', 'they', 'sing?'])
  const content = textAt(112, 200, prose(3)) + remark + textAt(112, 300, prose(3))
  const paragraph = `paragraph: ${prose(3).join(' ')}`
  // The note comes first, then its paragraph. The two paragraphs have the same text, so the list
  // also shows that neither is lost.
  expect(await blocksOf(content)).toEqual(['marginNote: Do they sing?', paragraph, paragraph])
})

// Nine lines are cut to 59 characters and end with "all", while the tenth keeps all 71. It reaches
// farther right, towards the column of the notes, and mustn't hide the gap between the columns.
test('a wide column of notes in small type stands beside the text, also where a line sticks out', async () => {
  const lines = prose(9).map((line) => line.slice(0, 59))
  const note = ['Sailors of the sea have heard them', 'sing in winter, in 1998, 1999 and', '2001']
  const [sticksOut = ''] = prose(1)
  const text = textAt(72, 200, [...lines, sticksOut])
  expect(await blocksOf(text + textAt(340, 224, note, 'Roman', 8))).toEqual([
    `paragraph: ${[...lines, sticksOut].join(' ')}`,
    `marginNote: ${note.join(' ')}`,
  ])
})

// The right column at 360 is small type beside the text column, just like a note. But the first
// line of the listing, with 78 characters, runs across both columns and shows that they belong
// together.
test('the last column of a wide listing in small type is no note', async () => {
  const lines = prose(9).map((line) => line.slice(0, 59))
  const table = [72, 360].map((x) => textAt(x, 340, ['whale', 'calf'], 'Mono', 8))
  const listing = textAt(72, 316, `listen(${'whale, '.repeat(10)})`, 'Mono', 8) + table.join('')
  const blocks = await blocksOf(textAt(72, 200, lines) + listing + textAt(72, 380, lines))
  expect(blocks.map((block) => block.split(':')[0])).toEqual(['paragraph', 'code', 'paragraph'])
})

// The text begins at 150 and the listing at 72, so the short words at 72 and 110 lie where remarks
// would stand. The expected text also pairs each type with the name in its row.
test('short lines of a listing that begins left of the text are no notes', async () => {
  const lines = prose(3).map((line) => line.slice(0, 59))
  const declaration = textAt(72, 250, 'void *sing(whale, listener);', 'Mono', 8)
  const types = textAt(72, 274, ['void', 'void'], 'Mono', 8)
  const names = textAt(110, 274, ['*theFirstWhale;', '*theListener;'], 'Mono', 8)
  const listing = declaration + types + names
  expect(await blocksOf(textAt(150, 200, lines) + listing + textAt(150, 310, lines))).toContain(
    'code: void *sing(whale, listener); void *theFirstWhale; void *theListener;',
  )
})

// The three short lines share the left edge of 30, as the lines of a text column would. They begin
// 12 points above the paragraph, yet come out as one note.
test('a dated remark in the margin is no part of the text, although its lines begin at one edge', async () => {
  const remark = textAt(30, 188, ['Heard by', 'Ann Brown', '2004/04/05'])
  expect(await blocksOf(remark + textAt(112, 200, prose(4)))).toEqual([
    'marginNote: Heard by Ann Brown 2004/04/05',
    `paragraph: ${prose(4).join(' ')}`,
  ])
})

// The second name has one letter more. In the first case it begins 6 points farther left, so with
// letters 6 points wide both end at 102. In the second case both begin at 65, as the terms of a
// list of definitions do.
test.each([
  ['names that end at the text are remarks', [72, 66], ['marginNote: whale', 'marginNote: whales']],
  ['terms that begin at one edge belong to their definitions', [65, 65], []],
])('%s', async (_, lefts, remarks) => {
  const terms = ['whale', 'whales'].map((term, at) => textAt(lefts[at] ?? 0, 200 + at * 40, term, 'Mono'))
  const content = textAt(112, 200, prose(2)) + textAt(112, 240, prose(2)) + terms.join('')
  expect((await blocksOf(content)).filter((block) => block.startsWith('marginNote'))).toEqual(remarks)
})

// The first two lines are equal: 67 characters and a full stop, against 71 in a full line. Still
// only the first ends a paragraph, because a command stands beside the second line and none beside
// the third.
test('each command in the margin begins a paragraph, also where the text above it is nearly a full line', async () => {
  const [full = ''] = prose(1)
  const explained = [`${full.slice(0, -4)}.`, `${full.slice(0, -4)}.`, full]
  const commands = textAt(72, 200, 'whale', 'Mono') + textAt(66, 200 + LINE_PITCH_PT, 'whales', 'Mono')
  expect(await blocksOf(commands + textAt(112, 200, explained))).toEqual([
    'marginNote: whale',
    `paragraph: ${explained[0]}`,
    'marginNote: whales',
    `paragraph: ${explained.slice(1).join(' ')}`,
  ])
})

// The signs come as three kinds of codes. The diamond has a readable counterpart and keeps it,
// while the private and the unreadable sign both become "•".
test.each([
  ['diamonds', '\xe0', 'Symbol', '◊'],
  ['private signs', '\xa7', 'Kana', '•'],
  ['unreadable signs', '\x02', 'Kana', '•'],
] as const)('%s lead the items of a list', async (_, code, font, bullet) => {
  // The sign stands 13 points before its text, and both are set in from the paragraph above, which
  // begins at 72.
  const items = ['whales sing', 'sailors listen'].map(
    (text, at) =>
      textAt(82, 240 + at * LINE_PITCH_PT, code, font) + textAt(95, 240 + at * LINE_PITCH_PT, text),
  )
  expect((await blocksOf(textAt(72, 200, prose(2)) + items.join(''))).slice(1)).toEqual([
    `listItem: ${bullet} whales sing`,
    `listItem: ${bullet} sailors listen`,
  ])
})

// The same sign as in the list above, but in places where a bullet can't stand: 8.5 points before
// the text at the edge of the paragraph, or 70 points away from it.
test.each([
  ['within a sentence', 72, 80.5],
  ['far from the text', 20, 90],
])('a private sign %s is no bullet', async (_, signLeft, textLeft) => {
  const sign = textAt(signLeft, 200 + LINE_PITCH_PT, '\xa7', 'Kana')
  // The first line begins at 72 in both cases, as the larger of 72 and the sign's place. The
  // second makes room for the sign and begins at 80.5 or 90.
  const lines = prose(2).map((line, at) =>
    textAt(at ? textLeft : Math.max(signLeft, 72), 200 + at * LINE_PITCH_PT, line),
  )
  expect((await analyze(sign + lines.join(''))).map(({ kind }) => kind)).not.toContain('listItem')
})

// The code has no readable sign. It must neither appear in the text nor join the two words, and
// the result has exactly one blank there.
test('a tab with a code of its own is a blank', async () => {
  const [block] = await blocksOf(
    textAt(72, 200, 'whales') + textAt(100, 200, '\x01', 'Kana') + textAt(105, 200, prose(3)),
  )
  expect(block).toContain('whales the whales')
})

// The second entry is shorter than the first and begins with a small letter, so it looks like the
// last line of a paragraph. The three blocks are the prose and the two entries.
test('the entries of a list of symbols stay apart', async () => {
  const entries = [
    'kr = number of all the whales that live and sing (in the north)',
    'ks = number of their songs',
  ]
  expect(await blocksOf(textAt(72, 200, prose(2)) + textAt(72, 240, entries))).toHaveLength(3)
})

// Both lines stand directly below each other at one edge, so only their beginnings show that each
// is a paragraph of its own.
test('keywords and classification codes are two lines', async () => {
  const entries = ['Keywords: whales, songs', 'JEL: Q22, Z11']
  expect((await blocksOf(textAt(72, 200, prose(3)) + textAt(72, 260, entries))).slice(1)).toEqual(
    entries.map((entry) => `paragraph: ${entry}`),
  )
})

// The small letter stands 4 points above the baseline of the institute, and so closer to the
// names. The three blocks are the names, the institute with its letter, and the prose.
test('a raised letter leads to an institute and does not continue the names above it', async () => {
  const institute =
    textAt(166, 216, 'a', 'Roman', 7) + textAt(170, 220, 'Institute of the Songs of Whales', 'Roman', 12)
  const content = textAt(170, 200, 'Anna Waters and Benjamin Seas', 'Roman', 12) + institute
  expect(await blocksOf(textAt(72, 300, prose(3)) + content)).toHaveLength(3)
})

test('authors who stand closely side by side keep their institutes', async () => {
  // Both lines of an author are equally wide, so that they have one centre.
  const authors = [
    ['Anna Waters', 'Waters Anna'],
    ['Benjamin Seas', 'Seas Benjamin'],
  ]
  // The second author begins only 56 points right of the first. Read line by line, the names of
  // both would mix.
  const content = textAt(172, 200, authors[0] ?? []) + textAt(228, 200, authors[1] ?? [])
  const found = await blocksOf(content + textAt(72, 260, prose(3)))
  expect(found.slice(0, 2)).toEqual(authors.map((lines) => `paragraph: ${lines.join(' ')}`))
})

/** Draws a rectangle with cut corners. `y` is its upper edge, from the top of the page. */
const panelAt = (left: number, y: number, right: number, height: number, color = '.8 .8 1') => {
  // Turns heights from the top into PDF coordinates, which grow upwards. With `y` 238 and `height`
  // 80, the edges lie at 554 and 474.
  const [top, bottom] = [792 - y, 792 - y - height]
  // Goes around the panel from its upper left. Only the two upper corners are cut, by 4 points
  // each. The shape is thus a path of lines and not a plain rectangle.
  const sides = [
    [left + 4, top],
    [right - 4, top],
    [right, top - 4],
    [right, bottom],
    [left, bottom],
    [left, top - 4],
  ].map((point) => point.join(' '))
  // Moves to the first corner, draws lines through the others, closes and fills the path. The
  // colour then returns to black, since text drawn later would otherwise have the colour of the
  // panel.
  return `${color} rg ${sides[0]} m ${sides.slice(1).join(' l ')} l h f 0 g\n`
}

test('the text of a box is text, also with a title bar, bullets and a shadow', async () => {
  // Six narrow strips along the right edge stand for the shadow. So many separate shapes could
  // otherwise be taken for a drawing.
  const shadow = range(6).map((at) => `520 ${500 - at * 10} 1 9 re f\n`)
  // The bullets are drawn squares, not characters. The first is at 537, which is 3 points above
  // the baseline of "Ballads" at 792 - 258 = 534. The expected items therefore have no sign before
  // their text.
  const bullets = range(2).map((at) => `86 ${537 - at * LINE_PITCH_PT} 3 3 re f\n`)
  const box = panelAt(72, 220, 520, 18, '0 0 .5') + panelAt(72, 238, 520, 80) + shadow.join('')
  const text = `1 g ${textAt(80, 232, 'What whales sing', 'Bold')} 0 g ${textAt(96, 258, ['Ballads', 'Arias'])}`
  expect(await blocksOf(textAt(72, 200, prose(3)) + box + text + bullets.join(''))).toEqual([
    `paragraph: ${prose(3).join(' ')}`,
    'heading: What whales sing',
    'listItem: Ballads',
    'listItem: Arias',
  ])
})

// A cross has two separate strokes and a step two joined ones, so neither is a filled shape or a
// long line of a table.
test.each([
  [
    'crosses',
    (x: number, y: number) => `${x} ${y} m ${x + 4} ${y} l ${x + 2} ${y - 2} m ${x + 2} ${y + 2} l S\n`,
  ],
  ['steps', (x: number, y: number) => `${x} ${y} m ${x + 4} ${y} l ${x + 4} ${y + 4} l S\n`],
])('a framed chart of %s is a figure with its numbers', async (_, drawMark) => {
  // The 40 marks rise from the lower left to the upper right and stay within the frame, which
  // reaches from 150 to 410 and from 420 to 560.
  const marks = range(40).map((at) => drawMark(160 + at * 6, 430 + at * 3))
  // The numbers stand left of the frame. "10" is drawn first but lies lower, so the expected "20
  // 10" shows that the order follows the page and not the drawing.
  const numbers = textAt(130, 360, '10') + textAt(130, 260, '20')
  const content = `150 420 260 140 re S\n${marks.join('')}${numbers}`
  expect(await blocksOf(textAt(72, 200, prose(3)) + content)).toEqual([
    `paragraph: ${prose(3).join(' ')}`,
    'figure: 20 10',
  ])
})

test('the key of the colours beside a chart belongs to it, with its labels', async () => {
  // Six columns and six rows of fields fill the area from 150 to 390 and from 300 to 420, for
  // example field 7 at 190 and 320.
  const fields = range(36).map((at) => `${150 + (at % 6) * 40} ${300 + Math.floor(at / 6) * 20} 40 20 re f\n`)
  // The key is as high as the chart but stands 15 points to its right, so it doesn't touch it. Its
  // labels begin another 5 points farther right.
  const key = range(6).map((at) => `405 ${300 + at * 20} 10 20 re f\n`)
  const labels = textAt(420, 385, 'high') + textAt(420, 485, 'low')
  expect(await blocksOf(textAt(72, 200, prose(3)) + [...fields, ...key].join('') + labels)).toEqual([
    `paragraph: ${prose(3).join(' ')}`,
    'figure: high low',
  ])
})

// Here the letters a and b of a font only draw corners. Read as text, they would add letters
// beside the paragraph or blocks of their own.
test('the round corners of a frame are no text', async () => {
  const corners = textAt(60, 190, 'a', 'Corners') + textAt(400, 190, 'b', 'Corners')
  expect(await blocksOf(corners + textAt(72, 200, prose(3)))).toEqual([`paragraph: ${prose(3).join(' ')}`])
})

test('icons in the text are no letters', async () => {
  const [block = ''] = await blocksOf(textAt(62, 200, 'j', 'Icons') + textAt(72, 200, prose(3)))
  // The pattern allows several blanks, because the place of the icon may leave one, but no letter
  // before the first word.
  expect(block).toMatch(/^paragraph: +the /)
})

// A page without readable text would be a case for text recognition, and here nearly everything is
// icons. The title is enough to show that the page has real text.
test('a page of icons with a title needs no text recognition', async () => {
  const content =
    textAt(72, 100, 'Our services') + textAt(72, 200, Array(4).fill('j j j j j j j j j j'), 'Icons')
  const path = await makePdf(join(folder, 'icons.pdf'), [content])
  // The file is opened here and not through `analyzePage`, which offers no way to pass a
  // recogniser.
  const document = await openPdf({ path, pdfjsFolder: dirname(require.resolve('pdfjs-host/package.json')) })
  const recognize = vi.fn(async () => [])
  // The loop has no body, but it must run to the end, since the pages are analysed as they are
  // requested.
  for await (const _ of analyzePages(document, [0], { everyPage: false, recognize }));
  await document.loadingTask.destroy()
  expect(recognize).not.toHaveBeenCalled()
})

// The font is one of icons, yet its codes for "$" and "+" mean just these signs. The "j" has no
// such meaning and leaves nothing behind, so the text ends with the plus.
test('icons with the codes of signs are these signs', async () => {
  const icons = textAt(112, 224, '$+j', 'Icons')
  const [block = ''] = await blocksOf(textAt(72, 200, [...prose(2), 'It costs']) + icons)
  expect(block).toMatch(/It costs \$\+$/)
})

// "Rubicon" ends with "icon", so a decision by the name alone would drop the whole paragraph as
// icons.
test.each(['Rubicon', 'Awesome'] as const)('%s is a font for text, in spite of its name', async (font) => {
  expect(await blocksOf(textAt(72, 200, prose(3), font))).toEqual([`paragraph: ${prose(3).join(' ')}`])
})

test('boxes that arrows join are a figure with their labels', async () => {
  // The boxes are 80 points wide, at 80, 260 and 440, which leaves gaps of 100 points for the
  // arrows.
  const boxes = [80, 260, 440].map(
    (x, at) => panelAt(x, 240, x + 80, 30) + textAt(x + 20, 258, `Whale ${at}`),
  )
  // An arrow begins at the right edge of a box, and its tip ends 100 points farther, at the left
  // edge of the next: 160 leads to 260. Its height of 537 is the middle of the boxes.
  const arrows = [160, 340].map(
    (x) => `${x} 537 m ${x + 94} 537 l S ${x + 92} 533 m ${x + 100} 537 l ${x + 92} 541 l f\n`,
  )
  expect(await blocksOf(textAt(72, 200, prose(3)) + boxes.join('') + arrows.join(''))).toEqual([
    `paragraph: ${prose(3).join(' ')}`,
    'figure: Whale 0 Whale 1 Whale 2',
  ])
})

// Each slide has the same bars, logo and list of sections, and only the title and the text differ.
// The repeated parts give no block at all.
test('title bar, logo and side bar of slides are no figure, and their titles are headings', async () => {
  const slides = ['Ballads', 'Arias', 'Lullabies'].map((title) => {
    // The title bar covers the upper 52 points and the side bar the left 90. The triangle within
    // the title bar is the logo, and the rule runs along the lower edge of the bar.
    const bars = `.8 .8 1 rg 0 740 612 52 re f 0 0 90 740 re f 0 g 20 740 m 50 740 l 35 780 l f\n${ruleAt(0, 612, 52)}`
    const sections = textAt(10, 200, ['Ballads', 'Arias', 'Lullabies'], 'Roman', 6)
    return (
      bars +
      sections +
      textAt(110, 30, title, 'Roman', 18) +
      textAt(110, 212, [`${title} are`, 'sung by whales'])
    )
  })
  expect(await blocksOf(...slides)).toEqual(['heading: Lullabies', 'paragraph: Lullabies are sung by whales'])
})

// The heading is no larger or bolder by its arguments, so its number and the small capitals must
// be what marks it.
test('numbered headings in small capitals are headings', async () => {
  const content = textAt(72, 200, '1 Songs', 'Caps') + textAt(72, 220, prose(3))
  expect(await blocksOf(content)).toEqual(['heading: 1 Songs', `paragraph: ${prose(3).join(' ')}`])
})

// A short bold line between paragraphs would be a heading elsewhere. Bold means nothing here,
// since the text around it is bold too.
test('short paragraphs are no headings where all text is bold', async () => {
  const content = textAt(72, 200, prose(8), 'Bold') + textAt(72, 320, 'They sing', 'Bold')
  expect(await blocksOf(content + textAt(72, 350, prose(3), 'Bold'))).toContain('paragraph: They sing')
})

// The titles differ only in their number and stand at the same place, as running heads with a page
// number do.
test('numbered titles of slides are no running heads', async () => {
  const slides = range(3).map(
    (at) =>
      textAt(20, 30, `Case ${at}`, 'Roman', 12) + textAt(20, 80, [`case ${at} is about whales`, 'and songs']),
  )
  // The crop box keeps the upper 400 of the 792 points, so the page is wider than high, like a
  // slide.
  const pages = slides.map((content) => ({ content, entries: { CropBox: [0, 392, 612, 792] } }))
  expect(await blocksOf(...pages)).toContain('heading: Case 2')
})

// Both "Songs" and the title return on each page at the same height. Only the small line at the
// top is a running head, and the title stays part of the text.
test('a title that slides repeat is read, also where it is no larger than the text', async () => {
  // The empty line leaves a gap between the title and the text, so they are two paragraphs.
  const pages = range(2).map((at) => ({
    content: textAt(20, 20, 'Songs', 'Roman', 6) + textAt(20, 45, ['How whales sing', '', `They sing ${at}`]),
    entries: { CropBox: [0, 392, 612, 792] },
  }))
  expect(await blocksOf(...pages)).toEqual([
    'runningHead: Songs',
    'paragraph: How whales sing',
    'paragraph: They sing 1',
  ])
})

// The pages have the same shape as the slides above and also repeat a line over the text. Here a
// page number stands in that line, 7 and then 8, which shows that it is a head.
test('running heads of a wide book are no titles, although they are as large as the text', async () => {
  const pages = range(2).map((at) => ({
    content: textAt(72, 30, 'How whales sing') + textAt(500, 30, `${at + 7}`) + textAt(72, 60, prose(4)),
    entries: { CropBox: [0, 392, 612, 792] },
  }))
  expect((await blocksOf(...pages)).map((block) => block.split(':')[0])).toEqual([
    'runningHead',
    'pageNumber',
    'paragraph',
  ])
})

// The lower name stands at 31 and the title at 45, so they are only 14 points apart. The size of 6
// against 12 keeps the title out of the heads.
test('names that slides repeat closely above their titles are running heads', async () => {
  const names = textAt(300, 24, 'Ann Brown', 'Roman', 6) + textAt(300, 31, 'Institute of Whales', 'Roman', 6)
  const pages = range(2).map((at) => ({
    content: names + textAt(20, 45, `Case ${at}`, 'Roman', 12) + textAt(20, 80, `case ${at} is about whales`),
    entries: { CropBox: [0, 392, 612, 792] },
  }))
  const kinds = (await analyze(...pages)).map(({ kind }) => kind)
  expect(kinds).toEqual(['runningHead', 'runningHead', 'heading', 'paragraph'])
})

// "3. Whales" occurs on one page only, so its own repetition can't show that it is a head. It
// stands at 45, where the other two pages repeat the title.
test('the name of a section above the text is a running head, beside pages that repeat the title', async () => {
  const pages = ['Songs of the Sea', 'Songs of the Sea', '3. Whales'].map(
    (head) => textAt(72, 45, head) + textAt(72, 80, prose(3)),
  )
  expect(await blocksOf(...pages)).toEqual(['runningHead: 3. Whales', `paragraph: ${prose(3).join(' ')}`])
})

// Without their numbers both headings read "Songs", and both stand at 90. Numbers of sections must
// not be ignored like page numbers, or the headings would be lost as running heads.
test('sections with the same name that begin pages are no running heads', async () => {
  const pages = ['3.2 Songs', '4.1 Songs'].map(
    (heading) => textAt(72, 90, heading, 'Bold', 12) + textAt(72, 120, prose(3)),
  )
  expect(await blocksOf(...pages)).toContain('heading: 4.1 Songs')
})

test('the title in a banner that all pages repeat is read on the first page', async () => {
  const titleLines = [textAt(80, 50, 'What the whales', 'Roman', 18), textAt(80, 70, 'sing', 'Roman', 18)]
  const links = textAt(400, 50, ['Songs', 'Singers'])
  // The squares lie between 42 and 62 points from the top, within the banner, and make it look
  // even more like a picture.
  const squares = range(6).map((at) => `${300 + at * 12} 730 6 20 re f\n`)
  const banner = [panelAt(70, 30, 540, 60), ...squares, ...titleLines, links].join('')
  const page = banner + textAt(72, 200, prose(3))
  const textsOf = (blocks: TextBlock[]) => blocks.map(({ kind, spans }) => [kind, spans[0]?.text])
  const paragraph = ['paragraph', prose(3).join(' ')]
  const title = ['title', 'What the whales sing']
  // The same page is given twice and each copy is analysed in turn. The first keeps the title,
  // joined from its two lines, and the second leaves it out as a repetition. The links appear in
  // neither.
  expect(textsOf(await analyzePage(0, [page, page]))).toEqual([title, paragraph])
  expect(textsOf(await analyzePage(1, [page, page]))).toEqual([paragraph])
})

// Twelve numbers stand beside six lines of text, so some of them have no line next to them. They
// must neither join the text nor bridge the gap between the paragraphs.
test('line numbers are no part of the text', async () => {
  const numbers = range(12).map((at) => textAt(40, 200 + at * LINE_PITCH_PT, `${at + 1}`))
  expect(await blocksOf(textAt(72, 200, prose(4)) + textAt(72, 320, prose(2)) + numbers.join(''))).toEqual([
    `paragraph: ${prose(4).join(' ')}`,
    `paragraph: ${prose(2).join(' ')}`,
  ])
})

// The last line, "at all.", is so short that it lies wholly above the left column. It could be
// taken for the beginning of that column, so the whole paragraph is expected in the first block.
test.each([10, 7.8])(
  'the short last line of a paragraph of size %s across two columns belongs to it',
  async (size) => {
    const across = [...prose(2).map((line) => `${line} and nobody knows why they do`), 'at all.']
    const column = (x: number) =>
      textAt(
        x,
        260,
        prose(8).map((line) => line.slice(0, 46)),
      )
    const [first] = await blocksOf(textAt(72, 200, across, 'Roman', size) + column(72) + column(320))
    expect(first).toBe(`paragraph: ${across.join(' ')}`)
  },
)

// The numbers are the lower and the upper edge of the ink, and its width, which is 0.5 if left
// out. The ring is 0.26 high and 0.28 wide, almost round, while a raised "1" is 0.42 high and only
// 0.2 wide. A "p" or a "3" may reach below the line, but an "m" may not.
test.each<[string, boolean, Record<string, [bottom: number, top: number, width?: number]>]>([
  ['a font whose "m" reaches below the line shows other signs', true, { m: [-0.21, 0.46] }],
  ['so does one whose "1" is a ring that floats', true, { 1: [0.44, 0.7, 0.28] }],
  ['so does one whose characters have no name', true, { '\x03': [0, 0.46] }],
  ['letters are letters', false, { m: [0, 0.46], p: [-0.2, 0.46], 1: [0, 0.68], 3: [-0.2, 0.46] }],
  ['raised digits are digits', false, { 1: [0.27, 0.69, 0.2], 2: [0.27, 0.69, 0.3] }],
])('%s', (_, expected, inks) => {
  // An outline in a Type 1 font begins with a stroke without extent.
  const outlines = Object.entries(inks).map(([text, [bottom, top, width = 0.5]]): [string, Float32Array] => [
    text,
    Float32Array.of(0, 0, 0, 1, 0, 0, 0, 0, bottom, 1, width, bottom, 1, width, top, 4),
  ])
  // The stroke without extent lies at 0, 0 and must not count as ink. Otherwise the ring would
  // reach from 0 to 0.7 instead of from 0.44, and would no longer float.
  expect(isSignFont(new Map(outlines.map(([text, outline]) => [text, inkOf(outline)])))).toBe(expected)
})

test('cells end at the borders of a table, whose first column may count and whose head may stand outside', async () => {
  // Draws a vertical border as a filled rectangle half a point wide. `top` and `bottom` count from
  // the top of the page: 200 and 368 give a lower edge of 424 and a height of 168.
  const upright = (x: number, top: number, bottom: number) =>
    `${x} ${792 - bottom} 0.5 ${bottom - top} re f\n`
  const entries = range(12).map((at) => `whale ${at}`)
  // Twelve rows of 14 points reach from 200 to 368, so there are thirteen rules, with one below
  // the last row.
  const [top, bottom] = [200, 200 + entries.length * 14]
  const rules = [
    ...range(entries.length + 1).map((at) => ruleAt(72, 300, top + at * 14)),
    ...[72, 90, 140, 300].map((x) => upright(x, top, bottom)),
  ]
  const rows = entries.map((entry, at) => {
    const baseline = top + 11 + at * 14
    return textAt(78, baseline, `${at + 1}`) + textAt(93, baseline, entry) + textAt(143, baseline, 'sings')
  })
  // The head stands 4 points above the first rule, outside all borders, and must still become the
  // first row. The first column counts from 1 to 12 like line numbers, but must stay in the table.
  const head = textAt(78, top - 4, 'No') + textAt(93, top - 4, 'Name') + textAt(143, top - 4, 'Habit')
  const [table] = await analyze([...rules, ...rows, head].join(''))
  const texts = table?.cells?.rows.map((row) =>
    row.map(({ spans }) => spans.map(({ text }) => text).join('')),
  )
  expect(table?.cells?.isBordered).toBe(true)
  expect(texts).toEqual([
    ['No', 'Name', 'Habit'],
    ...entries.map((entry, at) => [`${at + 1}`, entry, 'sings']),
  ])
})

// The listing has as many small numbers as lines of code. If they decided the usual size of text,
// the sentence in size 9 would look large enough for a heading.
test('text beside a long listing is no heading, although the numbers of its lines are small', async () => {
  const numbers = textAt(
    72,
    200,
    range(40).map((at) => `${20500 + at}`),
    'Roman',
    5,
  )
  const code = textAt(100, 200, Array(40).fill('sing(whale)'), 'Mono', 9)
  const text = textAt(72, 720, 'Whales sing in winter and the sailors hear them', 'Roman', 9)
  expect(await blocksOf(numbers + code + text)).toContainEqual(expect.stringMatching(/^paragraph: Whales/))
})

test('a table has its cells also where its text lies on a watermark', async () => {
  const watermark = '.9 g 250 560 m 250 590 400 590 400 560 c 400 530 250 530 250 560 c f 0 g\n'
  // The borders reach from 512 to 592, which is 280 to 200 from the top, exactly the outer rules.
  // They form two columns, from 72 to 130 and from 130 to 530.
  const borders = [72, 130, 530].map((x) => `${x} 512 0.5 80 re f\n`).join('')
  const rules = [200, 220, 280].map((y) => ruleAt(72, 530, y)).join('')
  const texts = textAt(76, 214, 'Singer') + textAt(134, 214, 'whale') + textAt(76, 234, 'Song')
  const [table] = await analyze(watermark + rules + borders + texts + textAt(134, 234, prose(3)))
  // The numbers are the lines in each cell. The watermark lies behind the right column, and the
  // three lines there must stay in one cell.
  expect(table?.cells?.rows.map((row) => row.map(({ lines }) => lines.length))).toEqual([
    [1, 1],
    [1, 3],
  ])
})

// The small numbers and the code form two neat columns with four rows, as a table without rules
// would.
test('a listing with numbers in front of its lines is no table', async () => {
  const numbers = textAt(72, 200, ['1', '2', '3', '4'], 'Roman', 6)
  const code = textAt(90, 200, ['if (a) {', '  b()', '  c()', '}'], 'Mono')
  expect(await blocksOf(numbers + code)).toEqual([expect.stringMatching(/^code: /)])
})

// The third line has text only in the last column. It must neither end the table nor begin a row,
// but continue the cell above it, and "Seal" begins the next row.
test('an entry of two lines ends no table without rules', async () => {
  const rows = [
    ...[textAt(80, 200, ['Orca', 'Whale']), textAt(150, 200, ['black', 'blue'])],
    ...[textAt(220, 200, ['sings in winter', 'sings when nobody', 'hears it']), textAt(80, 236, 'Seal')],
    ...[textAt(150, 236, 'grey'), textAt(220, 236, 'barks')],
  ]
  const blocks = await analyze(rows.join('') + textAt(72, 270, prose(3)))
  expect(blocks.map(({ kind }) => kind)).toEqual(['table', 'paragraph'])
  // Counting from zero, this is the second row and the third column. The cell has one span, in
  // which the two lines are joined with a blank.
  expect(blocks[0]?.cells?.rows.at(1)?.at(2)?.spans).toMatchObject([{ text: 'sings when nobody hears it' }])
})

// The caption stands beside the lines of the text at about their height, so it could be read as
// the end of one of them.
test('a caption of one line beside wrapped text is no part of it', async () => {
  const text = prose(5).map((line) => line.slice(0, 59))
  const content = textAt(72, 200, text) + textAt(360, 224, 'Figure 1. The songs of whales')
  expect(await blocksOf(content)).toEqual([
    `paragraph: ${text.join(' ')}`,
    'caption: Figure 1. The songs of whales',
  ])
})

// The form is drawn between `q` and `Q` with a shift of 100 points. If the failure kept `Q` from
// taking effect, the paragraph would begin at 172 instead of 72.
test('a damaged figure does not move the text behind it', async () => {
  const content = `q 1 0 0 1 100 0 cm /Form Do Q ${textAt(72, 200, prose(3))}`
  const [block] = await analyze({ content, form: 'x\x9c\xff\xff', formFilter: 'FlateDecode' })
  expect(block?.left).toBeCloseTo(72)
})

test('text in pure black ink is black', async () => {
  // The operator `k` sets a colour in cyan, magenta, yellow and black, here black alone. Some
  // conversions to RGB make a dark grey of it, so the test demands the exact value.
  const [block] = await analyze(`0 0 0 1 k ${textAt(72, 200, prose(3))}`)
  expect(block?.lines[0]?.glyphs[0]?.color).toBe('#000000')
})

test('the exponent of an exponent stays in its line', async () => {
  // The baselines rise from 212 to 208 and 205. The last is 5 points from the line above, at 200,
  // but 7 from its own, so the nearest baseline would be the wrong choice.
  const power = textAt(72, 212, 'x') + textAt(77, 208, 'y', 'Roman', 7) + textAt(80.5, 205, 'zw', 'Roman', 5)
  const [first = '', second = '', third = ''] = prose(3)
  const lines = textAt(72, 200, first) + power + textAt(91, 212, second) + textAt(72, 224, third)
  expect(await blocksOf(lines)).toEqual([`paragraph: ${first} xyzw ${second} ${third}`])
})
