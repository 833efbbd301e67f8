// The transcript of a three-hour lecture while its translation arrives, cue by cue.
import { mkdtempSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { CDPSession, Page } from 'playwright-core'
import { addService } from '../../books/book-steps'
import { makeRecording, makeTranscript } from '../../media/make-recording'
import { writeLibrary } from '../../pdf-library'
import { RunningApp } from '../../running-app'
import { startChatService } from '../../stand-ins/start-chat-service'
import { endWatching, putChatTools, startWatching } from '../ai/chat-steps'
import type { Figure } from '../figure'

const CUE_COUNT = 3600
const PIECES_PER_SECOND = 200
const SAMPLE_MS = 3000
const MAX_STALL_MS = 100

export async function measureMediaPieces(folder: string): Promise<Figure[]> {
  const userData = mkdtempSync(join(folder, 'media-pieces-'))
  const texts = Array.from(
    { length: CUE_COUNT },
    (_, index) => `Number ${index}: each beam runs to its mirror.`,
  )
  const parts = { transcriptInfo: makeTranscript(texts, 3) }
  writeLibrary(userData, [{ name: 'lecture', media: makeRecording(), parts }])
  const service = await startChatService()
  const app = new RunningApp('dist', userData, { env: { SIVU_BUILTIN_PLUGINS: join(userData, 'none') } })
  // Opening is inside the block, so the service is stopped even if the application fails to start.
  try {
    await app.open()
    const { page } = app
    await page.evaluate(putChatTools)
    // The service has to be set up before the translation can be requested from it; its model name
    // carries the pace at which pieces arrive.
    await addService(page, service.url, `plain+pace-${PIECES_PER_SECOND}`)
    await page.locator('#main-siderbar').getByText('lecture').click()
    return await measureTranslation(page)
  } finally {
    await app.stop()
    await service.stop()
  }
}

async function measureTranslation(page: Page): Promise<Figure[]> {
  const transcript = page.getByRole('region', { name: 'Transcript' })
  // The same name is on the button in the transcript and on the one in the dialog, so the caller
  // passes the region to search. `exact` keeps out a button whose name has more text, such as a
  // progress.
  const translate = (from: typeof transcript) => from.getByRole('button', { name: 'Translate', exact: true })
  const session = await page.context().newCDPSession(page)
  // The metrics read by `busyTime` are collected only once this domain is enabled.
  await session.send('Performance.enable')
  await transcript.getByText('Number 1:').waitFor()

  // The same window, at rest for three seconds with the whole transcript open, gives the stall to
  // compare with.
  await page.evaluate(startWatching)
  await wait(SAMPLE_MS)
  const idle = await page.evaluate(endWatching)

  await translate(transcript).click()
  await translate(page.getByRole('dialog')).click()
  // Waiting for a translated cue keeps the start of the request out of the measurement.
  await transcript.getByText('译：Number 1:').waitFor()
  await page.evaluate(startWatching)
  const first = await busyTime(session)
  // Matches 80 to 99 %. The sample must begin late, when many cues are translated, but before the
  // end, as an idle window would look fast.
  await transcript.getByRole('button', { name: /\((8\d|9\d)%\)/ }).waitFor({ timeout: 120_000 })
  const last = await busyTime(session)
  // The plain name returns when the translation is over, so the watched span covers all of its
  // later part.
  await translate(transcript).waitFor({ timeout: 60_000 })
  const { stall } = await page.evaluate(endWatching)
  return [
    {
      what: `${CUE_COUNT} translated cues, longest block`,
      value: stall,
      unit: 'ms',
      limit: MAX_STALL_MS,
      bare: { what: 'without a translation', value: idle.stall },
    },
    {
      what: 'Work for the last of them',
      value: last,
      unit: 'ms/s',
      ratioLimit: 1.5,
      bare: { what: 'for the first', value: first },
    },
  ]
}

/** Returns for how many milliseconds of a second the window is busy. */
async function busyTime(session: CDPSession): Promise<number> {
  // The metric is a running total in seconds, so only the difference of two readings has a
  // meaning. If it grows by 0.6 s during the sample of 3 s, the result is 200 ms per second.
  const read = async () => {
    const { metrics } = await session.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN
  }
  const before = await read()
  await wait(SAMPLE_MS)
  return ((await read()) - before) * 1000 * (1000 / SAMPLE_MS)
}
