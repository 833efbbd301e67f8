// Sorting documents and folders in the sidebar by dragging.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import type { FolderRecord, LibraryFileRecord } from '../../bridge/records'
import { startApp } from '../app'
import { dropFiles } from '../drop-files'
import type { RunningApp } from '../running-app'

const sources = mkdtempSync(join(tmpdir(), 'sivu-folders-'))
afterAll(() => rmSync(sources, { recursive: true }))
/**
 * The heading is the full file name, so "Lenses.md" holds "# Lenses.md", and the test can wait for
 * that heading when the document opens.
 */
const source = (name: string) => {
  writeFileSync(join(sources, name), `# ${name}`)
  return join(sources, name)
}

test('files, documents and folders are dragged into folders, and are there after a restart', async () => {
  const app = await startApp({ dialogs: [[source('Lenses.md')]] })
  const { page } = app
  const row = (name: string) => page.getByRole('treeitem', { name })

  for (const name of ['Optics', 'Waves', 'Waste']) {
    await page.getByText('Folder', { exact: true }).hover()
    await page.getByRole('button', { name: 'New Folder' }).click()
    // Every new folder starts as "Untitled". It has to be renamed before the next round, or this
    // row would match two folders and Playwright would refuse the click.
    await row('Untitled').click()
    await page.keyboard.press('F2')
    await page.keyboard.type(name)
    await page.keyboard.press('Enter')
    await row(name).waitFor()
  }
  await page.getByRole('link', { name: 'Home' }).click()
  await page.getByRole('button', { name: 'Import Document' }).click()
  await page.getByRole('heading', { name: 'Lenses.md', level: 1 }).waitFor() // A single document opens at once.
  await page.getByRole('link', { name: 'Home' }).click()
  // Lenses is the only document so far, so the one card on the page is the right one to drag.
  await page.getByRole('article').dragTo(row('Optics'))
  await dropFiles(row('Waves'), [source('Ripples.md')])
  // Waves moves after Ripples was dropped into it, so the document has to stay in its folder when
  // that folder moves.
  await row('Waves').dragTo(row('Optics'))
  await row('Waste').focus()
  await page.keyboard.press('Delete')

  // The comparison is exact, so Waste has to be gone from the stored folders. Optics has no parent
  // and gets an empty string.
  await expect
    .poll(() => places(app))
    .toEqual({ Lenses: 'Optics', Ripples: 'Waves', Waves: 'Optics', Optics: '' })
  await app.stop()

  const { page: next } = await startApp({ userData: app.userData })
  await next.getByRole('treeitem', { name: 'Optics' }).focus()
  // Only Optics is opened. Waves stays closed inside it, so Ripples is not among the rows.
  await next.keyboard.press('ArrowRight')
  await expect.poll(() => next.getByRole('treeitem').allInnerTexts()).toEqual(['Optics', 'Waves', 'Lenses'])
})

/** Returns the name of the folder in which each stored folder and document is. */
function places(app: RunningApp) {
  const folders = app.readJson('Sivu.library/folder.json') as FolderRecord[]
  const files = app.readJson('Sivu.library/file.json') as LibraryFileRecord[]
  // An id that is absent and one that matches no folder both give an empty string. The result is
  // keyed by name, so folders and documents in a test need different names.
  const nameOf = (id?: string) => folders.find(({ folderId }) => folderId === id)?.name ?? ''
  return Object.fromEntries([
    ...folders.map(({ name, pid }) => [name, nameOf(pid)]),
    ...files.map(({ name, folderId }) => [name, nameOf(folderId)]),
  ])
}
