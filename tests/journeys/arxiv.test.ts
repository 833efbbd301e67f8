// Browsing arXiv, with a stand-in that refuses requests which break the terms of use.
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { startApp } from '../app'
import { paperId, startArxiv } from '../stand-ins/arxiv'
import { storesOf } from '../window-stores'

async function openArxiv() {
  const arxiv = await startArxiv()
  onTestFinished(arxiv.stop)
  const env = { SIVU_ARXIV_URL: arxiv.url }
  const app = await startApp({ env, documents: [] })
  expect(arxiv.queries).toEqual([])
  await app.page.getByRole('link', { name: 'Arxiv' }).click()
  await paperRow(app.page, 1).waitFor()
  return { arxiv, app, env, page: app.page }
}

/**
 * The colon keeps the numbers apart, since names are matched by part of their text: “Paper 1”
 * would also find “Paper 10:”, but “Paper 1:” does not.
 */
const paperRow = (page: Page, number: number) => page.getByRole('row', { name: `Paper ${number}:` })
const notice = (page: Page, text: string) => page.getByRole('alert').filter({ hasText: text })

async function search(page: Page, text: string) {
  await page.getByPlaceholder('Enter search terms').fill(text)
  await page.keyboard.press('Enter')
}

test('the list scrolls to 100 papers, is searched, and stays when arXiv refuses a request', async () => {
  const { arxiv, page } = await openArxiv()
  /** Scrolls on after each request, since the end of the list has then moved. Three seconds lie between two requests. */
  async function scrollUntil(last: ReturnType<typeof paperRow>) {
    // The wheel acts on whatever lies under the mouse, so the pointer has to be over the list
    // first.
    await page.mouse.move(700, 400)
    const scroll = async () => {
      await page.mouse.wheel(0, 10_000)
      return last.count()
    }
    // `poll` calls `scroll` again until exactly one element matches, so each attempt also turns
    // the wheel once more.
    await expect.poll(scroll).toBe(1)
  }
  // Either count will do, because a turn of the wheel may already have fetched the next 20 papers
  // when the count is read. What is left is loaded in the card view.
  await scrollUntil(page.getByText(/^Count (80|100)$/))
  await page.getByRole('img', { name: 'Cards' }).click()
  await scrollUntil(page.getByRole('heading', { name: 'Paper 100:' }))
  // Scrolls on past paper 100. A further request would show up in the list of queries below, which
  // ends at start 80.
  await page.mouse.wheel(0, 10_000)
  await page.getByRole('img', { name: 'Table' }).click()

  await search(page, 'C++, R&D')
  await page.getByText('Count 20').waitFor()
  await paperRow(page, 6).waitFor()
  // Five requests of 20 papers make 100. In the search, the comma separates two terms that are
  // joined with AND. Plus and ampersand must arrive intact: unencoded in a URL, the plus would be
  // read as a space and the ampersand would end the parameter.
  expect(arxiv.queries.map((query) => [query.get('search_query'), query.get('start')])).toEqual([
    ...['0', '20', '40', '60', '80'].map((start) => ['cat:cs.AI', start]),
    ['cat:cs.AI AND all:C++ AND all:R&D', '0'],
  ])

  arxiv.refuseNext({ status: 503, retryAfterSeconds: 5 })
  await search(page, 'Footnotes')
  await notice(page, 'arXiv is busy (HTTP 503)').waitFor()
  await page.getByRole('combobox', { name: 'Search in' }).click()
  await page.getByRole('option', { name: 'ID' }).click()
  await search(page, '12x')
  await notice(page, 'incorrect id format for 12x').waitFor()
  // Row 6 comes from the search before the two failures, so neither the refusal nor the bad id has
  // emptied the list.
  await paperRow(page, 6).waitFor()
  expect(arxiv.violations).toEqual([])
})

test('papers are starred and downloaded into a folder, and the favourites are shown without a network', async () => {
  const { arxiv, app, env, page } = await openArxiv()
  const stores = await storesOf(page)
  await page.getByRole('region', { name: 'Folder', exact: true }).hover()
  await page.getByRole('button', { name: 'New Folder' }).click()
  const pickFolder = () => page.getByRole('dialog', { name: 'Download' }).getByText('Untitled').click()
  // The faults have to be set before the downloads start. Paper 2 gets none and is the one that
  // succeeds.
  arxiv.pdfFaults.set(paperId(3), 'stall').set(paperId(4), 'waiting page')

  await paperRow(page, 1).getByRole('button', { name: 'Add to Favorites' }).click()
  for (const number of [2, 3]) await paperRow(page, number).getByRole('checkbox').click()
  await page.getByRole('toolbar').getByRole('button', { name: 'Download' }).click()
  await pickFolder()
  await notice(page, 'Download complete').waitFor()
  // Paper 2 is complete while paper 3 stands at 50%, so a stalled download does not hold up the
  // other one.
  await paperRow(page, 3).getByText('50%').waitFor()
  await paperRow(page, 4).getByRole('button', { name: 'Download' }).click()
  await pickFolder()
  await paperRow(page, 4).getByRole('button', { name: 'Download Again' }).waitFor()
  await paperRow(page, 3).getByRole('button', { name: 'Add to Favorites' }).click()
  await paperRow(page, 3).getByRole('button', { name: 'Cancel Download' }).click()
  // Without `exact`, “Download Again” would match as well.
  await paperRow(page, 3).getByRole('button', { name: 'Download', exact: true }).waitFor()

  const name = 'Paper 2: Footnotes as a Training Signal'
  const folderId = await stores.evaluate(({ workspaceStore }) => workspaceStore.allFolderList[0]?.folderId)
  // `toMatchObject` also compares the length of an array. The library may therefore hold paper 2
  // alone, with nothing from the cancelled paper 3 or from the waiting page sent for paper 4.
  await expect.poll(() => app.readJson('Sivu.library/file.json')).toMatchObject([{ name, folderId }])
  await page.getByRole('link', { name: 'Home' }).click()
  await page.getByRole('main').getByText(name).filter({ visible: true }).first().click()
  await page
    .frameLocator('#reader-containers [data-shown] iframe')
    .locator('.textLayer span')
    .first()
    .waitFor()
  expect(arxiv.violations).toEqual([])

  await app.stop()
  // `env` still names this address, so the restarted app finds nobody there. `stop` runs once more
  // when the test finishes and has to bear a second call.
  arxiv.stop()
  const again = await startApp({ env, userData: app.userData })
  await again.page.getByRole('link', { name: 'Arxiv' }).click()
  await notice(again.page, "arXiv can't be reached").waitFor()
  await again.page.getByRole('button', { name: 'Favorites only' }).click()
  // The three are papers 1 and 3, which were starred, and paper 2, which was only downloaded but
  // is stored with `isFavorate` set.
  await again.page.getByText('Count 3').waitFor()
  await paperRow(again.page, 2).getByRole('button', { name: 'Download Again' }).waitFor()
  await paperRow(again.page, 3).getByRole('button', { name: 'Download', exact: true }).waitFor()

  for (const number of [1, 3]) await paperRow(again.page, number).getByRole('checkbox').click()
  await again.page.getByRole('toolbar').getByRole('button', { name: 'Delete' }).click()
  // The list is read until the deletion has reached the disk. Paper 2 must be the only entry left.
  await expect
    .poll(() => again.readJson('Sivu.library/arxivData.json'))
    .toMatchObject([{ arxivId: paperId(2), downloadStatus: 'downloaded', progress: 100, isFavorate: true }])
})
