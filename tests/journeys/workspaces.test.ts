// Creating, exporting, importing and removing workspaces. No document of one may appear in another.
import { existsSync, mkdtempSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import type { LibraryFileRecord } from '../../bridge/records'
import { startApp } from '../app'
import { chapterOf } from '../books/book-steps'
import { makeBook } from '../books/make-book'
import { writeLibrary } from '../pdf-library'

/**
 * Both tests keep their files in here, the second in a subfolder, so one removal at the end is
 * enough.
 */
const folder = mkdtempSync(join(tmpdir(), 'sivu-workspaces-'))
afterAll(() => rmSync(folder, { recursive: true }))

test('a workspace is created, filled from a package of the other one, and deleted with its files', async () => {
  const document = join(folder, 'Lenses.md')
  const archive = join(folder, 'package.zip')
  writeFileSync(document, '# Lenses')
  // The paths stand in the order in which the steps below ask for them: Import Document, Select
  // Folder, Export, Import. Whoever moves a step has to move its entry too.
  const app = await startApp({ dialogs: [[document], folder, archive, archive] })
  const { page } = app
  const library = join(folder, 'Study.library')
  const documents = page.getByRole('article')
  // `current` has to be the workspace open at that moment, since the menu button bears its name.
  const openMenu = async (current: string, entry: string) => {
    await page.getByRole('button', { name: current, exact: true }).click()
    await page.getByRole('menuitem', { name: entry, exact: true }).click()
  }
  await page.getByRole('button', { name: 'Import Document' }).click()
  await page.getByRole('heading', { name: 'Lenses', level: 1 }).waitFor() // A single document opens at once.
  await page.getByRole('link', { name: 'Home' }).click()
  // Without a document in the first workspace, the count of zero in the new one would prove
  // nothing.
  await documents.waitFor()

  await openMenu('SIVU AI', 'Create Workspace')
  await page.getByLabel('Please enter workspace name').fill('Study')
  await page.getByRole('button', { name: 'Select Folder' }).click()
  await page.getByRole('button', { name: 'Create' }).click()
  // `count` doesn't wait, so the switch has to be over before it runs.
  await page.getByRole('button', { name: 'Study', exact: true }).waitFor()
  expect(await documents.count()).toBe(0)
  await page.getByText('Folder', { exact: true }).hover()
  // The folder keeps the name "Untitled", which marks the tree of Study in the checks below.
  await page.getByRole('button', { name: 'New Folder' }).click()

  await openMenu('Study', 'Manage')
  // Study stays open meanwhile, so the package has to come from the workspace chosen in the
  // dialog, not from the current one.
  await page.getByRole('dialog').getByRole('button', { name: 'SIVU AI' }).click()
  await page.getByRole('button', { name: 'Export' }).click()
  await page.getByText('Exported').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'hidden' })

  await openMenu('Study', 'SIVU AI')
  await documents.waitFor()
  // "Untitled" would turn up here if the folder of Study had leaked.
  expect(await page.getByRole('treeitem').allInnerTexts()).toEqual(['Lenses'])
  await openMenu('SIVU AI', 'Manage')
  await page.getByRole('dialog').getByRole('button', { name: 'Study' }).click()
  await page.getByRole('button', { name: 'Import', exact: true }).click()
  await page.getByText('Imported').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'hidden' })
  await openMenu('SIVU AI', 'Study')
  // The import has to add to what Study holds, so its folder is still there. Polled, because the
  // tree may fill after the switch.
  await expect.poll(() => page.getByRole('treeitem').allInnerTexts()).toEqual(['Untitled', 'Lenses'])

  await openMenu('Study', 'Manage')
  await page.getByRole('button', { name: 'Remove Workspace' }).click()
  // The first click may only ask. The files have to last until Delete confirms it.
  expect(existsSync(library)).toBe(true)
  await page.getByRole('button', { name: 'Delete' }).click()
  await expect.poll(() => existsSync(library)).toBe(false)
  await page.getByTitle('SIVU AI', { exact: true }).waitFor() // The dialog also has a button of that name.
  // Neither the import into Study nor its removal may touch the list of the first library.
  expect(app.readJson('Sivu.library/file.json') as LibraryFileRecord[]).toHaveLength(1)
})

test('books of an added library open, and stay open when another workspace is removed', async () => {
  const old = mkdtempSync(join(folder, 'old-'))
  writeLibrary(old, [{ name: 'Lenses', epub: await makeBook({ chapters: ['<p>Glass bends light.</p>'] }) }])
  // A workspace's library is its name plus ".library" in the selected folder. Renamed like this,
  // the library is found by the workspace "Old" below, with its book in it.
  renameSync(join(old, 'Sivu.library'), join(old, 'Old.library'))
  const { page } = await startApp({ dialogs: [old] })
  await page.getByRole('button', { name: 'SIVU AI', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Create Workspace', exact: true }).click()
  await page.getByLabel('Please enter workspace name').fill('Old')
  await page.getByRole('button', { name: 'Select Folder' }).click()
  await page.getByRole('button', { name: 'Create' }).click()
  await page.getByRole('article').filter({ hasText: 'Lenses' }).click()
  const text = chapterOf(page).getByText('Glass bends light.')
  await text.waitFor()

  await page.getByRole('button', { name: 'Old', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Manage', exact: true }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'SIVU AI' }).click()
  await page.getByRole('button', { name: 'Remove Workspace' }).click()
  await page.getByRole('button', { name: 'Delete' }).click()
  // Waits for the removal to finish. Otherwise the last check could pass before anything had
  // happened to the book.
  await page.getByRole('dialog').getByRole('button', { name: 'SIVU AI' }).waitFor({ state: 'hidden' })
  await page.keyboard.press('Escape')
  // `isVisible` answers at once, so a book that had closed and has to load again isn't waited for.
  expect(await text.isVisible()).toBe(true)
})
