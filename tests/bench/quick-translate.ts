// How soon the quick-translate window shows a passage, and how soon a cancel reaches the AI service.
import { mkdtempSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { fixturePdf, writeLibrary } from '../pdf-library'
import { RunningApp } from '../running-app'
import { startChatService } from '../stand-ins/start-chat-service'
import { storesOf } from '../window-stores'
import { type Figure, median } from './figure'

/**
 * With an odd number of runs the median is a measured value, the third of five, and one slow run
 * hardly moves it.
 */
const RUNS = 5
/**
 * This interval adds nothing to the figures, which come from recorded times and not from the
 * moment a poll succeeds.
 */
const POLL_MS = 20

type Service = Awaited<ReturnType<typeof startChatService>>

export async function measureQuickTranslate(folder: string): Promise<Figure[]> {
  const userData = mkdtempSync(join(folder, 'quick-'))
  writeLibrary(userData, [fixturePdf('geometry')])
  const service = await startChatService()
  const app = new RunningApp('dist', userData, { env: { SIVU_BUILTIN_PLUGINS: join(userData, 'none') } })
  try {
    await app.open()
    const input = {
      name: 'Bench',
      apiKey: 'k',
      sdkBaseURL: service.url,
      models: [{ id: 'plain' }, { id: 'slow' }],
    }
    await app.page.evaluate((input) => SIVU.agent.createService(input), input)
    await app.page.getByText('geometry').first().click()
    // The elements are awaited in order, so no cancel is measured while windows are still being
    // opened.
    return [...(await measureWindow(app)), await measureCancel(app.page, service)]
  } finally {
    service.stop()
    await app.stop()
  }
}

async function measureWindow(app: RunningApp): Promise<Figure[]> {
  const [closed, open, second] = [[], [], []] as [number[], number[], number[]]
  // A new window can be at a blank address at first, so it is passed over until it has its own.
  const otherWindow = () =>
    until(() => app.pages().find((page) => page !== app.page && !page.url().includes('blank')))
  for (let run = 0; run < RUNS; run++) {
    for (const [index, times] of [closed, open].entries()) {
      const pressed = await pressTranslate(app.page, index + 1)
      times.push((await timeOfMark(await otherWindow(), 'quick-text-shown', index)) - pressed)
    }
    // The next run has to start without the window, and a new one counts its marks from 0 again.
    await (await otherWindow()).close()

    const asked = await app.page.evaluate(() => {
      void SIVU.app.openWin()
      return Date.now()
    })
    second.push((await timeOfMark(await otherWindow(), 'window-ready', 0)) - asked)
    await (await otherWindow()).close()
  }
  const bare = { what: 'a second window', value: median(second) }
  return [
    { what: 'Quick translate, press to text', value: median(closed), unit: 'ms', bare, ratioLimit: 1.5 },
    { what: 'The same with the window open', value: median(open), unit: 'ms', bare, limit: 100 },
  ]
}

/** Returns the time of the press. */
async function pressTranslate(page: Page, line: number): Promise<number> {
  await page
    .frameLocator('iframe')
    .getByText(`Front matter line ${line * 8}:`)
    .first()
    .click({ clickCount: 3 })
  const button = page.locator('.selection-popup').getByRole('button', { name: 'Translate' })
  // The clock is read and the button clicked inside the page, so Playwright's round trip isn't
  // counted.
  return button.evaluate((element: HTMLElement) => {
    const pressed = Date.now()
    element.click()
    return pressed
  })
}

const timeOfMark = (page: Page, name: string, index: number) =>
  until(() =>
    page.evaluate(
      ({ name, index }) => {
        const mark = performance.getEntriesByName(name)[index]
        // The press is timed in another page, so the mark is converted to milliseconds since the
        // epoch, as `Date.now()` gives them.
        return mark && performance.timeOrigin + mark.startTime
      },
      { name, index },
    ),
  )

async function measureCancel(page: Page, service: Service): Promise<Figure> {
  const stores = await storesOf(page)
  const [ours, bare] = [[], []] as [number[], number[]]
  for (let run = 0; run < RUNS * 2; run++) {
    // The two ways alternate, so a slow spell of the machine hits both; ten runs give five values
    // for each.
    const isBare = run % 2 === 1
    await service.clearLog()
    await stores.evaluate(({ translateService }) => {
      const request = {
        inputs: ['A whale'],
        providerType: 'service',
        modelId: 'slow',
        signalId: 'bench',
      } as const
      // Nothing waits for the answer, so the evaluation returns while the request runs. The catch
      // handles the rejection that a cancel can cause.
      translateService.getPluginTranslate('bench', request).catch(() => 'cancelled')
    })
    // The cancel is timed only once the request has reached the service; with the log cleared, any
    // entry belongs to this run.
    await until(async () => (await service.log())[0])
    const cancelled = await stores.evaluate(({ translateService }, isBare) => {
      const now = Date.now()
      if (isBare) void SIVU.agent.cancelChat({ signalId: 'bench', mode: 'service' })
      else translateService.stop('bench')
      return now
    }, isBare)
    const { at, ms = 0 } = await until(async () => (await service.log()).find(({ end }) => end !== 'open'))
    const times = isBare ? bare : ours
    times.push(at + ms - cancelled)
  }
  const reference = { what: 'agent.cancelChat', value: median(bare) }
  return { what: 'Cancel to closed connection', value: median(ours), unit: 'ms', limit: 500, bare: reference }
}

/**
 * Any falsy result, also 0 or an empty string, counts as not found yet. An error thrown by `find`
 * isn't retried but ends the wait.
 */
async function until<T>(find: () => T | undefined | Promise<T | undefined>): Promise<T> {
  for (const deadline = Date.now() + 30_000; Date.now() < deadline; await wait(POLL_MS)) {
    const found = await find()
    if (found) return found
  }
  throw new Error(`Timed out waiting for ${find}`)
}
