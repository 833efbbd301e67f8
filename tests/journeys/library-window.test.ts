// The layout of the library at different sizes of the window.
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import toDocx from '@turbodocx/html-to-docx'
import { afterAll, expect, test } from 'vitest'
import type { LibraryFileRecord } from '../../bridge/records'
import { shareApp } from '../app'
import { dropFiles } from '../drop-files'
import { fixturePdf } from '../pdf-library'
import { settledBox } from '../settled-box'

/**
 * The folder is made while the module loads, not in a hook, because the options of shareApp below
 * already need the paths of files inside it.
 */
const sources = mkdtempSync(join(tmpdir(), 'sivu-window-'))
afterAll(() => rmSync(sources, { recursive: true }))
/**
 * Writes the file at once and returns its full path, so a call can stand directly where a dialog
 * answer or a dropped file is expected.
 */
const source = (name: string, content: string) => {
  writeFileSync(join(sources, name), content)
  return join(sources, name)
}

/**
 * Two plain halves of 500x100 are joined side by side into a picture of 1000x100, which goes into
 * the HTML as a data URL and from there into the Word file. The cover test relies on exactly this
 * order of black and grey.
 */
async function wordFileWithPicture() {
  const picture = join(sources, 'wide.png')
  const halves = ['color=black:size=500x100', 'color=gray:size=500x100'].flatMap((color) => [
    '-f',
    'lavfi',
    '-i',
    color,
  ])
  // A colour source has no end, so the limit of one frame is what lets ffmpeg finish.
  execFileSync('ffmpeg', ['-v', 'error', ...halves, '-filter_complex', 'hstack', '-frames:v', '1', picture])
  const html = `<p><img src="data:image/png;base64,${readFileSync(picture, 'base64')}"/></p><p>Text</p>`
  const path = join(sources, 'Wide.docx')
  writeFileSync(path, Buffer.from((await toDocx(html)) as ArrayBuffer))
  return path
}

const LONG_TITLE = 'How lighthouses got their lenses, and why the sea had been dark before'
/**
 * The tests share this one application, so each must leave the window and the tabs in a state from
 * which the next can start. The single dialog entry names two files, and one click on the import
 * button brings in both.
 */
const app = shareApp({
  documents: Array.from({ length: 60 }, (_, index) => ({
    ...fixturePdf('geometry'),
    name: `Book ${index} of a long shelf`,
  })),
  dialogs: [[source('Long.md', `# ${LONG_TITLE}`), await wordFileWithPicture()]],
})

test('a large window is filled with cards, and the selected tab is underlined', async () => {
  const { page } = app()
  await page.setViewportSize({ width: 2560, height: 1440 })
  // Nothing is scrolled before this, so the card exists only if enough cards are made for a window
  // of this size.
  await page.getByRole('article').filter({ hasText: 'Book 33' }).waitFor()

  await page.setViewportSize({ width: 1200, height: 800 })
  const tab = page.getByRole('tab', { name: 'Media' })
  await tab.click()
  // The underline is a pseudo-element of the tab's parent, which no locator can reach, so its
  // width comes from the computed style. parseFloat drops the unit: "96.5px" becomes 96.5.
  const barWidth = () =>
    tab.evaluate((tab) => Number.parseFloat(getComputedStyle(tab.parentElement as Element, '::after').width))
  const { width } = await settledBox(tab)
  // The bar may still be changing when the tab itself has settled, hence the poll.
  await expect.poll(async () => Math.abs((await barWidth()) - width)).toBeLessThan(10)
  // Later tests look for cards of documents, so the shared window goes back to their tab.
  await page.getByRole('tab', { name: 'Documents' }).click()
})

test('the notice of a failed import never covers the question field', async () => {
  const { page } = app()
  await page.getByRole('link', { name: 'Home' }).click()
  await dropFiles(page.getByRole('article').first(), [source('program.exe', '')])
  const panel = page.getByRole('region', { name: 'Import failed' })
  await panel.waitFor()
  await page.getByRole('link', { name: 'Chat' }).click()
  for (const width of [1200, 900, 800]) {
    await page.setViewportSize({ width, height: 600 })
    const field = await settledBox(page.getByRole('textbox', { name: 'Enter your question...' }))
    const { x, y, width: panelWidth, height } = await settledBox(panel)
    // The panel is clear of the field if it ends to the left of it or above it. A panel at x 20
    // with a width of 300 ends at 320, which passes for a field that begins at 400. The message
    // names the window width that failed.
    expect(x + panelWidth <= field.x || y + height <= field.y, `${width} px`).toBe(true)
  }
  await panel.getByRole('button', { name: 'Close' }).click()
  await page.setViewportSize({ width: 1200, height: 800 })
})

/** Returns the cover of the imported file, reduced to one row or column of grey pixels. */
async function coverOf(name: string, scale: string): Promise<Buffer> {
  // The file is read again at each poll, because the record and its cover appear some time after
  // the import. Once the poll has passed, the cover is set, and the empty fallback below only
  // satisfies the type.
  const cover = () => {
    const files = app().readJson('Sivu.library/file.json') as LibraryFileRecord[]
    return files.find((file) => file.name === name)?.coverUrl
  }
  await expect.poll(cover).toBeTruthy()
  const path = join(app().userData, 'Sivu.library', cover() ?? '')
  const filter = `${scale},format=gray`
  // Raw grey video has one byte for each pixel and no header, so an index in the returned buffer
  // is the position of a pixel.
  return execFileSync('ffmpeg', ['-v', 'error', '-i', path, '-vf', filter, '-f', 'rawvideo', '-'])
}

test('covers show a long title on separate lines, and the whole picture of a Word file', async () => {
  const { page } = app()
  await page.getByRole('link', { name: 'Home' }).click()
  await page.getByRole('button', { name: 'Import Document' }).click()

  // Each row of the cover is averaged to one grey value, and rows below 250 count as holding text.
  // Runs of such rows are the lines: "## ##  #" splits into three parts. More than three means
  // that the title took at least four lines.
  const lines = [...(await coverOf('Long', 'scale=1:ih:flags=area'))].map((grey) => (grey < 250 ? '#' : ' '))
  expect(lines.join('').trim().split(/ +/).length).toBeGreaterThan(3)

  // The left half of the picture is black, the right half grey, and it is ten times as wide as high.
  const middle = await coverOf('Wide', 'crop=iw:2:0:ih/2,scale=4:1:flags=area')
  // Two rows from the middle are reduced to four pixels. Black gives 0, and the middle grey of 128
  // gives 128 / 64 = 2. Rounding leaves room for compression: 0 to 31 count as 0, and 96 to 159 as
  // 2.
  expect([...middle].map((grey) => Math.round(grey / 64))).toEqual([0, 0, 2, 2])
})

test('each of many tabs shows at least four letters', async () => {
  const { page } = app()
  await page.setViewportSize({ width: 800, height: 600 })
  for (let index = 0; index < 4; index++) {
    // The previous round ended in the tab of a book, so the first tab is selected again to get
    // back to the cards.
    await page.getByRole('tab').first().click()
    await page
      .getByRole('article')
      .filter({ hasText: `Book ${index}` })
      .first()
      .getByRole('button')
      .first()
      .click()
    await page.getByRole('tab', { name: `Book ${index}` }).waitFor()
  }
  // The waits above ensure that there are tabs to measure; the minimum of an empty list would be
  // Infinity and pass. A tab without a child element counts as 0 and fails.
  const rooms = await page
    .getByRole('tab', { name: 'Book' })
    .evaluateAll((tabs) => tabs.map((tab) => tab.lastElementChild?.clientWidth ?? 0))
  expect(Math.min(...rooms)).toBeGreaterThanOrEqual(4 * 13) // Chinese letters are as wide as high.
})
