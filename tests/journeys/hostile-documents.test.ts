// Documents that are damaged or made to do harm.
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import type { LibraryFileRecord } from '../../bridge/records'
import { makeZip, serve } from '../../main/library/testing/fixtures'
import { ENDLESS_TABLE_PDF, pagesPdf, repeatedPagesPdf } from '../../main/library/testing/pdf-fixture'
import { shareApp } from '../app'
import { dropFiles } from '../drop-files'
import { docxEntries, styledParagraph } from '../word-files'

const PAGE = '/Type /Page /MediaBox [0 0 300 200]'
/**
 * Each key is both the name of a document in the library and the text by which a test finds its
 * card. In the first entry the list of pages begins with object 9, which is not among the objects
 * given. In the second, object 2 is its own child.
 */
const DAMAGED_PDFS = {
  'first-page-missing': pagesPdf(['/Type /Pages /Count 2 /Kids [9 0 R 3 0 R]', PAGE]),
  'pages-in-a-loop': pagesPdf(['/Type /Pages /Count 1 /Kids [2 0 R]']),
  'a-billion-pages': repeatedPagesPdf(30),
  'endless-table': ENDLESS_TABLE_PDF,
}

/** This PDF can be read, but not written, because its page has no size. */
const UNWRITABLE_PDF = pagesPdf(['/Type /Pages /Count 1 /Kids [3 0 R]', '/Type /Page'])

/**
 * The tests below share this one app, so each test that opens a tab closes it again at its end.
 */
const app = shareApp({
  documents: Object.entries({ ...DAMAGED_PDFS, unwritable: UNWRITABLE_PDF }).map(([name, pdf]) => ({
    name,
    pdf: Buffer.from(pdf),
  })),
})
const sources = mkdtempSync(join(tmpdir(), 'sivu-hostile-'))
const source = (name: string) => join(sources, name)
afterAll(() => rmSync(sources, { recursive: true }))

test.each(Object.keys(DAMAGED_PDFS))('the window says that the PDF %s is damaged', async (name) => {
  const { page } = app()
  await page.getByRole('article').filter({ hasText: name }).click()
  await page.getByRole('alert').getByText('damaged').waitFor()
  await page.getByRole('button', { name: 'Close tab' }).click()
})

test('the window says why a damaged PDF cannot be exported', async () => {
  const { page } = app()
  await page.getByRole('article').filter({ hasText: 'unwritable' }).click()
  // A drawn canvas shows that the PDF can be read, so the message after the export concerns
  // writing alone.
  await page.frameLocator('iframe:visible').locator('.page canvas').first().waitFor()
  await page.getByRole('button', { name: 'Export PDF' }).click()
  await page.getByText('This PDF is damaged, so annotations cannot be written into it.').waitFor()
  await page.getByRole('button', { name: 'Close tab' }).click()
})

test('drawing the covers of hostile documents loads nothing from outside and changes no styles of the window', async () => {
  const { page, userData } = app()
  const requests: unknown[] = []
  const outside = await serve((request, response) => response.end(String(requests.push(request.url))))
  // This text stands where the next document has the colour 000000. It ends the declaration and
  // its rule, adds one rule that would fetch a picture from the server and one that would outline
  // the body, and leaves a last rule open for whatever text follows the colour.
  const css = `000;} * {background: url(${outside}/css)} body {outline: 7px solid} x {a:b`
  await makeZip(source('Styled.docx'), docxEntries(styledParagraph('Styled'), css))
  await makeZip(source('Long.docx'), docxEntries(styledParagraph('Long').repeat(600_000), '000000'))
  writeFileSync(source('Picture.md'), `# Picture\n\n![](${outside}/picture)\n\nText`)
  writeFileSync(source('Damaged.zip'), 'no archive')
  const restyled = await page.evaluateHandle(() => {
    const seen = { count: 0 }
    // A leaked style could be gone again before the end, so the outline is checked whenever the
    // tree of the document changes.
    new MutationObserver(() => {
      if (getComputedStyle(document.body).outlineWidth === '7px') seen.count++
    }).observe(document, { childList: true, subtree: true })
    return seen
  })

  await dropFiles(
    page.getByRole('article').first(),
    ['Styled.docx', 'Long.docx', 'Picture.md', 'Damaged.zip'].map(source),
  )
  const covers = () =>
    (app().readJson('Sivu.library/file.json') as LibraryFileRecord[]).filter(
      ({ classify, coverUrl }) => classify !== 'pdf' && coverUrl,
    )
  // Styled, Long and Picture get covers, the damaged archive gets none. An empty list of requests
  // would prove nothing before these are drawn.
  await expect.poll(() => covers().length, { timeout: 120_000 }).toBe(3)
  await page.getByText('The archive is damaged or protected by a password.').waitFor()
  expect(requests).toEqual([])
  expect(await restyled.jsonValue()).toEqual({ count: 0 })
  for (const { coverUrl = '' } of covers()) {
    const png = readFileSync(join(userData, 'Sivu.library', coverUrl))
    // A PNG holds its width at byte 16 and its height at byte 20, both big-endian. A4 has about
    // 794 by 1123 pixels at 96 per inch, so twice that is 1588 by 2246, or 16 and 22 hundreds.
    expect([png.readUInt32BE(16), png.readUInt32BE(20)].map((pixels) => Math.round(pixels / 100))).toEqual([
      16, 22,
    ]) // A4, at twice its size.
  }
})
