// The cards of documents on the home page, and the actions in their menus.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { startApp } from '../app'

const sources = mkdtempSync(join(tmpdir(), 'sivu-home-'))
afterAll(() => rmSync(sources, { recursive: true }))
const source = (name: string) => {
  writeFileSync(join(sources, name), `# ${name}`)
  return join(sources, name)
}

test('imported documents are found, renamed, starred, put into a folder and deleted from their cards', async () => {
  const app = await startApp({ dialogs: [['Lenses.md', 'Whales.md', 'Waste.md'].map(source)] })
  const { page } = app
  // The text may stand anywhere in the card, so the names in this test are chosen not to contain
  // one another.
  const card = (name: string) => page.getByRole('article').filter({ hasText: name })
  const choose = async (name: string, action: string) => {
    await card(name).hover()
    await card(name).getByRole('button', { name: 'More' }).click()
    await page.getByRole('menuitem', { name: action }).click()
    // The menu has to be gone before the next step, or the next click or key could still meet the
    // closing menu.
    await page.getByRole('menu').waitFor({ state: 'hidden' })
  }
  await page.getByRole('button', { name: 'Import Document' }).click()
  await card('Waste').waitFor()

  await page.keyboard.press('Control+f')
  // The capitals show that the search ignores case: "LENS" leaves one of the three cards, Lenses.
  await page.keyboard.type('LENS')
  await expect.poll(() => page.getByRole('article').count()).toBe(1)
  await choose('Lenses', 'Rename')
  await page.keyboard.type('Optics')
  await page.keyboard.press('Enter')
  // Renaming happens on the card, so neither the click on the menu nor the Enter key may have
  // opened the document in a tab.
  expect(await page.getByRole('button', { name: 'Close tab' }).count()).toBe(0)
  // Waste and Whales are hidden while the search is active, so it is cleared before their menus
  // are needed.
  await page.getByPlaceholder('Search files...').fill('')
  await choose('Optics', 'Add to Favorites')
  await choose('Waste', 'Delete')

  await page.getByRole('region', { name: 'Folder' }).hover()
  await page.getByRole('button', { name: 'New Folder' }).click()
  await choose('Whales', 'Move to')
  await page.getByRole('dialog').getByRole('treeitem', { name: 'Untitled' }).click()
  await page.getByRole('treeitem', { name: 'Untitled' }).click()
  await expect
    .poll(() => page.getByRole('article').allInnerTexts())
    .toEqual([expect.stringMatching(/^Whales/)])

  // The id of the folder is created while the test runs, so any text that is not empty will do.
  // `isFavorate` is the key as it is stored.
  await expect
    .poll(() => app.readJson('Sivu.library/file.json'))
    .toEqual(
      expect.arrayContaining([
        expect.objectContaining({ name: 'Whales', folderId: expect.stringMatching(/./) }),
        expect.objectContaining({ name: 'Optics', isFavorate: true }),
      ]),
    )
})
