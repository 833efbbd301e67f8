// The quick-translate window, and the translation history of a document.
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { shareApp } from '../app'
import { fixturePdf } from '../pdf-library'
import { settledBox } from '../settled-box'
import { startChatService } from '../stand-ins/start-chat-service'
import { storesOf } from '../window-stores'

/**
 * The path is relative to the user data of the app, in the folder of the document.
 */
const HISTORY = 'Sivu.library/pdf/geometry/translate-history.json'
const CUTS_THEN_FAILS = 'cut-at-80+fail-at-2'

/**
 * The tests share one app and build on each other in this order: the second expects the model and
 * the empty history that the first leaves behind.
 */
const app = shareApp({ documents: [fixturePdf('geometry')] })
let service: Awaited<ReturnType<typeof startChatService>>

beforeAll(async () => {
  service = await startChatService()
  const models = ['plain', 'slow', 'e400', CUTS_THEN_FAILS].map((id) => ({ id }))
  const input = { name: 'My Service', apiKey: 'k', sdkBaseURL: service.url, models }
  await app().page.evaluate(async (input) => {
    await SIVU.agent.createService(input)
    // The service and the target language are set before a quick window opens, so that its first
    // translation needs no choice.
    await SIVU.setting.changeSetting('agentTranslateCached', { serviceId: 'my-service', lang: 'zh_cn' })
  }, input)
  await app().page.getByText('geometry').first().click()
})
afterAll(() => service.stop())

async function quickWindow(): Promise<Page> {
  // This returns the first match, so a test has to close its quick window before the next one
  // opens another.
  const find = () =>
    app()
      .pages()
      .find((page) => page.url().endsWith('translate.html'))
  await expect.poll(find).toBeDefined()
  return find() as Page
}

async function translateLine(line: number): Promise<Page> {
  const { page } = app()
  const text = page.frameLocator('iframe').getByText(`Front matter line ${line}:`).first()
  await settledBox(text)
  // Three clicks select the whole line, and the selection brings up the popup with the Translate
  // button.
  await text.click({ clickCount: 3 })
  await page.locator('.selection-popup').getByRole('button', { name: 'Translate' }).click()
  return quickWindow()
}

async function chooseModel(quick: Page, name: string) {
  await quick.getByRole('button', { name: 'Translation Source' }).click()
  // Hovering opens the submenu with the models of the service.
  await quick.getByRole('menuitem', { name: 'My Service' }).hover()
  await quick.getByRole('menuitem', { name, exact: true }).click()
}

async function closeWithEscape(quick: Page) {
  await quick.getByRole('textbox', { name: 'Original' }).focus()
  // The wait for the close is set up before the key goes down, so the event can't be missed. The
  // key is only pressed down, because a window that has closed can't receive the release. Even the
  // pressing may fail when the window closes during the call, hence the catch.
  await Promise.all([
    quick.waitForEvent('close'),
    quick.keyboard.down('Escape').catch(() => 'closed meanwhile'),
  ])
}

const resultOf = (quick: Page) => quick.getByRole('region', { name: 'Translated' })

test('only a finished translation is kept in the history, from where it leads back to its passage', async () => {
  const { page } = app()
  const quick = await translateLine(1)
  await resultOf(quick).getByText('译：Front matter line 1:').waitFor()
  await expect.poll(() => app().readJson(HISTORY)).toHaveLength(1)

  await chooseModel(quick, 'e400')
  await quick
    .getByRole('alert')
    .getByText(/^The service refused the request .*: bad request$/)
    .waitFor()
  await chooseModel(quick, 'slow')
  // Some of the slow answer has arrived but its end has not, so closing now interrupts a
  // translation that is under way.
  await resultOf(quick).getByText('word2').waitFor()
  await closeWithEscape(quick)
  // Closing the window must end the request at the service too.
  await expect.poll(async () => (await service.log()).at(-1)?.end).toBe('closed by client or cut')
  // The refused and the interrupted translation have added nothing: the single entry is the one
  // from the start.
  expect(app().readJson(HISTORY)).toMatchObject([
    { target: expect.stringMatching(/^译：/), annotation: { fileId: 'geometry' } },
  ])

  const passage = page.frameLocator('iframe').getByText('Front matter line 1:').first()
  // A passage scrolled off the top has a negative y. One that has no box gives undefined, which
  // becomes NaN. Both compare as false.
  const isPassageInView = async () => Number((await passage.boundingBox())?.y) > 0
  // The wheel acts on what is under the pointer, so the pointer is first moved over the document.
  await passage.hover()
  await page.mouse.wheel(0, 900)
  // The passage must be out of view first, or the check after the click on P1 would pass without
  // any jump.
  await expect.poll(isPassageInView).toBe(false)
  await page.getByRole('tab', { name: 'Translation History' }).click()
  const entry = page.getByRole('article').filter({ hasText: '译：' })
  await entry.getByRole('button', { name: 'P1' }).click()
  await expect.poll(isPassageInView).toBe(true)

  await entry.getByRole('button', { name: 'Delete' }).click()
  await page.getByText('No translation history').waitFor()
  await expect.poll(() => app().readJson(HISTORY)).toEqual([])
})

test('a typed text is translated with the chosen model, in a window that follows theme and language', async () => {
  const { page } = app()
  await page.getByRole('button', { name: 'Quick Translate' }).click()
  const quick = await quickWindow()
  // This is the model that was chosen last in the test before, so the choice outlives the window.
  await quick.getByRole('button', { name: 'Translation Source' }).getByText('slow').waitFor()
  await chooseModel(quick, 'plain')
  await quick.getByRole('textbox', { name: 'Original' }).fill('A whale')
  await quick.keyboard.press('Enter')
  await resultOf(quick).getByText('译：A whale').waitFor()

  const stores = await storesOf(page)
  // The change is made in the main window and awaited in the quick window.
  await stores.evaluate(({ settingStore }) => settingStore.changeTheme('dark'))
  await quick.locator('html[data-mantine-color-scheme="dark"]').waitFor()
  await stores.evaluate(({ settingStore }) => settingStore.changeLanguage('zh'))
  // The button that keeps the window open starts pressed. It is released here, so that the loss of
  // focus below closes the window.
  await quick.getByRole('button', { name: '保持窗口打开', pressed: true }).click()
  await quick.getByRole('button', { name: '保持窗口打开', pressed: false }).waitFor()
  // The blur event is dispatched by hand, so the test doesn't depend on which window the system
  // gives the focus.
  await Promise.all([quick.waitForEvent('close'), quick.evaluate(() => dispatchEvent(new Event('blur')))])
  // A typed text belongs to no document, so the history stays empty as the first test left it.
  expect(app().readJson(HISTORY)).toEqual([])
})

test('texts that were translated before a failure are not requested again after a reload', async () => {
  const { page } = app()
  const inputs = ['One whale', 'Two whales', 'Three whales', 'Four whales', 'Five whales']
  const request = { inputs, providerType: 'service', modelId: CUTS_THEN_FAILS } as const
  // The stores are looked up for each call, because a reload makes handles into the old page
  // useless.
  const translate = async () =>
    (await storesOf(page)).evaluate(
      ({ translateService }, request) => translateService.getPluginTranslate('my-service', request),
      request,
    )
  // The log is emptied so that the counts below start with this test.
  await service.clearLog()
  await expect(translate()).rejects.toThrow('the service is down')
  await page.reload()
  await page.getByRole('main').first().waitFor()
  expect(await translate()).toEqual({ success: true, data: inputs.map((text) => ({ text: `译：${text}` })) })
  // The failed and the repeated call together have translated each text once. What was done before
  // the failure has therefore outlived the reload, and the second call asked for the rest.
  expect(Object.values(await service.translated())).toEqual([1, 1, 1, 1, 1])
  // After a success nothing is held back for reuse, so the same request translates all five again
  // and each count goes from 1 to 2.
  await translate()
  expect(Object.values(await service.translated())).toEqual([2, 2, 2, 2, 2])
})
