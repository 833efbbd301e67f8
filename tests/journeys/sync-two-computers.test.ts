// One library on two computers, through the user's own WebDAV server.
import { copyFileSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, expect, onTestFinished, test } from 'vitest'
import { Folder } from '../../main/library/sync/testing/folder'
import { account, serverKinds, startServer } from '../../main/library/sync/testing/servers'
import { startApp } from '../app'
import { filesHolding } from '../files-holding'
import { highlightLine } from '../highlight-line'
import type { RunningApp } from '../running-app'
import { setUpSync, syncByButton } from '../sync-screens'

/**
 * The name is full of characters that are special in a URL or have to be encoded there, such as
 * the percent sign, the hash, the question mark, spaces and Chinese letters.
 */
const PAPER = '100% a#b?c 论文'
const sources = mkdtempSync(join(tmpdir(), 'sivu-sync-'))
const documents = [`${PAPER}.pdf`, 'Draft.md', 'Junk.md'].map((name) => join(sources, name))
// The files are written when the module loads, once for all server kinds, and removed after the
// last test.
for (const file of documents) {
  if (file.endsWith('.pdf')) copyFileSync('tests/fixtures/geometry.pdf', file)
  else writeFileSync(file, '# First words')
}
afterAll(() => rmSync(sources, { recursive: true }))

test.each(serverKinds)('changes on either computer are on both after a sync through %s', async (kind) => {
  const server = await startServer(kind)
  onTestFinished(() => server.stop())
  // The inner array makes the three paths the answer to a single dialog, so one import brings in
  // all documents. The second computer starts empty.
  const [a, b] = await Promise.all([startApp({ dialogs: [documents] }), startApp()])
  await Promise.all([a, b].map(({ page }) => setUpSync(page, server.url)))

  await a.page.getByRole('button', { name: 'Import Document' }).click()
  await expect.poll(() => libraryOf(a).list('file.json')).toHaveLength(3)
  await chooseInMenu(a.page, PAPER, 'Tags')
  await a.page.locator('input:focus').fill('optics')
  await a.page.keyboard.press('Enter')
  await expect.poll(() => libraryOf(a).list('tags.json')).toHaveLength(1)
  await a.page.keyboard.press('Escape')
  await card(a.page, PAPER).click()
  await highlight(a.page, 1)
  await a.page.getByRole('tab', { name: 'Notes' }).click()
  await a.page.getByLabel('Editor area, start typing to edit').pressSequentially('Thought of A')
  await syncByButton(a.page)

  await syncByButton(b.page)
  await chooseInMenu(b.page, 'Junk', 'Delete')
  await chooseInMenu(b.page, PAPER, 'Rename')
  await b.page.getByRole('textbox', { name: 'Rename' }).fill('Renamed by B')
  await b.page.keyboard.press('Enter')
  // The path is relative to the library, so it serves for the edit on B here and for the check on
  // A at the end.
  const draft = String(
    libraryOf(b)
      .list('file.json')
      .find(({ name }) => name === 'Draft')?.path,
  )
  await b.page.evaluate(
    (path) => SIVU.file.saveExtFile(path, { fileName: '', ext: 'md', data: '# Words of B' }, true),
    join(libraryOf(b).path, draft),
  )
  await b.page.getByRole('link', { name: 'Notes' }).click()
  await b.page.getByText('Thought of A').first().waitFor()
  await b.page.getByRole('link', { name: 'Home' }).click()
  await b.page.setViewportSize({ width: 1920, height: 950 }) // The annotations leave no room for the settings otherwise.
  await card(b.page, 'Renamed by B').click()
  await b.page.getByRole('button', { name: 'Annotate', exact: true }).click()
  await expect.poll(() => marks(b.page).count()).toBe(1)

  // A has not yet fetched the changes of B, so from here both sides hold something the other
  // lacks.
  await highlight(a.page, 3)
  // B first uploads its changes, A then fetches them and uploads the second highlight, and B needs
  // another sync to receive that.
  for (const { page } of [b, a, b]) await syncByButton(page)
  await expect.poll(() => marks(b.page).count()).toBe(2)
  await a.page.getByRole('link', { name: 'Home' }).click()
  await card(a.page, 'Renamed by B').waitFor()
  await b.page.getByRole('link', { name: 'Home' }).click()
  await b.page.getByRole('button', { name: 'View All' }).click()
  await b.page.getByRole('row', { name: 'Renamed by B' }).getByText('optics').waitFor()
  expect(libraryOf(a).text(draft)).toBe('# Words of B')
  expect(libraryOf(a).list('trash.json')).toMatchObject([{ name: 'Junk' }])
  expect(libraryOf(a).list('file.json')).toHaveLength(2)
  // Beyond the single checks, both libraries must hold the same contents.
  expect(libraryOf(b).contents()).toEqual(libraryOf(a).contents())

  // Both apps are stopped first, so nothing is added to their output or files during the search
  // for the password.
  await Promise.all([a.stop(), b.stop()])
  expect(a.output + b.output).not.toContain(account.password)
  expect(
    [a.userData, b.userData, server.files].flatMap((folder) => filesHolding(account.password, folder)),
  ).toEqual([])
})

/**
 * These helpers may stand below the test, because its body runs after the whole module has been
 * loaded.
 */
const libraryOf = ({ userData }: RunningApp) => new Folder(join(userData, 'Sivu.library'))

const card = (page: Page, name: string) => page.getByRole('article').filter({ hasText: name }).last()

const marks = (page: Page) => page.locator('[data-sidebar-annotation-id]')

/**
 * Waits until the menu is gone, so the next step cannot meet its entries.
 */
async function chooseInMenu(page: Page, name: string, entry: string) {
  await card(page, name).hover()
  await card(page, name).locator('[aria-haspopup="menu"]').click()
  await page.getByRole('menuitem', { name: entry, exact: true }).click()
  await page.getByRole('menu').waitFor({ state: 'hidden' })
}

const highlight = (page: Page, line: number) =>
  highlightLine(page.frameLocator('iframe').getByText(`Front matter line ${line}:`).first())
