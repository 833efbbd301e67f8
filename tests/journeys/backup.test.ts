// Backing up and restoring on the settings page, also when the restore fails or is killed.
import { existsSync, mkdirSync, mkdtempSync, renameSync, rmSync, watch } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, inject, test } from 'vitest'
import type { WorkspaceRecord } from '../../bridge/records'
import type { Sivu } from '../../bridge/sivu'
import { isLibraryList } from '../../main/library/lists/library-lists'
import { Folder } from '../../main/library/sync/testing/folder'
import { startApp } from '../app'
import { fixturePdf, type StoredDocument, writeLibrary } from '../pdf-library'
import type { RunningApp } from '../running-app'
import { backUpEverything, openBackupPage, restore } from '../steps/backup'

/**
 * The tests back up and restore real folders on disk and then compare files, window and restarted
 * app. Each one prepares a library and an empty backup folder under a root of its own, makes the
 * backup, damages or removes the original, and restores it. The order matters, since the damage
 * must come after the backup for the restore to have something to prove. Some steps use the
 * settings page, others call `SIVU` directly; it exists only inside the page, so it is used only
 * within `page.evaluate`.
 */
declare const SIVU: Sivu

const WORKSPACE_LIST = 'SivuData/workspace/workspace.json'

/**
 * The backup lies beside the user data and not inside, so a test can delete one and keep the
 * other. `writeLibrary` must also leave a workspace list behind, because tests read it before any
 * app has run.
 */
function prepare(documents: StoredDocument[]) {
  const root = mkdtempSync(join(inject('userDataFolders'), 'backup-'))
  const [userData, backup] = [new Folder(join(root, 'data')), new Folder(join(root, 'backup'))]
  mkdirSync(backup.path)
  writeLibrary(userData.path, documents)
  return { root, userData, backup, library: new Folder(join(userData.path, 'Sivu.library')) }
}

/**
 * The services are turned into one string, so a test can look for a name without knowing how the
 * answer is built.
 */
const serviceNames = async ({ page }: RunningApp) =>
  JSON.stringify(await page.evaluate(() => SIVU.agent.getServices()))

test('a restore brings back documents, theme and services, and they are there after a restart', async () => {
  const { root, userData, backup, library } = prepare([fixturePdf('paper')])
  const namesake = new Folder(join(root, 'elsewhere/Bench.library'))
  namesake.write({ 'file.json': [], 'md/a/a.md': 'as it was' })
  const [first] = userData.list(WORKSPACE_LIST)
  // The copy keeps the name of the first workspace and differs in id and path. The backup
  // therefore has to keep two workspaces of the same name apart, which shows when each gets its
  // own files back.
  userData.write({
    [WORKSPACE_LIST]: [first, { ...first, workspaceId: 'second', path: namesake.path, isCurrent: false }],
    'SivuData/setting.json': { themeSource: 'dark', language: 'en' },
  })
  // The folder is given twice because it is chosen once for the backup and once more with “Select
  // Restore Folder”.
  const app = await startApp({ userData: userData.path, dialogs: [backup.path, backup.path] })
  const { page } = app
  await page.evaluate(() => SIVU.agent.createService({ id: 'mine', name: 'Before' }))
  const dialog = await backUpEverything(page)
  await dialog.getByText('Workspaces processed: 2 / 2').waitFor()
  await dialog.getByText('Full backup', { exact: true }).waitFor()
  // No folder to restore from has been chosen yet.
  expect(await dialog.getByRole('button', { name: 'Restore Now' }).isDisabled()).toBe(true)

  // Everything that the restore should bring back is changed first: the PDF, the lists, the second
  // library, the theme and the service. A restore that did nothing would fail the checks below.
  rmSync(join(library.path, 'pdf'), { recursive: true })
  library.write({ 'file.json': [] })
  namesake.write({ 'md/a/a.md': 'ruined' })
  await page.evaluate(async () => {
    await SIVU.setting.changeTheme('light')
    await SIVU.agent.updateService({ serviceId: 'mine', updatedService: { name: 'After' } })
  })
  await dialog.getByRole('button', { name: 'Select Restore Folder' }).click()
  // The wait for the reload has to begin before the restore is started, or a quick reload would be
  // missed.
  await Promise.all([page.waitForEvent('load'), restore(page)])

  await page.getByText('paper', { exact: true }).first().waitFor()
  await page.locator('html.dark').waitFor()
  expect([library.text('pdf/paper/paper.pdf'), namesake.text('md/a/a.md')]).toEqual([
    fixturePdf('paper').pdf.toString(),
    'as it was',
  ])
  expect(await serviceNames(app)).toContain('Before')
  // Saves some other setting after the restore. If the app still held the light theme in memory
  // and wrote it out along with this, the dark theme would be gone after the restart.
  await page.evaluate(() => SIVU.setting.changeSetting('authorName', 'Ann'))
  await app.stop()

  const again = await startApp({ userData: userData.path })
  await again.page.locator('html.dark').waitFor()
  await again.page.getByText('paper', { exact: true }).first().waitFor()
  expect(await serviceNames(again)).toContain('Before')
})

test('a restore on a new computer waits for a missing drive, shows the old documents and says that it has worked', async () => {
  const { root, userData, backup } = prepare([fixturePdf('paper')])
  const drive = new Folder(join(root, 'drive/Films.library'))
  drive.write({ 'file.json': [], 'md/a/a.md': 'on the drive' })
  const [first] = userData.list(WORKSPACE_LIST)
  // Both computers get the same settings. The new one therefore knows the backup folder and needs
  // no dialog to choose it.
  const settings = { 'SivuData/setting.json': { language: 'en', backup: { targetPath: backup.path } } }
  userData.write({
    [WORKSPACE_LIST]: [
      first,
      { ...first, workspaceId: 'films', name: 'Films', path: drive.path, isCurrent: false },
    ],
    ...settings,
  })
  const old = await startApp({ userData: userData.path })
  await old.page.evaluate(
    (list) => SIVU.file.backupAll(list),
    old.readJson(WORKSPACE_LIST) as WorkspaceRecord[],
  )
  await old.stop()
  // From here on the old documents exist only in the backup, and the library Films is out of reach
  // at its recorded path. The app has to be stopped before its folder is deleted.
  rmSync(userData.path, { recursive: true })
  renameSync(drive.path, join(root, 'unplugged'))

  const elsewhere = new Folder(join(root, '.config/Sivu'))
  elsewhere.write(settings)
  const { page } = await startApp({ userData: elsewhere.path })
  const dialog = await openBackupPage(page)
  await dialog.getByRole('button', { name: 'Restore Now' }).click()
  const question = page.getByRole('dialog', { name: 'Restore this backup?' })
  // The first library has to go to a place below the new user data, not to its path on the old
  // computer.
  await question.getByText(join(elsewhere.path, 'Sivu.library')).waitFor()
  await question.getByText(`“${drive.path}” isn’t there.`).waitFor()
  // The drive returns while the question is open, so Retry has to look again rather than repeat
  // its first answer.
  renameSync(join(root, 'unplugged'), drive.path)
  await question.getByRole('button', { name: 'Retry: Films' }).click()
  // `exact` makes the path stand alone. Otherwise the message that it isn't there would match too,
  // since it contains the same path.
  await question.getByText(drive.path, { exact: true }).waitFor()
  await question.getByRole('button', { name: 'Restore Now' }).click()

  await page.getByText('All workspaces are restored').waitFor()
  await page.getByText('paper', { exact: true }).first().waitFor()
  // The workspaces have to come from the backup in their old order, with no extra entry from the
  // first start on the new computer.
  expect(elsewhere.list(WORKSPACE_LIST)).toMatchObject([{ name: 'Bench' }, { name: 'Films' }])
})

test('a library that loses its lists while it is open can be restored, although changes cannot be saved', async () => {
  const { userData, backup, library } = prepare([fixturePdf('paper')])
  userData.write({ 'SivuData/setting.json': { language: 'en', backup: { targetPath: backup.path } } })
  const app = await startApp({ userData: userData.path })
  const { page } = app
  const workspaces = app.readJson(WORKSPACE_LIST) as WorkspaceRecord[]
  await page.evaluate((list) => SIVU.file.backupAll(list), workspaces)
  // Only the lists go, while the documents stay. The app is running and still has the lists in
  // memory, so the window goes on showing “paper”.
  for (const name of library.names().filter((one) => isLibraryList(one))) rmSync(join(library.path, name))
  await page.getByRole('treeitem', { name: 'paper' }).press('F2')
  await page.keyboard.type('Unsaved')
  await page.keyboard.press('Enter')
  // The new name appears in the tree although the list it belongs to has been deleted. The restore
  // has to go through in spite of this change and show “paper” again.
  await page.getByRole('treeitem', { name: 'Unsaved' }).waitFor()

  await openBackupPage(page)
  await restore(page)
  await page.getByText('All workspaces are restored').waitFor()
  await page.getByRole('treeitem', { name: 'paper' }).waitFor()
})

test('the window still works after a failed restore, and a partial one says what is missing before it reloads', async () => {
  const { userData, backup, library } = prepare([fixturePdf('paper')])
  userData.write({
    'SivuData/setting.json': { language: 'en', backup: { targetPath: backup.path, backupType: 'all' } },
  })
  const app = await startApp({ userData: userData.path })
  const { page } = app
  await page.getByText('paper', { exact: true }).first().click()
  await page.getByRole('tab', { name: 'paper' }).waitFor()
  const dialog = await openBackupPage(page)
  await dialog.getByRole('button', { name: 'Backup Now' }).click()
  await dialog.getByText('Backup succeeded').waitFor()

  // The JSON breaks off in the middle of a string, so it cannot be parsed.
  backup.write({ 'Bench/tags.json': '[{"te' })
  await restore(page)
  await dialog.getByRole('alert').getByText('tags.json is damaged').waitFor()
  await page.keyboard.press('Escape')
  await page.getByText('Folder', { exact: true }).hover()
  await page.getByRole('button', { name: 'New Folder' }).click()
  await page.getByRole('treeitem', { name: 'Untitled' }).press('F2')
  await page.keyboard.type('Still at work')
  await page.keyboard.press('Enter')
  // A folder that is created and renamed after the failure must reach the disk. This shows that
  // the app has gone back to saving, not just that the window reacts.
  await expect.poll(() => library.list('folder.json')).toMatchObject([{ name: 'Still at work' }])

  // The damaged list is mended first. What remains is a folder that the workspace list of the
  // backup does not name, so the restore succeeds only in part.
  backup.write({ 'Bench/tags.json': [], 'Stranger/file.json': [] })
  await openBackupPage(page)
  await restore(page)
  await page.getByText('Workspace not found in backup workspace.json: Stranger').waitFor()
  // In this case the page reloads only when the button is clicked, which leaves time to read the
  // message. The wait is again set up before the click.
  await Promise.all([page.waitForEvent('load'), page.getByRole('button', { name: 'Reload' }).click()])
  await page.getByRole('tab', { name: 'Home' }).waitFor()
  // The tab was opened before the restore and must not come back with the reload.
  expect(await page.getByRole('tab', { name: 'paper' }).count()).toBe(0)
})

test('after a kill during a restore, the library is either the old or the restored one, never a mixture', async () => {
  const names = Array.from({ length: 200 }, (_, index) => `paper-${index}`)
  // The contents are no real PDFs. Each file holds just the name of its version, so reading it
  // tells which side it came from.
  const documentsOf = (text: string) => names.map((name) => ({ name, pdf: Buffer.from(text) }))
  const { userData, backup, library } = prepare(documentsOf('restored'))
  userData.write({ 'SivuData/setting.json': { backup: { targetPath: backup.path } } })
  let app = await startApp({ userData: userData.path })
  const workspaces = app.readJson(WORKSPACE_LIST) as WorkspaceRecord[]
  await app.page.evaluate((list) => SIVU.file.backupAll(list), workspaces)

  // The first kill comes while the files are copied, the second while they are renamed.
  for (const [watched, expected] of [
    ['', ['old', 'restored']],
    ['pdf/paper-100', ['restored']],
  ] as const) {
    // Each round starts from the old texts, while the backup goes on holding “restored”.
    writeLibrary(userData.path, documentsOf('old'))
    const touched = new Promise<void>((resolve) => {
      // The watcher must be in place before the restore begins. In the first round it waits for
      // `.restoring` to appear in the library, in the second for the file of paper 100, which is
      // halfway through the 200.
      const watcher = watch(join(library.path, watched), (_, name) => {
        if (name !== (watched ? 'paper-100.pdf' : '.restoring')) return
        watcher.close()
        resolve()
      })
    })
    const cutOff = app.page.evaluate((folder) => SIVU.file.restoreBackup(folder), backup.path)
    // If the restore ends before the watcher has seen anything, the test goes on instead of
    // hanging.
    await Promise.race([touched, cutOff])
    // Up to 300 ms after the first signal and up to 3 ms after the second, so the kill hits a
    // different point in each run. The delay is part of the failure message below.
    const delayMs = Math.random() * (watched ? 3 : 300)
    await wait(delayMs)
    app.host.kill('SIGKILL')
    // The call into the page can fail when the app dies under it. `allSettled` accepts that and
    // also waits until the process has ended, before a new one opens the same folder.
    await Promise.allSettled([app.ended, cutOff])

    app = await startApp({ userData: userData.path })
    const versions = [...new Set(names.map((name) => library.text(`pdf/${name}/${name}.pdf`)))]
    // A mixture would leave two different texts in the set and fail. In the first round either
    // version will do. Once paper 100 has been touched, only the restored one is accepted, so the
    // next start has to finish the work.
    expect(versions, `killed after ${delayMs} ms`).toEqual([expect.toBeOneOf([...expected])])
    expect(existsSync(join(library.path, '.restoring'))).toBe(false)
  }
})
