// Copying the text of a whole page, from the text layer or by recognition, and converting a paper to Markdown.
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { startApp } from '../app'
import { fixturePdf } from '../pdf-library'
import { ENGINE_WAIT, openDocument } from '../pdf-translating'

/** Returns the lines that reach the clipboard. */
async function extractFirstPage(page: Page) {
  // The known text makes a new copy recognisable. Without it, a second extraction with the same
  // result could not be told from the old content of the clipboard.
  await page.evaluate(() => SIVU.copyToClipboard('nothing'))
  const sheet = page.frameLocator('iframe').locator('.page:has(canvas)').first()
  await sheet.click({ button: 'right', position: { x: 10, y: 10 } })
  await page.getByRole('menuitem', { name: 'Extract Page Content' }).click()
  const clipboard = () => page.evaluate(() => navigator.clipboard.readText())
  // Recognition can take far longer than a usual poll allows, hence the engine's own limit.
  await expect.poll(clipboard, ENGINE_WAIT).not.toBe('nothing')
  return (await clipboard()).split('\n')
}

test('two columns are copied as paragraphs in reading order, and the toolbar converts the paper', async () => {
  const app = await startApp({ documents: [fixturePdf('paper')], builtinPlugins: 'real' })
  const { page } = app
  await openDocument(page, 'paper')
  const paragraphs = await extractFirstPage(page)
  const headings = ['On Following References', '1. Introduction', '2. Method', '2.1. Participants']
  // filter keeps order and repetitions. Each heading must therefore be a line of its own, appear
  // once, and come in this order.
  expect(paragraphs.filter((text) => headings.includes(text))).toEqual(headings)
  // The line right after the heading must be the whole paragraph: ^ and $ fix its first and last
  // words, and the dots allow no line break between them.
  expect(paragraphs[paragraphs.indexOf('1. Introduction') + 1]).toMatch(
    /^On the screen this corresponds to a representation of the destination .* by a corresponding entry\.$/,
  )
  // Copying again must give the same lines, whatever the first time has left behind.
  expect(await extractFirstPage(page)).toEqual(paragraphs)

  await page.getByRole('button', { name: 'to Markdown', exact: true }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Convert to Markdown' }).click()
  // The progress bar must be seen before the result is awaited. It shows that the dialog has
  // handed the conversion to the toolbar, whose button returns at the end.
  await page.locator('.top-bar').getByRole('progressbar').waitFor()
  await expect
    .poll(() => app.readJson('Sivu.library/file.json'), ENGINE_WAIT)
    .toMatchObject([{ parseData: { mdPath: expect.any(String) } }])
  await page.getByRole('button', { name: 'to Markdown', exact: true }).waitFor()
})

test('a scan is recognised only once, even after a restart', async () => {
  const first = await startApp({ documents: [fixturePdf('scan')] })
  await openDocument(first.page, 'scan')
  const paragraphs = await extractFirstPage(first.page)
  // The page has English and Chinese text, and both must be recognised, in this order.
  expect(paragraphs.join('\n')).toMatch(/The old lighthouse keeper[\s\S]*扫描的书页没有文字/)
  expect(await extractFirstPage(first.page)).toEqual(paragraphs)
  // The stored file is changed only after the app has ended, so that it can neither write over the
  // change nor answer from memory.
  await first.stop()

  // A word that is not on the page shows that the stored result is used.
  const stored = join(first.userData, 'Sivu.library/pdf/scan/ocrContents.json')
  writeFileSync(stored, readFileSync(stored, 'utf8').replaceAll('lighthouse', 'windmill'))
  // The second start gets the same user data and no documents, so it finds the library with the
  // changed text.
  const { page } = await startApp({ userData: first.userData })
  await openDocument(page, 'scan')
  expect((await extractFirstPage(page)).join('\n')).toContain('The old windmill keeper')
})
