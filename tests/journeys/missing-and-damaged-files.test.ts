// Missing drives, failing saves and damaged lists lose no document and no note.
import {
  copyFileSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, inject, test } from 'vitest'
import { lockPath } from '../../main/host/store/place-file'
import { startApp } from '../app'
import { fixturePdf, makeAnnotations, writeLibrary } from '../pdf-library'

const MISSING = "The workspace's folder is missing"

/**
 * Each call makes a fresh data folder with a library of one document, geometry. The tests damage
 * or move files in it before they hand it to startApp, so the application meets the damage at its
 * very start.
 */
function createUserData() {
  const userData = mkdtempSync(join(inject('userDataFolders'), 'data-'))
  writeLibrary(userData, [fixturePdf('geometry')])
  return userData
}

/**
 * This returns as soon as the keys are typed and doesn't wait for a save. Callers that need the
 * note on disk have to poll for it or wait for the application to end.
 */
async function writeNote(page: Page, text: string) {
  await page.getByRole('link', { name: 'Notes' }).click()
  await page.getByRole('button', { name: 'New Note' }).first().click()
  await page.getByLabel('Editor area, start typing to edit').pressSequentially(text)
}

test('a library on a missing drive is neither shown as empty nor replaced by another one', async () => {
  const userData = createUserData()
  const [drive, away, other] = ['drive', 'away', 'Other.library'].map((name) => join(userData, name)) as [
    string,
    string,
    string,
  ]
  const path = join(drive, 'Books.library')
  mkdirSync(away)
  // The library moves to away/Books.library while the list names drive/Books.library. Renaming the
  // folder away to drive later brings the library to the listed path in one step, as if the drive
  // were plugged in.
  renameSync(join(userData, 'Sivu.library'), join(away, 'Books.library'))
  const workspaces = [
    { workspaceId: 'bench', name: 'Books', path, isCurrent: true },
    { workspaceId: 'other', name: 'Other', path: other, isCurrent: false },
  ]
  writeFileSync(join(userData, 'SivuData/workspace/workspace.json'), JSON.stringify(workspaces))
  const app = await startApp({ userData })
  const { page } = app
  const notice = page.getByRole('alert').filter({ hasText: MISSING })
  const retry = () => notice.getByRole('button', { name: 'Retry' }).click()

  await notice.getByText(path).waitFor()
  // count() answers at once without waiting, so this check means something only because the notice
  // was awaited before it.
  expect(await page.getByText('No documents').count()).toBe(0)
  renameSync(away, drive)
  await retry()
  await page.getByRole('article').filter({ hasText: 'geometry' }).waitFor()

  // The folder of the second workspace exists from here on, so it has become a possible place for
  // a note to go astray. The last line of the test proves that none was written there.
  mkdirSync(other)
  // The drive disappears again while the application runs. The note is typed in that state, the
  // first retry has to fail, and the note must survive until the folder is back.
  renameSync(drive, away)
  await writeNote(page, 'X')
  await retry()
  await page.getByRole('main').getByText('Load failed').waitFor()
  renameSync(away, drive)
  await retry()
  // An array pattern also fixes the length, so the list must hold this one note and no duplicate
  // from the failed attempts.
  await expect.poll(() => app.readJson('drive/Books.library/noteData.json')).toMatchObject([{ title: 'X' }])
  expect(app.readJson('drive/Books.library/file.json')).toHaveLength(1)
  expect(() => app.readJson('Other.library/noteData.json')).toThrow('ENOENT')
})

test('the window says that another workspace was opened in place of a missing one', async () => {
  const userData = createUserData()
  // No folder named drive is created in this test, so the current workspace can't be opened. The
  // second entry points to the library that holds geometry.
  const path = join(userData, 'drive/Books.library')
  const workspaces = [
    { workspaceId: 'away', name: 'Books', path, isCurrent: true },
    { workspaceId: 'bench', name: 'Other', path: join(userData, 'Sivu.library'), isCurrent: false },
  ]
  writeFileSync(join(userData, 'SivuData/workspace/workspace.json'), JSON.stringify(workspaces))
  const { page } = await startApp({ userData })
  await page.getByText(`“${path}” isn't there, so “Other” was opened instead.`).waitFor()
  await page.getByRole('article').filter({ hasText: 'geometry' }).waitFor()
})

test('a damaged list of workspaces is replaced by the last good one, and the window says so', async () => {
  const userData = createUserData()
  const list = join(userData, 'SivuData/workspace/workspace.json')
  // The good list has to be copied before the next line overwrites it. The text null is valid JSON
  // but no list, so a check that merely parses the file would miss the damage.
  copyFileSync(list, list.replace('.json', '.last-good.json'))
  writeFileSync(list, 'null')
  const { page } = await startApp({ userData })
  await page.getByText('The list of workspaces was damaged').waitFor()
  await page.getByText(/workspace\.json\.damaged-/).waitFor()
  await page.getByRole('article').filter({ hasText: 'geometry' }).waitFor()
})

test('the window asks before it closes with an unsaved note, and tries to save it again when it closes', async () => {
  const app = await startApp()
  const { page } = app
  const notes = join(app.userData, 'Sivu.library/noteData.json')
  // A folder that isn't empty stands where the file belongs, so no file can be written or moved to
  // that path until the test removes the folder.
  mkdirSync(join(notes, 'in the way'), { recursive: true })
  await writeNote(page, 'X')
  await page.getByText('Save failed').waitFor()
  // The wait starts before the close and isn't awaited yet. Started afterwards it could miss the
  // dialog, and awaited here it would block the close that brings the dialog up.
  const asked = page.waitForEvent('dialog')
  await page.close({ runBeforeUnload: true })
  await (await asked).dismiss()
  // The browser ignores a close that comes before the page has handled the answer to the dialog. And a change is not sent
  // again while an earlier attempt is still under way.
  await expect.poll(() => app.output.split('could not be saved').length).toBeGreaterThan(2)

  // Two failures in the output split it into three parts, so the poll above has seen a second
  // attempt fail. The path is cleared after that, and a later save can succeed.
  rmSync(notes, { recursive: true })
  page.on('dialog', (dialog) => dialog.accept())
  await page.close({ runBeforeUnload: true })
  // The file is read once without polling, so the application must have ended first.
  await app.ended
  expect(JSON.parse(readFileSync(notes, 'utf8'))).toMatchObject([{ title: 'X' }])
})

test('a note is saved before the application ends, also when it has to wait for the lock of another computer', async () => {
  const app = await startApp()
  const notes = join(app.userData, 'Sivu.library/noteData.json')
  // The lock is in place before the note exists, and the test doesn't remove it. The application
  // has to get past it by itself while it is closing.
  writeFileSync(lockPath(notes), 'elsewhere 1')
  await writeNote(app.page, 'X')
  await app.page.close({ runBeforeUnload: true })
  await app.ended
  expect(JSON.parse(readFileSync(notes, 'utf8'))).toMatchObject([{ title: 'X' }])
})

test('a library whose lists are damaged gets its documents and folders back', async () => {
  const userData = createUserData()
  const library = join(userData, 'Sivu.library')
  const folder = { folderId: 'f', pid: '', name: 'Shapes', level: 0 }
  writeFileSync(join(library, '.folder.json.last-good'), JSON.stringify([folder]))
  // The good list is copied before the loop empties both files. An empty file isn't valid JSON, so
  // neither list can be read at the start.
  copyFileSync(join(library, 'file.json'), join(library, '.file.json.last-good'))
  for (const name of ['file.json', 'folder.json']) writeFileSync(join(library, name), '')
  const { page } = await startApp({ userData })
  await page.getByRole('alert').getByRole('button', { name: 'Repair' }).click()
  await page.getByRole('article').filter({ hasText: 'geometry' }).waitFor()
  await page.getByRole('treeitem', { name: 'Shapes' }).waitFor()
  expect(await page.getByRole('alert').filter({ hasText: 'Load failed' }).count()).toBe(0)
})

test('damaged records and files are named, and the rest of the library works', async () => {
  const userData = createUserData()
  const store = (name: string, list: unknown[]) =>
    writeFileSync(join(userData, 'Sivu.library', name), JSON.stringify(list))
  const [sound] = JSON.parse(readFileSync(join(userData, 'Sivu.library/file.json'), 'utf8'))
  // The second record is a copy of the sound one with its own id, but its name is an object and
  // its cover address a number. The file parses, and only a look at the fields finds the damage.
  store('file.json', [sound, { ...sound, fileId: 'odd-one', name: { a: 1 }, coverUrl: 5 }])
  store('folder.json', [{ folderId: 'folder', name: {} }])
  store('noteData.json', [null])
  mkdirSync(join(userData, 'Sivu.library/wiki-data'))
  // This JSON breaks off after the colon, so here the whole file is unreadable and not just one
  // record.
  writeFileSync(join(userData, 'Sivu.library/wiki-data/algebra.json'), '{"wikiId":')
  const { page } = await startApp({ userData })
  await page.getByText(/algebra\.json\.damaged-/).waitFor()
  await page.getByText(/odd-one.*file\.json\.damaged-/).waitFor()
  await expect.poll(() => page.getByRole('treeitem').count()).toBe(3)
  await page.getByRole('link', { name: 'Notes' }).click()
  await page.getByRole('button', { name: 'New Note' }).first().waitFor()
})

test('a comment that is still being typed is saved when its tab closes', async () => {
  const annotations = makeAnnotations('geometry', 1, 1)
  const app = await startApp({ documents: [{ ...fixturePdf('geometry'), annotations }] })
  const { page } = app
  await page.getByRole('article').click()
  await page.getByRole('button', { name: 'Annotate' }).click()
  await page.getByRole('option').click()
  // The text is filled in but not confirmed with a key or button. Closing the tab is what has to
  // save it.
  await page.getByRole('textbox', { name: 'Enter comment' }).fill('Half a thought')
  await page.getByRole('button', { name: 'Close tab' }).last().click()
  // The document starts with one comment on its mark, which the empty pattern matches whatever it
  // holds. The typed text must come second.
  await expect
    .poll(() => app.readJson('Sivu.library/pdf/geometry/annotations.json'))
    .toMatchObject([{ comments: [{}, { text: 'Half a thought' }] }])
})
