// Translations that fail, are cancelled or are killed. They leave stored ones alone, and what has arrived before a failure
// is not requested again.
import { expect, onTestFinished, test } from 'vitest'
import { startApp } from '../app'
import { fixturePdf } from '../pdf-library'
import {
  addService,
  cancelGauge,
  chooseMode,
  ENGINE_WAIT,
  openDocument,
  openHistory,
  shownPages,
  startTranslation,
  translateButton,
} from '../pdf-translating'
import { startChatService } from '../stand-ins/start-chat-service'
import { storesOf } from '../window-stores'

test('a second translation fails, is cancelled and completes; a third is killed', async () => {
  const [first, second] = await Promise.all([startChatService(), startChatService()])
  // The services are stopped even when an expectation fails halfway.
  onTestFinished(() => [first, second].forEach((service) => void service.stop()))
  // Both variables are replaced after the kill. The helpers below read them at each call and so
  // work with the restarted app, too.
  let app = await startApp({ documents: [fixturePdf('paper')], builtinPlugins: 'real' })
  let { page } = app
  // This returns an unfinished expectation, to which the caller adds the matcher and which it then
  // awaits.
  const shown = () => expect.poll(() => shownPages(page), ENGINE_WAIT)
  const storedIds = () =>
    (app.readJson('Sivu.library/pdf/paper/translates.json') as [string][]).map(([id]) => id)
  const chooseService = async (provider: string, url: string, model: string) => {
    await addService(page, provider, url, model)
    const stores = await storesOf(page)
    // The service and its model are chosen directly in the window's store, without going through
    // the settings.
    await stores.evaluate(({ pluginStore }, choice) => pluginStore.mergePluginConfig('PDF2ZH', choice), {
      provider,
      model,
    })
  }
  /** The pages are translated into the language already, so the user is asked. */
  const translateAgain = async () => {
    await startTranslation(page)
    await page.getByRole('button', { name: 'Retranslate' }).click()
  }
  await chooseService('first', first.url, 'chinese')
  await openDocument(page, 'paper')
  await startTranslation(page)
  // The bilingual file holds each page twice, so the 3 pages of the translation count as 6 here.
  await shown().toMatchObject({ mode: 'bilingual', pagesCount: 6 })
  const [firstId] = storedIds()

  await chooseService('second', second.url, 'german+pace-5+fail-at-2')
  await translateAgain()
  const notice = page.getByRole('alert').filter({ hasText: 'Translation failed' })
  await notice.waitFor(ENGINE_WAIT)
  expect(await notice.textContent()).toContain('The AI service failed (500 the service is down)')
  // The failed attempt neither adds an entry nor replaces the first one.
  expect(storedIds()).toEqual([firstId])
  const received = await second.translated()
  // Every count must be 1, so nothing was translated twice before the failure. An empty record
  // would fail as well, because its set has no 1.
  expect(new Set(Object.values(received))).toEqual(new Set([1]))
  await chooseMode(page, 'Translated')
  await shown().toMatchObject({ mode: 'translated', pagesCount: 3 })
  // The Chinese word shows that the first translation can still be read after the second one has
  // failed.
  await page.frameLocator('iframe').getByText('图书馆').first().waitFor()

  // This attempt is cancelled, and the next one runs to its end with the same service and model.
  await translateAgain()
  await cancelGauge(page).click()
  await translateAgain()
  await shown().toMatchObject({ mode: 'bilingual', pagesCount: 6 })
  await page.frameLocator('iframe').getByText('Bibliothek').first().waitFor()
  // What arrived before the failure still has its count of 1, although two more attempts followed.
  // Texts that were new in these attempts may be added.
  expect(await second.translated()).toMatchObject(received)
  const completedIds = storedIds()
  // One entry belongs to the first translation and one to the completed second. The failed and the
  // cancelled attempt left none.
  expect(completedIds).toHaveLength(2)

  // The first service has old requests in its log. Without them, any entry proves that the third
  // translation has begun.
  await first.clearLog()
  await chooseService('third', first.url, 'slow')
  await translateAgain()
  await expect.poll(async () => (await first.log()).length, ENGINE_WAIT).toBeGreaterThan(0)
  // SIGKILL leaves the process no chance to tidy up. Its end is awaited before another app starts
  // on the same user data.
  app.host.kill('SIGKILL')
  await app.ended
  app = await startApp({ userData: app.userData, builtinPlugins: 'real' })
  page = app.page
  await openDocument(page, 'paper')
  await translateButton(page).waitFor()
  const history = await openHistory(page)
  await expect.poll(() => history.count()).toBe(2)
  // The killed translation has left no entry, and both completed ones have survived the restart.
  expect(storedIds()).toEqual(completedIds)
})
