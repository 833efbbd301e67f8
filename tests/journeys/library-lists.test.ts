// Tagging, deleting and restoring several documents at once.
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import type { LibraryFileRecord, Tag } from '../../bridge/records'
import { startApp } from '../app'

/**
 * Takes three small documents through the list view: import, sorting, tags, a filter, deletion and
 * the trash. It is one long test in which each step needs the state left by the one before.
 * Actions go through the window, while most results are read from the library's JSON files, which
 * are polled because they are written some time after a click.
 */
const sources = mkdtempSync(join(tmpdir(), 'sivu-lists-'))
afterAll(() => rmSync(sources, { recursive: true }))

const LIBRARY = 'Sivu.library'
/**
 * Not in alphabetical order, so that sorting by name has something to change.
 */
const names = ['Light', 'Ether', 'Letters']

test('documents are sorted, tagged and deleted in the list view, and their files are deleted from the trash', async () => {
  const files = names.map((name) => join(sources, `${name}.md`))
  for (const file of files) writeFileSync(file, '# Title')
  const app = await startApp({ dialogs: [files] })
  const { page } = app
  // Reads the file anew on each call and keys the records by name, which works because the three
  // names differ.
  const listed = () => {
    const records = app.readJson(`${LIBRARY}/file.json`) as LibraryFileRecord[]
    return Object.fromEntries(records.map((record) => [record.name, record]))
  }
  const row = (name: string) => page.getByRole('row', { name })
  const rows = () => page.locator('tbody tr').evaluateAll((all) => all.map((one) => one.textContent))
  const tick = (name: string) => row(name).getByRole('checkbox').click()
  const selection = page.getByRole('toolbar')

  await page.getByRole('button', { name: 'New', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Import File' }).click()
  await page.getByRole('button', { name: 'View All' }).click()
  await page.getByText('Count 3').waitFor()
  await page.getByRole('button', { name: 'File Name' }).click()
  // A row's text holds more than the name, hence the patterns.
  await expect.poll(rows).toEqual([/Ether/, /Letters/, /Light/].map((name) => expect.stringMatching(name)))

  await row('Light').getByRole('button', { name: 'Tags' }).click()
  await page.locator('input:focus').fill('optics')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Escape')
  const tags = () => app.readJson(`${LIBRARY}/tags.json`) as Tag[]
  // Has to come first: the next expectation takes the tag's ID from this record once, before its
  // own polling starts.
  await expect.poll(() => listed().Light?.tags).toHaveLength(1)
  // Documents store the ID of a tag, and its text is kept in `tags.json`.
  await expect.poll(tags).toMatchObject([{ text: 'optics', uuid: listed().Light?.tags?.[0] }])

  await tick('Ether')
  await tick('Letters')
  await selection.getByRole('button', { name: 'Tags' }).click()
  await page.getByRole('option', { name: 'optics' }).click()
  // The two ticked documents must get the existing tag, with the same ID that Light has, and not a
  // second tag of that name.
  await expect
    .poll(() => names.map((name) => listed()[name]?.tags))
    .toEqual(names.map(() => listed().Light?.tags))
  await page.keyboard.press('Escape')

  await page.getByRole('button', { name: 'Filter' }).click()
  const kindFilter = page.getByRole('button', { name: /^File Type/ }).first()
  await kindFilter.click()
  // All three documents are Markdown, so a filter for PDF leaves none.
  await page.getByRole('menuitem', { name: 'PDF' }).click()
  await page.getByText('No matching files found').waitFor()
  await page.getByRole('button', { name: 'Clear Filters' }).click()
  await page.getByText('Count 3').waitFor()

  // Kept before the deletion, because deleted documents leave `file.json` and their paths are
  // needed at the end.
  const { Ether, Letters } = listed()
  await tick('Ether')
  await tick('Letters')
  await selection.getByRole('button', { name: 'Delete' }).click()
  await expect.poll(() => Object.keys(listed())).toEqual(['Light'])

  await page.getByRole('link', { name: 'Trash' }).click()
  await row('Letters').hover()
  await row('Letters').getByRole('button', { name: 'Undo' }).click()
  await tick('Ether')
  await selection.getByRole('button', { name: 'Delete' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  await page.getByText('Count 0').waitFor()

  // Letters has come back from the trash and stands before Light, though Light stayed in the list
  // all along.
  await expect.poll(() => Object.keys(listed())).toEqual(['Letters', 'Light'])
  // A record without a path gives a file name that does not exist, so the answer is false instead
  // of an error.
  const isOnDisk = (file?: LibraryFileRecord) => existsSync(join(app.userData, LIBRARY, file?.path ?? 'none'))
  // Ether was deleted from the trash and its file is gone; Letters was restored and still has its
  // own.
  await expect.poll(() => [isOnDisk(Ether), isOnDisk(Letters)]).toEqual([false, true])
})
