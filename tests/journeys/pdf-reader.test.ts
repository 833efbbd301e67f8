// Opening a PDF whose side files are damaged.

import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { startApp } from '../app'
import { fixturePdf } from '../pdf-library'

const DAMAGED = '[{"id": "A", '

test('a PDF with damaged side files opens where it was left, and the files are not overwritten', async () => {
  const app = await startApp({ documents: [fixturePdf('geometry')] })
  const { page } = app
  const pages = page.frameLocator('iframe')
  const pageNumber = page.getByRole('textbox', { name: 'Page number' })
  await page.getByRole('article').click()
  await pages.getByText('Front matter line 1:').first().waitFor()
  await pageNumber.fill('A-1')
  await pageNumber.press('Enter')
  await pages.getByText('Appendix row 1,').first().waitFor()
  await page.getByRole('button', { name: 'Close tab' }).click()

  const documents = join(app.userData, 'Sivu.library/pdf')
  const beside = (part: string) => join(documents, readdirSync(documents)[0] as string, part)
  for (const part of ['annotations', 'translates', 'ocrContents'])
    writeFileSync(beside(`${part}.json`), DAMAGED)
  await page.getByRole('article').click()
  await page.getByText('Annotations could not be read').waitFor()
  await pages.getByText('Appendix row 1,').first().waitFor()
  await expect.poll(() => pageNumber.inputValue()).toBe('A-1')
  const highlighter = page.getByRole('button', {
    name: 'Select text to automatically highlight',
    exact: true,
  })
  expect(await highlighter.isDisabled()).toBe(true)
  await page.getByRole('button', { name: 'Close tab' }).click()
  expect(readFileSync(beside('annotations.json'), 'utf8')).toBe(DAMAGED)
})
