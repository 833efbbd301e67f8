// Translating a paper with the real engine, and reading it in the three modes.
import { execFileSync } from 'node:child_process'
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { AnnotationRecord } from '../../base/pdf/types'
import { startApp } from '../app'
import { fixturePdf } from '../pdf-library'
import {
  addService,
  chooseMode,
  ENGINE_WAIT,
  highlight,
  openDocument,
  openHistory,
  openTranslatePanel,
  shownPages,
} from '../pdf-translating'
import { settledBox } from '../settled-box'
import { startChatService } from '../stand-ins/start-chat-service'

const FOLDER = 'Sivu.library/pdf/paper'

test('a paper is translated, marked in each mode, exported, and its translation deleted', async () => {
  const service = await startChatService()
  const exports = mkdtempSync(join(tmpdir(), 'sivu-exports-'))
  // Registered before the app starts, so the service and the folder are removed even if the test
  // fails halfway.
  onTestFinished(() => {
    service.stop()
    rmSync(exports, { recursive: true })
  })
  let app = await startApp({ documents: [fixturePdf('paper')], builtinPlugins: 'real' })
  let { page } = app
  // The function reads the variable page at each call. After the restart it follows the new
  // window, provided that page is assigned again.
  const shown = () => expect.poll(() => shownPages(page), ENGINE_WAIT)
  await addService(page, 'My Service', service.url, 'chinese')
  await openDocument(page, 'paper')
  await page.getByRole('textbox', { name: 'Page number' }).fill('2')
  await page.keyboard.press('Enter')
  await shown().toMatchObject({ pageNumber: 2 })

  const panel = await openTranslatePanel(page)
  await panel.getByRole('button', { name: 'AI Extract Terms' }).click()
  // The terms must have arrived before the translation starts, or it would run without them.
  await expect
    .poll(() => panel.getByRole('textbox', { name: 'Terminology' }).inputValue(), ENGINE_WAIT)
    .toContain('=>')
  await panel.getByRole('button', { name: 'Translate', exact: true }).click()
  // Each of the 3 pages is followed by its translation, which gives 6, two side by side. The
  // reader was on page 2, whose pair is 3 and 4, so the page number becomes 3.
  await shown().toMatchObject({ mode: 'bilingual', pagesCount: 6, spreadMode: 1, pageNumber: 3 })
  const pageBox = (number: number) =>
    settledBox(page.frameLocator('iframe').locator(`.page[data-page-number="${number}"]`))
  await expect.poll(async () => (await pageBox(4)).width).toBeGreaterThanOrEqual(480)
  // The original and its translation must stand at the same height, or they would not be side by
  // side.
  expect((await pageBox(4)).y).toBe((await pageBox(3)).y)

  // Page 4 is the translation of page 2, so this mark belongs to the bilingual document.
  await highlight(page, 4, '图书馆')
  await page.getByRole('button', { name: 'Search', exact: true }).click()
  await page.locator('.find-popup input').first().fill('Table 1: Returns')
  await page.locator('.find-popup').getByText('1 / 1').waitFor()
  await chooseMode(page, 'Translated') // The find bar does not cover the switch.
  await page.getByRole('button', { name: 'Search', exact: true }).click()
  await shown().toMatchObject({ mode: 'translated', pagesCount: 3, spreadMode: 0 })
  // The way back is counted too: the pair 3 and 4 is page 2 again in a document of 3 pages.
  await expect.poll(() => page.getByRole('textbox', { name: 'Page number' }).inputValue()).toBe('2')
  await highlight(page, 3, '图书馆')
  await chooseMode(page, 'Original')
  await shown().toMatchObject({ mode: 'original', pagesCount: 3 })
  await highlight(page, 1, 'On the screen this')
  const marks = () => app.readJson(`${FOLDER}/annotations.json`) as AnnotationRecord[]
  // The handlers for leaving the page run on this kind of closing, and the marks are read only
  // after the app has ended. One mark from each mode must be there.
  await app.page.close({ runBeforeUnload: true })
  await app.ended
  expect(marks()).toHaveLength(3)

  // The keys are the names in the export menu. The values answer the save dialogs in the same
  // order in which the loop below exports, so the two must not be sorted differently.
  const files = { Bilingual: join(exports, 'dual.pdf'), Translated: join(exports, 'single.pdf') }
  app = await startApp({ userData: app.userData, builtinPlugins: 'real', dialogs: Object.values(files) })
  page = app.page
  const follow = async (dualView: boolean | undefined) => {
    // true stands for a mark in the bilingual document, false for one in the translated document,
    // and a mark on the original has no value. The comparison is strict, so undefined does not
    // find the false one.
    const mark = marks().find((record) => record.dualView === dualView)
    await app.startAgain(
      `sivu://#/sivu/pdf-reader/paper?annotationId=${mark?.id}&fileId=paper&workspaceId=bench`,
    )
    return page.locator(`[data-sidebar-annotation-id="${mark?.id}"][aria-selected="true"]`)
  }
  for (const [dualView, mode] of [
    [true, 'bilingual'],
    [false, 'translated'],
    [undefined, 'original'],
  ] as const) {
    // Following a link must select the mark and also switch to the mode in which it was made, as
    // each step starts in another mode.
    await (await follow(dualView)).waitFor()
    await shown().toMatchObject({ mode })
  }

  await chooseMode(page, 'Translated')
  await (await openTranslatePanel(page)).getByRole('button', { name: 'Show Original' }).click()
  await shown().toMatchObject({ mode: 'original', pagesCount: 3 })
  // The translation opens bilingually from the history, even though the translated mode was the
  // last one chosen.
  await (await openHistory(page)).getByRole('button', { name: 'View' }).click()
  await shown().toMatchObject({ mode: 'bilingual', pagesCount: 6 })
  const row = await openHistory(page)
  for (const [mode, path] of Object.entries(files)) {
    await row.getByRole('button', { name: 'Export' }).click()
    await page.getByRole('menuitem', { name: mode }).click()
    await expect.poll(() => existsSync(path)).toBe(true)
    // execFileSync throws if the program reports an error, so a malformed file fails the test.
    // Both qpdf and pdftotext must be installed.
    execFileSync('qpdf', ['--check', path])
    const text = execFileSync('pdftotext', [path, '-'], { encoding: 'utf8' })
    // Both exports contain the translation. The English sentence may be only in the bilingual one,
    // so [true, false] is expected for the other.
    expect([text.includes('图书馆'), text.includes('Every interruption')]).toEqual([
      true,
      mode === 'Bilingual',
    ])
  }

  // The folder of the translation is named in the marks made on it. If no mark had an id, the name
  // '?' would lead to a folder that does not exist, and the next check would fail.
  const folder = join(
    app.userData,
    FOLDER,
    marks().find(({ translateId }) => translateId)?.translateId ?? '?',
  )
  expect(existsSync(folder)).toBe(true)
  await row.getByRole('button', { name: 'Delete' }).click()
  // The translation panel is a dialog as well. The one that asks for confirmation is told from it
  // by the missing word Terminology.
  await page
    .getByRole('dialog')
    .filter({ hasNotText: 'Terminology' })
    .getByRole('button', { name: 'Delete' })
    .click()
  await expect.poll(() => existsSync(folder)).toBe(false)
  expect(app.readJson(`${FOLDER}/translates.json`)).toEqual([])
  await shown().toMatchObject({ mode: undefined, pagesCount: 3, spreadMode: 0 })
  // The mark made on page 3 of the translation outlives it. Its link must still lead to that page,
  // now in the original.
  await follow(false)
  await expect.poll(() => page.getByRole('textbox', { name: 'Page number' }).inputValue()).toBe('3')
})

test('pages translated before stay when others follow, also after a restart, and nobody pays for them twice unasked', async () => {
  const service = await startChatService()
  onTestFinished(() => void service.stop())
  let app = await startApp({ documents: [fixturePdf('paper')], builtinPlugins: 'real' })
  // It reads app.page at each call, so it keeps working when app is replaced after the restart.
  const shown = () => expect.poll(() => shownPages(app.page), ENGINE_WAIT)
  const translatePages = async (pages: string) => {
    const panel = await openTranslatePanel(app.page)
    await panel.getByRole('textbox', { name: 'Page Selection' }).fill(pages)
    await panel.getByRole('button', { name: 'Translate', exact: true }).click()
  }
  await addService(app.page, 'My Service', service.url, 'chinese')
  await openDocument(app.page, 'paper')
  await shown().toMatchObject({ mode: undefined, pagesCount: 3 })
  await translatePages('1')
  // Only page 1 is translated, yet the document has all 6 pages.
  await shown().toMatchObject({ mode: 'bilingual', pagesCount: 6 })
  await chooseMode(app.page, 'Original')

  await app.page.close({ runBeforeUnload: true })
  await app.ended
  app = await startApp({ userData: app.userData, builtinPlugins: 'real' })
  await openDocument(app.page, 'paper')
  // The mode chosen before the restart is kept, although a translation exists.
  await shown().toMatchObject({ mode: 'original', pagesCount: 3 })
  await translatePages('2-3')
  await shown().toMatchObject({ mode: 'bilingual', pagesCount: 6 })
  await chooseMode(app.page, 'Translated')
  for (const number of [1, 2, 3]) {
    const translated = app.page
      .frameLocator('iframe')
      .locator(`[data-page-number="${number}"]`)
      .getByText('图书馆')
    // Scrolling waits for the element, so a page without translated text fails here. Page 1 was
    // translated before the restart and must be in the same result as pages 2 and 3.
    await translated.first().scrollIntoViewIfNeeded()
  }
  // The service has run through both starts of the app, so this covers both translations. A count
  // of 2 would mean that a text of page 1 was requested again.
  expect(new Set(Object.values(await service.translated()))).toEqual(new Set([1]))

  // Page 3 has a translation by now, so the app must ask before it requests the same texts again.
  await translatePages('3')
  const question = app.page.getByRole('dialog', { name: 'Translate again?' })
  await question.waitFor()
  await question.getByRole('button', { name: 'Cancel' }).click()
  await app.page.keyboard.press('Escape')
  await app.page.getByRole('tab', { name: 'Home' }).click()
  await app.page.getByRole('button', { name: /^Batch/ }).click()
  await app.page
    .getByRole('dialog')
    .getByText(/Translated/)
    .waitFor()
})
