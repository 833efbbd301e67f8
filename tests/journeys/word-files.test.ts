// Reading, translating and exporting Word files, also those that are damaged or made to do harm.
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createCanvas } from '@napi-rs/canvas'
import { range } from 'es-toolkit'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { LibraryFileRecord } from '../../bridge/records'
import { makeZip, serve } from '../../main/library/testing/fixtures'
import { shareApp } from '../app'
import { dropFiles } from '../drop-files'
import { fixturePdf } from '../pdf-library'
import { startChatService } from '../stand-ins/start-chat-service'
import {
  chooseTranslationService,
  hostileDocx,
  pandoc,
  rewriteWithLibreOffice,
  startTranslation,
} from '../word-files'

const folder = mkdtempSync(join(tmpdir(), 'sivu-word-'))
const path = (name: string) => join(folder, name)
const LONG_WAIT = { timeout: 180_000 }

const REPORT = `
# Whales

They are *very* **large** & calm, see [the list](https://example.org/?a=1&b=2) or [the end](#tables).

- Krill
    1. Small
    2. Red
- Fish

A picture ![](${path('picture.png')}) in a sentence.

${range(40)
  .map((index) => `Sighting ${index}.`)
  .join('\n\n')}

## Tables

| Kind | Seen |
|------|------|
| Blue | yes  |
| Fin  | yes  |
`
/**
 * Seven paragraphs stand before the sightings, then come 40 sightings, the heading Tables and five
 * different cell texts: 7 + 40 + 1 + 5 = 53. The cell "yes" occurs twice but counts once.
 */
const DISTINCT_PARAGRAPHS = 53

/**
 * The save dialogs answer in this order, one for each export, and null stands for a cancelled
 * dialog. An export added or moved in the tests needs the same change here.
 */
const app = shareApp({
  documents: [fixturePdf('geometry')],
  dialogs: [null, path('bilingual.docx'), path('translated.docx'), path('harmless.docx')],
})
let service: Awaited<ReturnType<typeof startChatService>>

beforeAll(async () => {
  service = await startChatService()
  await chooseTranslationService(app().page, service.url, 'stall-at-3')
})
afterAll(() => {
  service.stop()
  rmSync(folder, { recursive: true })
})

/**
 * The title needs only to begin with the name. The locator is looked up anew at each use, so it
 * can be kept while the view changes.
 */
const pages = (name: string) => app().page.frameLocator(`iframe[title^="${name}"]`)
const button = (name: string) => app().page.getByRole('button', { name, exact: true })

async function importAndOpen(name: string) {
  const { page } = app()
  await page.evaluate(() => location.assign('#/sivu/home'))
  await dropFiles(page.getByRole('article').first(), [path(name)])
}

/**
 * Counts the stored translations in the file beside the record's own file: the ".." in the path
 * removes the file name. Returns 0 if nothing has been stored or the file has been deleted.
 */
function storedCount(name: string): number {
  const records = app().readJson('Sivu.library/file.json') as LibraryFileRecord[]
  const record = records.find((record) => record.name.startsWith(name))
  const part = join('Sivu.library', record?.path ?? '', '../translates.json')
  return existsSync(join(app().userData, part)) ? (app().readJson(part) as unknown[]).length : 0
}

/**
 * Waits for the file to appear, so the name must be new in the folder, or an older export would be
 * read at once. Without wrapping, each paragraph stays on one line, which the expressions in the
 * tests rely on.
 */
async function exportAs(name: string): Promise<string> {
  await button('Export').click()
  await expect.poll(() => existsSync(path(name)), LONG_WAIT).toBe(true)
  return pandoc(path(name), '-t', 'gfm', '--wrap=none')
}

async function switchView(mode: string) {
  await button('Translate').click()
  await app().page.getByRole('dialog').getByRole('button', { name: mode, exact: true }).click()
}

test('a repeated translation requests only what is missing, and the line being read keeps its place', async () => {
  // The picture must exist before pandoc runs, because pandoc puts it into the Word file.
  writeFileSync(path('picture.png'), createCanvas(120, 60).toBuffer('image/png'))
  writeFileSync(path('report.md'), REPORT)
  await pandoc(path('report.md'), '-o', path('Report.docx'))
  await importAndOpen('Report.docx')
  const report = pages('Report')
  await report.getByText('1/1').waitFor()

  await startTranslation(app().page)
  await report.getByText('译：Whales').waitFor()
  await expect.poll(() => storedCount('Report')).toBe(2)
  // Two of 53 paragraphs are 3.77 percent, which fits the label when rounded down.
  await button('Cancel (3%)').click()
  // The cancel must also end the request that was stalling, not just the display.
  await expect.poll(async () => (await service.log()).at(-1)?.end).toBe('closed by client or cut')

  // The line is so far from the end that it can be scrolled to the top even before the translation adds text.
  const line = report.getByText('Sighting 10.', { exact: true })
  const topOfLine = () => line.evaluate((element) => Math.round(element.getBoundingClientRect().top))
  // Puts the line at the top of the view, so its distance from the top is about 0. Translations
  // are then added above it, and the distance must still be at most 1 pixel.
  await line.evaluate((element) => element.scrollIntoView())
  await startTranslation(app().page)
  await expect.poll(() => storedCount('Report'), LONG_WAIT).toBe(DISTINCT_PARAGRAPHS)
  // Both cells show the translation, although their text was requested once.
  await expect.poll(() => report.getByText('译：yes').count()).toBe(2)
  await expect.poll(async () => Math.abs(await topOfLine())).toBeLessThanOrEqual(1)
  // Whales was stored before the cancel and must not be requested again by the second run.
  expect(await service.translated()).toMatchObject({ Whales: 1, yes: 1 })
})

test('the bilingual export keeps headings, lists, the table and the picture', async () => {
  await button('Export').click() // The dialog is cancelled.
  const [markdown] = await Promise.all([
    exportAs('bilingual.docx'),
    app().page.getByText('Exported').waitFor(LONG_WAIT), // The notice goes while the file is being read.
  ])
  expect(await app().page.getByText('Export failed').count()).toBe(0)
  expect(markdown).toMatch(/^# \**Whales\**\n\n\**译：Whales/)
  expect(markdown).toContain('*very* **large** & calm, see [the list](https://example.org/?a=1&b=2)')
  // Each translation must stay inside its list item, and the inner numbering must go on to 2 after
  // it instead of starting again.
  expect(markdown).toMatch(/^- +Krill\s[\s>]*译：Krill\s+1\. +Small\s[\s>]*译：Small\s+2\. +Red/m)
  expect(markdown).toMatch(/A picture <img src="media\/[^>]+> in a sentence/)
  expect(markdown).toMatch(/^## \**Tables/m)

  // The file has to survive being opened and saved by another program. In the result, the
  // translation is a second paragraph in the same cell.
  const copy = await rewriteWithLibreOffice(path('bilingual.docx'))
  expect(await pandoc(copy, '-t', 'html')).toMatch(
    /<table[\s\S]*Blue<\/p>\s*<p>译：Blue[\s\S]*<\/table>\s*<p>1\/1/,
  )
})

test('the translation alone keeps the picture, and the original comes back with its inner links', async () => {
  const report = pages('Report')
  await switchView('Translated')
  // Waits until the original text has gone, because the export follows the view that is shown.
  await report.getByText('Krill', { exact: true }).waitFor({ state: 'detached' })
  const markdown = await exportAs('translated.docx')
  expect(markdown).toMatch(/^- +译：Krill$/m)
  expect(markdown).toContain('<img src="media/')

  await switchView('Original')
  await button('Translate').click() // The panel stays open for the original.
  await report.getByRole('link', { name: 'the end' }).click()
  expect(await report.locator('body').textContent()).not.toContain('译：')
  // The link leads to the heading after 40 sightings, so a position beyond 500 pixels shows that
  // its target still exists.
  await expect.poll(() => report.locator('html').evaluate((root) => root.scrollTop)).toBeGreaterThan(500)
})

test('after reopening, the stored translation is shown from the history, and can be deleted', async () => {
  const { page } = app()
  await button('Close tab').click()
  await page.getByRole('article').filter({ hasText: 'Report' }).click()
  const report = pages('Report')
  await report.getByText('1/1').waitFor()
  await button('Translate').click()
  await page.getByRole('button', { name: 'Translation History' }).click()
  await button('Bilingual').click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await report.getByText('译：Whales').waitFor()

  await button('Translate').click()
  await page.getByRole('button', { name: 'Translation History' }).click()
  await button('Delete').click()
  // The panel has a button Delete as well. The text Cancel picks out the dialog that asks for
  // confirmation.
  await page.getByRole('dialog').filter({ hasText: 'Cancel' }).getByRole('button', { name: 'Delete' }).click()
  await report.getByText('译：Whales').waitFor({ state: 'detached' })
  await expect.poll(() => storedCount('Report')).toBe(0)
  await button('Close tab').click()
})

test('a hostile Word file loads nothing and leaves the window as it is', async () => {
  const { page } = app()
  const requests: unknown[] = []
  // Records the address of any request that reaches it. The new length of the list merely serves
  // as the answer.
  const outside = await serve((request, response) => response.end(String(requests.push(request.url))))
  await makeZip(path('Hostile.docx'), hostileDocx(outside))
  await importAndOpen('Hostile.docx')
  const hostile = pages('Hostile')
  await hostile.getByText('Styled').waitFor()
  const address = page.url()
  for (const name of ['script', 'route', 'contents']) await hostile.getByRole('link', { name }).click()
  await startTranslation(page)
  // The markup in the file must appear as readable text, and not as an image element.
  await hostile.getByText('译：<img src=').waitFor()
  expect(await exportAs('harmless.docx')).toContain('译：\\<img src=')

  // Checked after the links, the translation and the export, so that a request caused by any of
  // these steps would be found.
  expect(requests).toEqual([])
  expect(page.url()).toBe(address)
  // Looks for two marks that the file could leave on the window itself: a global variable and an
  // outline of 7 pixels.
  const traces = await page.evaluate(() => ['pwned' in window, getComputedStyle(document.body).outlineWidth])
  expect(traces).toEqual([false, expect.not.stringMatching('7px')])
  await button('Close tab').click()
  await expect.poll(() => page.locator('iframe').count()).toBe(0)
})

// The contents are given as functions because the table is built before the tests run, when
// Report.docx doesn't exist yet. A zip file has its directory at the end, so the first 3000 bytes
// lack it; the other file is a PDF under a Word name.
test.each([
  ['Cut.docx', () => readFileSync(path('Report.docx')).subarray(0, 3000)],
  ['Other.docx', () => fixturePdf('geometry').pdf],
])('the window says that %s cannot be loaded', async (name, bytes) => {
  writeFileSync(path(name), bytes())
  await importAndOpen(name)
  await app().page.getByRole('alert').getByText('Load failed').waitFor()
  await button('Close tab').click()
})
