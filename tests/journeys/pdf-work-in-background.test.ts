// Translations and conversions that end while another tab is open, and what the reader does with their results.
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { PDFDocument } from '@cantoo/pdf-lib'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { shareApp } from '../app'
import { fixturePdf } from '../pdf-library'
import {
  addService,
  ENGINE_WAIT,
  highlight,
  openDocument,
  shownPages,
  startTranslation,
} from '../pdf-translating'
import { startChatService } from '../stand-ins/start-chat-service'

/**
 * The folder is made while the module loads, because the path in it is handed to the shared app as
 * the answer to its file dialog.
 */
const folder = mkdtempSync(join(tmpdir(), 'sivu-exports-'))
const exported = join(folder, 'marked.pdf')
const app = shareApp({ documents: [fixturePdf('paper')], builtinPlugins: 'real', dialogs: [exported] })
let service: Awaited<ReturnType<typeof startChatService>>

// The service must run before its address can be entered, and the tests below all start from the
// opened document.
beforeAll(async () => {
  service = await startChatService()
  await addService(app().page, 'My Service', service.url, 'chinese')
  await openDocument(app().page, 'paper')
})
afterAll(() => {
  service.stop()
  rmSync(folder, { recursive: true })
})

test('a translation that ends while another tab is open is shown on return, at the same page', async () => {
  const { page } = app()
  // The bilingual file puts each translated page after its source page, so page 2 becomes page 2 *
  // 2 - 1 = 3. This is the number expected at the end.
  await page.getByRole('textbox', { name: 'Page number' }).fill('2')
  await page.keyboard.press('Enter')
  await expect.poll(() => shownPages(page)).toMatchObject({ pageNumber: 2 })
  await startTranslation(page)
  // The tab is left while the translation is running, so its result arrives when the document is
  // out of sight.
  await page.getByRole('tab', { name: 'Home' }).click()
  await page.getByText('Translation successful').waitFor(ENGINE_WAIT)
  await page.getByRole('tab', { name: 'paper' }).click()
  await expect.poll(() => shownPages(page)).toMatchObject({ mode: 'bilingual', spreadMode: 1 })
  // The last line of the page before can still be in sight, so only the field tells which page is read.
  await expect.poll(() => page.getByRole('textbox', { name: 'Page number' }).inputValue()).toBe('3')
})

test('a mark on the translation is exported with the bilingual file', async () => {
  const { page } = app()
  // Page 4 of the bilingual file is the translation of page 2, hence the Chinese word.
  await highlight(page, 4, '图书馆')
  await page.getByRole('button', { name: 'Export PDF' }).click()
  await page.getByText('Exported', { exact: true }).waitFor()
  // The call throws if qpdf ends with an error, which fails the test. The program has to be
  // installed for this.
  execFileSync('qpdf', ['--check', exported])
  const pages = (await PDFDocument.load(readFileSync(exported))).getPages()
  // A page without marks may have no list at all. The entries can be references, so each is looked
  // up before its text is searched for the type.
  const isMarked = pages.map(({ node }) =>
    (node.Annots()?.asArray() ?? []).some((mark) => String(node.context.lookup(mark)).includes('/Highlight')),
  )
  // Only the fourth page has the highlight, so the mark was not put on the source page or any
  // other.
  expect(isMarked).toEqual([false, false, false, true, false, false])
})

test('the menu of a mark translates its text', async () => {
  const { page } = app()
  // This is the mark that the previous test has made.
  const card = page.locator('[data-sidebar-annotation-id]')
  // The button could hide a list that is already open, so it is pressed only when the card is not
  // in sight. The check does not wait.
  if (!(await card.isVisible()))
    await page.locator('.top-bar').getByRole('button', { name: 'Annotate', exact: true }).click()
  await card.hover()
  await card.getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Translate' }).click()
  // The translation opens in a window of its own. The list of windows is searched at each call,
  // since it appears only after a while.
  const findWindow = () =>
    app()
      .pages()
      .find((one) => one.url().endsWith('translate.html'))
  await expect.poll(findWindow).toBeDefined()
  await findWindow()?.getByRole('region', { name: 'Translated' }).getByText('图书').waitFor()
  await findWindow()?.close()
})

test('a failed conversion shows the reason, and the next one shows its text', async () => {
  const { page, userData } = app()
  const path = join(userData, 'Sivu.library/pdf/paper/paper.pdf')
  // The bytes are kept to repair the document after the failure.
  const pdf = readFileSync(path)
  const convert = async () => {
    await page.getByRole('button', { name: 'to Markdown', exact: true }).click()
    await page.getByRole('dialog').getByRole('button', { name: 'Convert to Markdown' }).click()
  }
  // The stored file is overwritten while the document is open, so the conversion has to notice the
  // damage by itself.
  writeFileSync(path, 'no PDF')
  await convert()
  const notice = page.getByRole('alert').filter({ hasText: 'Markdown conversion failed' })
  await notice.getByText('paper is damaged').waitFor(ENGINE_WAIT)
  // The real PDF is put back before the second attempt. The Arabic translation in the next test
  // needs the text that this attempt yields.
  writeFileSync(path, pdf)
  await convert()
  // The side panel was hidden, because two pages and the annotations left no room for it.
  await page.locator('#ai-sidebar:not([inert]) .markdown-block').first().waitFor(ENGINE_WAIT)
})

test('an Arabic translation of the converted text runs from right to left', async () => {
  const { page } = app()
  const pane = page.getByRole('tabpanel', { name: 'MD File' })
  // Two buttons have the same name: the one in the pane opens the dialog, and the one in the
  // dialog starts the translation.
  await pane.getByRole('button', { name: 'Translate', exact: true }).click()
  const panel = page.getByRole('dialog')
  await panel.getByRole('combobox', { name: 'Target Language' }).click()
  // The option is sought in the whole page, not only in the dialog.
  await page.getByRole('option', { name: 'Arabic' }).click()
  await panel.getByRole('button', { name: 'Translate', exact: true }).click()
  const paragraph = pane.locator('.markdown-block__translation:lang(ar) p').first()
  await paragraph.waitFor()
  // The computed style counts whatever sets the direction, be it an attribute or a style sheet.
  expect(await paragraph.evaluate((element) => getComputedStyle(element).direction)).toBe('rtl')
})
