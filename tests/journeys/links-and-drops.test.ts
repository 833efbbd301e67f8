// Links and dropped files from outside the window. They may open documents, but never replace the page of the application.
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { startApp } from '../app'
import type { RunningApp } from '../running-app'

/**
 * The search is limited to the list of open tabs, as a page can have tabs of its own.
 */
const tab = ({ page }: RunningApp, name: string) =>
  page.getByRole('tablist', { name: 'Open tabs' }).getByRole('tab', { name })

/** Creates a folder. Returns the link that its menu would copy. */
async function makeFolder({ page }: RunningApp, name: string) {
  // This function runs in the page and cannot see variables of the test, so the name is passed as
  // an argument. The folder is saved first to get its ids, then again with its name.
  const { folderId, workspaceId } = await page.evaluate(async (name) => {
    const folder = await SIVU.workspace.saveFolder()
    if (!folder) throw new Error('There is no folder')
    await SIVU.workspace.saveFolderData([{ ...folder, name }])
    return folder
  }, name)
  return `sivu://#/sivu/home/${folderId}?workspaceId=${workspaceId}&folderId=${folderId}`
}

test('links open folders at the start and later, also after a reload, and an unknown folder is reported', async () => {
  const first = await startApp()
  const link = await makeFolder(first, 'Papers')
  // The first run must have ended before the next one starts with the same data folder.
  await first.stop()

  const app = await startApp({ userData: first.userData, args: [link] })
  await tab(app, 'Papers').waitFor()
  await app.page.reload()
  await tab(app, 'Papers').waitFor()

  // Going Home first means that the last link below has to bring the folder back, instead of
  // finding it still open.
  await app.page.getByRole('link', { name: 'Home' }).click()
  await tab(app, 'Home').waitFor()
  await Promise.all([
    app.page.getByText('Folder not found').waitFor(), // The notice may have gone when the second process ends.
    app.startAgain('sivu://#/sivu/home/gone?folderId=gone'),
  ])
  await app.startAgain(link)
  await tab(app, 'Papers').waitFor()
})

test('a file dropped beside all targets and a navigation to another site leave the window as it is', async () => {
  const app = await startApp()
  const { page } = app
  const address = page.url()
  const file = join(app.userData, 'page.html')
  writeFileSync(file, '<title>Taken over</title>')
  // The protocol can deliver a drag with a real path on the disk, which events made by a script in
  // the page cannot. The three types follow the order of a real drag.
  const session = await page.context().newCDPSession(page)
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    const data = { items: [], files: [file], dragOperationsMask: 1 }
    await session.send('Input.dispatchDragEvent', { type, x: 700, y: 20, data })
  }
  // The top-level domain "invalid" is reserved and has no sites, so the attempt reaches no real
  // server.
  await page.evaluate(() => {
    location.href = 'https://outside.invalid/'
  })
  // Had the browser opened the dropped file, the title would be "Taken over". The address is
  // compared as well, and the Home tab shows that the application still works.
  await expect.poll(() => page.title()).toBe('Sivu')
  expect(page.url()).toBe(address)
  await tab(app, 'Home').waitFor()
})
