// Re-segmenting a transcript with the agent, translating it, and quoting it in notes.
import type { Locator, Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { startApp } from '../app'
import { makeRecording, makeTranscript } from '../media/make-recording'
import type { StoredRecording } from '../pdf-library'
import type { RunningApp } from '../running-app'
import { type Step, startAgentService } from '../stand-ins/agent-service'
import { startChatService } from '../stand-ins/start-chat-service'
import { transcriptOf } from '../steps/media'

const TURN = { timeout: 90_000 } // The agent's script takes long to load on a busy machine.
const TEXTS = ['open the', 'settings then', 'choose a model', 'and wait']
const TRANSLATION = TEXTS.map((text) => ({ text: `fr ${text}` }))

const button = (page: Page | Locator, name: string) => page.getByRole('button', { name, exact: true })
const cues = (page: Page) => transcriptOf(page).getByRole('listitem')
/**
 * Reads what is on disk and not what the page shows. `part` is a key of the parts that were given
 * to `openTalk`.
 */
const stored = (app: RunningApp, part: string) => app.readJson(`Sivu.library/media/talk/${part}.json`)

async function openTalk(parts: StoredRecording['parts'], url: string, model = 'plain') {
  const talk = { name: 'talk', media: makeRecording(), parts }
  const app = await startApp({ documents: [talk] })
  const { page } = app
  await page.evaluate((service) => SIVU.agent.createService(service), {
    name: 'Stand-in',
    apiKey: 'k',
    sdkBaseURL: url,
    models: [{ id: model }],
  })
  await page.getByRole('tab', { name: 'Media' }).click()
  await page.getByRole('article').click()
  await cues(page).first().waitFor()
  return app
}

test('a transcript is re-segmented; a cancel changes nothing, and a reset restores the first one until it is undone', async () => {
  const service = await startAgentService()
  onTestFinished(service.stop)
  // Both indexes are inclusive: 0 to 1 joins the first two texts, and 2 to 3 the last two.
  const groups = [
    { startIndex: 0, endIndex: 1, text: 'Open the settings.' },
    { startIndex: 2, endIndex: 3, text: 'Then choose a model and wait.' },
  ]
  // The second group breaks off in the middle. The first is complete and can be shown while the
  // answer is still arriving.
  const draft: Step = { text: '[0-1] Open the settings.\n[2-3] Then choose' }
  // The answers are used up in order over three runs. The first run is stopped in its first
  // answer, the second in its second answer, and the third gets the draft and then the final
  // groups.
  const steps: Step[] = [
    { ...draft, end: 'hang' },
    ...[draft, { text: 'Hm', end: 'hang' } satisfies Step],
    ...[draft, { tools: [['StructuredOutput', { subtitleGroups: groups }]] } satisfies Step],
  ]
  const script = service.play(() => steps.shift() ?? {})
  const transcript = makeTranscript(TEXTS)
  // The value from `play` goes only into the last raw text. The transcript that is compared later
  // stays free of it.
  const raw = { transcription: makeTranscript([...TEXTS.slice(0, 3), `and wait ${script}`]) }
  const translates = [['fr-x', TRANSLATION]]
  const app = await openTalk(
    { transcriptInfo: transcript, 'transcriptInfo.raw': raw, translates },
    service.url,
  )
  const { page } = app
  const start = async () => {
    await button(page, 'Smart Re-segmentation').click()
    await button(page.getByRole('dialog'), 'plain').waitFor()
    await button(page.getByRole('dialog'), 'Start').click()
  }

  // The numbers count the requests of all runs so far: one from the first run, and two more from
  // the second.
  for (const answered of [1, 3]) {
    await start()
    await expect.poll(() => service.requests.length, TURN).toBe(answered)
    // The preview must be visible before the cancel, else the return to four cues would prove
    // nothing.
    await page.getByText('Open the settings.').waitFor()
    await page.getByRole('button', { name: /^Cancel/ }).click()
    const notice = page.getByRole('alert').filter({ hasText: 'Smart re-segmentation cancelled' })
    await notice.waitFor()
    await expect.poll(() => cues(page).count()).toBe(4)
    await notice.waitFor({ state: 'hidden' }) // Else the next round could take it for its own.
  }
  expect(stored(app, 'transcriptInfo')).toEqual(transcript)
  await start()
  await page.getByText('Smart re-segmentation completed').waitFor(TURN)
  await cues(page).filter({ hasText: 'Then choose a model and wait.' }).waitFor()
  // Each cue lasts two seconds, so two joined cues last four. A group runs from the start of its
  // first cue to the end of its last.
  expect(stored(app, 'transcriptInfo')).toEqual([
    { timestamps: { from: '00:00:00,000', to: '00:00:04,000' }, text: 'Open the settings.' },
    { timestamps: { from: '00:00:04,000', to: '00:00:08,000' }, text: 'Then choose a model and wait.' },
  ])
  // The translations matched the four old cues one by one, so they do not fit the two new ones and
  // are emptied.
  expect(stored(app, 'translates')).toEqual([])

  await button(page, 'Smart Re-segmentation').click()
  await button(page.getByRole('dialog'), 'Reset').click()
  await cues(page).filter({ hasText: 'settings then' }).waitFor()
  // The reset must bring back the translations together with the cues they belong to.
  await expect
    .poll(() => [stored(app, 'transcriptInfo'), stored(app, 'translates')])
    .toEqual([transcript, translates])

  await page.getByRole('tab', { name: 'Subtitles' }).click()
  await page.locator('#ai-sidebar').getByText('List', { exact: true }).click()
  // The reset is itself a step that can be undone, which returns to the joined cues.
  await button(page, 'Undo').click()
  await cues(page).filter({ hasText: 'Open the settings.' }).waitFor()
})

test('a cancelled translation changes no cue, and a quoted cue leads back to its time', async () => {
  const service = await startChatService()
  onTestFinished(() => void service.stop())
  const transcript = makeTranscript(TEXTS)
  const app = await openTalk({ transcriptInfo: transcript }, service.url, 'stall-at-1')
  const { page } = app
  await button(transcriptOf(page), 'Translate').click()
  // With this switch on, translated text takes the place of the original, so a cancelled run could
  // damage the cues.
  await page.getByRole('switch', { name: 'Replace original subtitles directly' }).click()
  await button(page.getByRole('dialog'), 'Translate').click()
  // Cancelling only makes sense once the request has reached the service. Its log later shows that
  // the connection was really closed, and not just hidden in the page.
  await expect.poll(async () => (await service.log()).length).toBe(1)
  await transcriptOf(page)
    .getByRole('button', { name: /^Cancel/ })
    .click()
  await expect.poll(async () => (await service.log())[0]?.end).toBe('closed by client or cut')
  await button(transcriptOf(page), 'Translate').waitFor()
  expect(await cues(page).nth(2).innerText()).toContain('choose a model')

  await cues(page).nth(2).hover()
  await button(transcriptOf(page), 'Add to notes').click()
  // The third cue starts after two cues of two seconds each, at 4 seconds. The video must stand
  // there after the click on the quote.
  const quote = page.getByRole('button', { name: '—— talk · 00:04 - 00:06' })
  await quote.waitFor()
  // With the recording's tab closed, the click on the quote has to open the recording again as
  // well as find the time.
  await page.getByRole('button', { name: 'Close tab' }).click()
  await page.getByText('Notes', { exact: true }).first().click()
  await quote.first().click()
  const time = () => page.locator('video').evaluate((video: HTMLVideoElement) => video.currentTime)
  await expect.poll(time).toBe(4)
  await expect.poll(() => cues(page).nth(2).locator('[aria-current]').count()).toBe(1)
  expect(stored(app, 'transcriptInfo')).toEqual(transcript)
})
