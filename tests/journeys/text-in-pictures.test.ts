// Recognising the text of pictures.
import { resolve } from 'node:path'
import { expect, test } from 'vitest'
import { startApp } from '../app'
import { settledBox } from '../settled-box'

const read = { timeout: 90_000 } // Recognition takes seconds on a busy machine.

test('an annotated area of a scanned page is found by the text in it', async () => {
  // The picture in the file is rotated, and the page turns it upright.
  const { page } = await startApp({ dialogs: [[resolve('tests/fixtures/scan.pdf')]] })
  await page.getByRole('button', { name: 'Import Document' }).click()
  const sheet = page.frameLocator('iframe').locator('.page canvas').first()
  await page.getByRole('button', { name: 'Annotate' }).click()
  await page.locator('.top-bar').getByRole('button', { name: 'Screenshot', exact: true }).click()
  const box = await settledBox(sheet)
  // Drags from 5% to 95% of the sheet in both directions, so that nearly the whole page is in the
  // area. The steps between send several moves, as a hand would.
  await page.mouse.move(box.x + box.width * 0.05, box.y + box.height * 0.05)
  await page.mouse.down()
  await page.mouse.move(box.x + box.width * 0.95, box.y + box.height * 0.95, { steps: 5 })
  await page.mouse.up()

  const annotations = page.getByRole('listbox', { name: 'Annotate' }).getByRole('option')
  const search = page.getByPlaceholder('Search annotations')
  // The search can find the text only once it has been recognised, so this comes first.
  await annotations.filter({ hasText: 'The old lighthouse keeper' }).waitFor(read)
  // There is just one annotation, so a count of 1 would also hold if the search did nothing.
  // Emptying the list first rules that out, and then an English and a Chinese phrase must each
  // bring it back.
  await search.fill('nowhere to be read')
  await expect.poll(() => annotations.count()).toBe(0)
  for (const text of ['a letter every evening (in pencil)', '识别之后才能搜索']) {
    await search.fill(text)
    await expect.poll(() => annotations.count()).toBe(1)
  }
})
