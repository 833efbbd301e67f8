/*
 * Checks which lines become headings, and at which level. The first two tests make a small PDF,
 * run the whole conversion on it and compare the heading lines of the resulting Markdown. The last
 * one skips the PDF and gives made-up looks straight to `headingLevels`, which allows combinations
 * that would be laborious to typeset.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { range } from 'es-toolkit'
import { afterAll, expect, test } from 'vitest'
import { LINE_PITCH_PT, makePdf, type OutlineEntry, textAt } from '../common/pages/testing/make-pdf'
import { convertPdf } from './convert'
import { type HeadingLook, headingLevels } from './heading-levels'

const scratch = mkdtempSync(join(tmpdir(), 'sivu-headings-'))
afterAll(() => rmSync(scratch, { recursive: true }))

const pdfjsFolder = join(import.meta.dirname, '../../node_modules/pdfjs-host')

/**
 * Each call gets a folder of its own, since convertPdf creates its images folder there and would
 * fail on a second run. The recognition callback finds no lines, so the texts must come from the
 * PDF itself.
 */
async function headingsOf(pages: string[], outline: OutlineEntry[]): Promise<string[]> {
  const folder = mkdtempSync(join(scratch, 'converted-'))
  const path = await makePdf(join(folder, 'made.pdf'), pages, outline)
  await convertPdf(
    { source: { path, pdfjsFolder }, folder },
    async () => [],
    () => {},
  )
  return readFileSync(join(folder, 'full.md'), 'utf8').match(/^#+ .*/gm) ?? []
}

const prose = (y: number) =>
  textAt(
    72,
    y,
    range(3).map(() => 'The whales of the northern sea sing their songs through the winter of the year'),
  )

test('headings and their levels are those of the outline', async () => {
  const first = [
    textAt(200, 100, 'Songs of the Sea', 'Bold', 18),
    textAt(72, 150, 'Whales', 'Bold', 12),
    prose(170),
    textAt(72, 220, 'in winter'), // Set like the text.
    prose(220 + 2 * LINE_PITCH_PT),
  ]
  const second = [
    textAt(72, 100, 'Sailors', 'Bold', 12),
    prose(120),
    textAt(72, 180, 'in winter'),
    prose(204),
  ]
  // Titles match although their numbers and capitals differ from the page. "Ships" and "No such
  // words" have no heading, so they add none to the result. "in winter" is listed for the first
  // page only, so the same words on the second page stay ordinary text.
  const outline = [
    { depth: 1, title: '1 Whales', page: 0 },
    { depth: 2, title: '1.1 In Winter', page: 0 },
    { depth: 1, title: 'Ships' },
    { depth: 2, title: 'Sailors', page: 0 }, // Some entries lead to the page before their heading.
    { depth: 3, title: 'No such words', page: 1 },
  ]
  expect(await headingsOf([first.join(''), second.join('')], outline)).toEqual([
    '# Songs of the Sea',
    '## Whales',
    '### in winter',
    '### Sailors',
  ])
})

test('an entry of a table of contents is no heading', async () => {
  // Titles are compared from the end of the document backwards. "Songs 2" on the first page is
  // turned into a list entry because a later heading reads "Songs". On the second page it comes
  // after "Songs", so it remains a heading.
  const contents = textAt(72, 160, 'Songs 2', 'Bold', 12) + prose(180)
  const song = textAt(72, 100, 'Songs', 'Bold', 12) + prose(120)
  const second = textAt(72, 200, 'Songs 2', 'Bold', 12) + prose(220)
  expect(await headingsOf([contents, song + second], [])).toEqual(['# Songs', '# Songs 2'])
})

const look = (prominence: number, others: Partial<HeadingLook> = {}): HeadingLook => ({
  isTitle: false,
  hasRomanNumber: false,
  prominence,
  ...others,
})
/**
 * The prominence has no effect here: titles are left out of the ranking and take depth 0.
 */
const title = look(90, { isTitle: true })

// In the first case, prominence 30 has depth 1 and 20 has depth 2 by their numbers, and 10 follows
// with 3. The depths 0, 3, 1, 2, 3, 1, 3 then nest to the expected levels: the first 3 stands
// directly below the title and so gets level 2. In the third case, chapters have outline depth 2,
// so a number like "2.1" gets 2 + 2 - 1 = 3.
test.each<[string, HeadingLook[], number[]]>([
  [
    'no level is skipped',
    [
      title,
      look(10),
      look(30, { numberDepth: 1 }),
      look(20, { numberDepth: 2 }),
      look(10),
      look(30, { numberDepth: 1 }),
      look(10),
    ],
    [1, 2, 2, 3, 4, 2, 3],
  ],
  [
    'a flat outline does not flatten numbers',
    [look(30, { numberDepth: 1, outlineDepth: 1 }), look(20, { numberDepth: 2, outlineDepth: 1 })],
    [1, 2],
  ],
  [
    'an outline that begins with the title fits headings that it lacks',
    [
      title,
      look(30, { numberDepth: 1, outlineDepth: 2 }),
      look(20, { numberDepth: 2 }),
      look(30, { outlineDepth: 2 }),
    ],
    [1, 2, 3, 2],
  ],
  ['a name above the title is no title', [look(40), title, look(30)], [2, 1, 2]],
])('%s', (_, looks, levels) => {
  expect(headingLevels(looks)).toEqual(levels)
})
