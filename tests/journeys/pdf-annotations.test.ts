// Marks in a PDF are saved, whatever is closed or killed right after.
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { startApp } from '../app'
import { highlightLine } from '../highlight-line'
import type { DialogAnswer, RunningApp } from '../running-app'

/**
 * The path is resolved against the working directory, so the tests must be run from the root of
 * the project.
 */
const book = resolve('tests/fixtures/geometry.pdf')

/**
 * The first dialog answer is used up by the import. Further answers are meant for dialogs that a
 * test opens afterwards, in that order.
 */
async function openBook(...laterDialogs: DialogAnswer[]) {
  const app = await startApp({ dialogs: [[book], ...laterDialogs] })
  await app.page.getByRole('button', { name: 'Import Document' }).click()
  return app
}

const highlight = (page: Page, line: number) =>
  highlightLine(page.frameLocator('iframe').getByText(`Front matter line ${line}:`).first())

/**
 * The name of the document's folder isn't known beforehand, so it is read from the disk. This
 * needs a library with a single document, and it throws if the folder pdf doesn't exist yet.
 */
function annotationsFile({ userData }: RunningApp): string {
  const documents = join(userData, 'Sivu.library/pdf')
  const [document = ''] = readdirSync(documents)
  return join(documents, document, 'annotations.json')
}

/**
 * Reading throws while the file is missing. Within expect.poll that counts as a failed try and is
 * repeated.
 */
const storedAnnotations = (app: RunningApp): { id: string; text: string }[] =>
  JSON.parse(readFileSync(annotationsFile(app), 'utf8'))

/** Returns the stored marked texts, the newest first. */
const storedTexts = (app: RunningApp) => storedAnnotations(app).map(({ text }) => text)

const lines = (...numbers: number[]) => numbers.map((line) => expect.stringMatching(`line ${line}:`))

test('marks made just before the tab closes are there when it opens again, and when the window has closed', async () => {
  const app = await openBook()
  const { page } = app
  await highlight(page, 1)
  await highlight(page, 2) // This mark comes between two saves.
  await page.getByRole('button', { name: 'Close tab' }).last().click()
  await page.getByRole('article').filter({ hasText: 'geometry' }).click()
  await page.getByRole('button', { name: 'Annotate' }).click()
  await expect.poll(() => page.getByRole('listbox', { name: 'Annotate' }).getByRole('option').count()).toBe(2)
  await expect.poll(() => storedTexts(app)).toEqual(lines(2, 1))

  await highlight(page, 3)
  await highlight(page, 4)
  await page.close({ runBeforeUnload: true })
  await app.ended
  // The application has ended, so nothing can be written any more and a single read is enough.
  expect(storedTexts(app)).toEqual(lines(4, 3, 2, 1))
})

test('marks made just before the window closes are added to a list of several megabytes', async () => {
  const first = await openBook()
  await highlight(first.page, 1)
  await first.page.close({ runBeforeUnload: true })
  await first.ended
  const [mark] = storedAnnotations(first)
  // A mark stored by the application serves as the model, so the copies have its shape. Each
  // comment takes 15 bytes times 80, or 1200 bytes, which makes about 2.4 million bytes for 2000
  // marks.
  const many = Array.from({ length: 2000 }, (_, index) => ({
    ...mark,
    id: `MARK${index}`,
    comment: '批注 comment '.repeat(80),
    position: { pageIndex: 5, rects: [[100, 100, 200, 110]] },
  }))
  // The file is replaced after the first run has ended, so that run can't write over it.
  writeFileSync(annotationsFile(first), JSON.stringify(many))

  const app = await startApp({ userData: first.userData })
  await app.page.getByRole('article').click()
  await highlight(app.page, 2)
  await highlight(app.page, 3)
  await app.page.close({ runBeforeUnload: true }) // This is what the close button of the window does.
  await app.ended
  expect(storedTexts(app).slice(0, 2)).toEqual(lines(3, 2))
  // The 2000 prepared marks and the two new ones make 2002. A save that wrote just the new marks,
  // or lost them, would give another number.
  expect(storedAnnotations(app)).toHaveLength(2002)
})

test('marks are saved after some seconds, even if the application is killed then', async () => {
  const app = await openBook()
  await highlight(app.page, 1)
  await highlight(app.page, 2)
  await expect.poll(() => storedTexts(app)).toEqual(lines(2, 1))
  // SIGKILL leaves the process no chance to save while ending. The file must already be complete,
  // and it must still be readable afterwards.
  app.host.kill('SIGKILL')
  await app.ended
  expect(storedTexts(app)).toEqual(lines(2, 1))
})

test('the window asks before it closes with unsaved marks, and saves them as soon as that is possible', async () => {
  const app = await openBook()
  const { page } = app
  // The text is awaited so that the import has created the document's folder, which
  // annotationsFile looks for on the next line.
  await page.frameLocator('iframe').getByText('Front matter line 1:').first().waitFor()
  mkdirSync(join(annotationsFile(app), 'in the way'), { recursive: true })
  await highlight(page, 1)
  await page.getByText('Annotations could not be saved').waitFor()
  const asked = page.waitForEvent('dialog')
  await page.close({ runBeforeUnload: true })
  await (await asked).dismiss()
  // After the folder is gone, the test does nothing more in the window. The application has to try
  // the save again by itself.
  rmSync(annotationsFile(app), { recursive: true })
  await expect.poll(() => storedTexts(app)).toEqual(lines(1))
})

test('marks made just before another workspace opens are stored in the workspace of their document', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'sivu-marks-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  // The temporary folder answers the second dialog, which Select Folder opens for the new
  // workspace.
  const app = await openBook(folder)
  const { page } = app
  const choose = async (current: string, entry: string) => {
    await page.getByRole('button', { name: current, exact: true }).click()
    await page.getByRole('menuitem', { name: entry, exact: true }).click()
  }
  await choose('SIVU AI', 'Create Workspace')
  await page.getByLabel('Please enter workspace name').fill('Study')
  await page.getByRole('button', { name: 'Select Folder' }).click()
  await page.getByRole('button', { name: 'Create' }).click()
  // The new workspace is current after its creation, so the test first returns to the one that
  // holds the document.
  await choose('Study', 'SIVU AI')
  await page.getByRole('article').click()

  await highlight(page, 1)
  await highlight(page, 2)
  await choose('SIVU AI', 'Study')
  // The button with the new name shows that the switch is complete. By then the marks must be
  // stored, as the file in the first library is read without polling.
  await page.getByRole('button', { name: 'Study', exact: true }).waitFor()
  expect(storedTexts(app)).toEqual(lines(2, 1))
})
