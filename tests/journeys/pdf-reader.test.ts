// Opening a PDF that is damaged, or whose side files are.

import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { startApp } from '../app'
import { fixturePdf } from '../pdf-library'

/**
 * The array and its object are never closed, so parsing this as JSON throws.
 */
const DAMAGED = '[{"id": "A", '

test('a PDF with damaged side files opens where it was left, and the files are not overwritten', async () => {
  const app = await startApp({ documents: [fixturePdf('geometry')] })
  const { page } = app
  const pages = page.frameLocator('iframe')
  const pageNumber = page.getByRole('textbox', { name: 'Page number' })
  await page.getByRole('article').click()
  await pages.getByText('Front matter line 1:').first().waitFor()
  // The field takes the label of a page, here one of the appendix, and not only a plain number.
  await pageNumber.fill('A-1')
  await pageNumber.press('Enter')
  // The comma belongs to the search: without it, "Appendix row 1" would also be found in a row 10
  // or 12.
  await pages.getByText('Appendix row 1,').first().waitFor()
  await page.getByRole('button', { name: 'Close tab' }).click()

  const documents = join(app.userData, 'Sivu.library/pdf')
  // The library has one document, so the first folder is its own.
  const beside = (part: string) => join(documents, readdirSync(documents)[0] as string, part)
  // The files are damaged between closing and opening, so the reader has to read them afresh.
  for (const part of ['annotations', 'translates', 'ocrContents'])
    writeFileSync(beside(`${part}.json`), DAMAGED)
  await page.getByRole('article').click()
  await page.getByText('Annotations could not be read').waitFor()
  await pages.getByText('Appendix row 1,').first().waitFor()
  // The place must come from somewhere other than the three damaged files.
  await expect.poll(() => pageNumber.inputValue()).toBe('A-1')
  const highlighter = page.getByRole('button', {
    name: 'Select text to automatically highlight',
    exact: true,
  })
  // While the annotations cannot be read, no new mark may be made, since saving it would replace
  // the file and whatever could still be rescued from it.
  expect(await highlighter.isDisabled()).toBe(true)
  await page.getByRole('button', { name: 'Close tab' }).click()
  await page.close()
  // The comparison waits for the end of the app, so that anything written on closing the tab or on
  // quitting would be noticed.
  await app.ended
  expect(readFileSync(beside('annotations.json'), 'utf8')).toBe(DAMAGED)
})

test('nothing can be asked about a damaged PDF, and it opens once its file has been replaced', async () => {
  const { name, pdf } = fixturePdf('geometry')
  // Only the first 20 bytes are stored. subarray leaves the buffer itself as it is, so the
  // complete file can be written later.
  const { page, userData } = await startApp({ documents: [{ name, pdf: pdf.subarray(0, 20) }] })
  const summary = page.getByRole('button', { name: 'Summary' })
  await page.getByRole('article').click()
  await page.getByRole('alert').getByText('This file is damaged or not a PDF').waitFor()
  expect(await summary.count()).toBe(0)

  // The file is replaced while the message is shown. Retry must read it from disk again without a
  // restart.
  writeFileSync(join(userData, `Sivu.library/pdf/${name}/${name}.pdf`), pdf)
  await page.getByRole('button', { name: 'Retry' }).click()
  await page.frameLocator('iframe').getByText('Front matter line 1:').first().waitFor()
  await summary.waitFor()
})
