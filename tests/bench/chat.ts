// Asking and reading answers in the running program, beside a page that does nothing and requests of a bare Node.js.
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { RunningApp } from '../running-app'
import { startChatService } from '../stand-ins/start-chat-service'
import { type Figure, median } from './figure'

type Service = Awaited<ReturnType<typeof startChatService>>

/**
 * An odd number, so the median is a run that really took place.
 */
const RUNS = 5
/**
 * How long the frames are watched once the long answer has been asked for.
 */
const LONG_ANSWER_MS = 8000
const ANSWERS = 200

export async function measureChat(folder: string): Promise<Figure[]> {
  const service = await startChatService()
  const app = new RunningApp('dist', join(folder, 'chat'))
  try {
    await app.open()
    await prepare(app.page, service.url)
    // The space after the number makes the text match a whole number: the last answer begins with
    // "Answer 200 ".
    const opening = await app.page.evaluate(openChat, `Answer ${ANSWERS} `)
    // Taken before any question is asked, as the reference for three of the figures.
    const idle = await app.page.evaluate(watchFrames, 1000)
    // Has to come before the choice of "long", because these questions go to the model "slow" that
    // prepare waits for.
    const roads = await compareRoads(app.page, service)
    await chooseModel(app.page, 'long')
    // Returns right after the key press without waiting for an answer, so the frames are watched
    // while it comes in.
    await app.page.evaluate(ask)
    const busy = await app.page.evaluate(watchFrames, LONG_ANSWER_MS)
    const bare = (value: number) => ({ what: 'an idle page', value })
    return [
      {
        what: 'A chat of 200 answers, its end',
        unit: 'ms',
        limit: 300,
        value: opening,
        bare: bare(idle.slow),
      },
      ...roads,
      {
        what: 'Long answer, slowest 5 % of frames',
        unit: 'ms',
        limit: 32,
        value: busy.slow,
        bare: bare(idle.slow),
      },
      {
        what: 'Longest frame meanwhile',
        unit: 'ms',
        limit: 100,
        value: busy.slowest,
        bare: bare(idle.slowest),
      },
    ]
  } finally {
    await app.stop()
    service.stop()
  }
}

/** A service, and a chat that has grown for long. */
async function prepare(page: Page, sdkBaseURL: string) {
  const text = 'The **cache** keeps what was asked for last, and drops what nobody wants any more.\n\n'
  // Gives 400 messages in turn, question and answer. The texts count from 1 and the ids from 0, so
  // the last answer is "Answer 200" with the id a199.
  const chatMessages = Array.from({ length: ANSWERS }, (_, index) => [
    { role: 'user', content: `Question ${index + 1}`, messageId: `q${index}` },
    { role: 'assistant', content: `Answer ${index + 1} ${text.repeat(36)}`, messageId: `a${index}` },
  ]).flat()
  // The function runs in the page and can't see the variables around it, so both values are passed
  // as an argument.
  await page.evaluate(
    async ({ sdkBaseURL, chatMessages }) => {
      const models = ['slow', 'long'].map((id) => ({ id }))
      await SIVU.agent.createService({ name: 'Stand-in', apiKey: 'k', sdkBaseURL, models })
      const chat = { chatId: 'old', name: 'Old chat', chatMessages, updateTime: new Date(), contexts: [] }
      await SIVU.conversation.saveGlobalConversations([chat] as never)
    },
    { sdkBaseURL, chatMessages },
  )
  // Service and chat were stored through the bridge, past the page's own state. The reload makes
  // the page start with them.
  await page.reload()
  await page.getByText('Chat', { exact: true }).click()
  await page.getByRole('button', { name: 'slow', exact: true }).waitFor()
}

/**
 * Finds the menu by the name of the current model, so it works only while "slow" is chosen.
 */
async function chooseModel(page: Page, name: string) {
  await page.getByRole('button', { name: 'New Conversation' }).click()
  await page.getByRole('button', { name: 'slow', exact: true }).click()
  // The models of a service are in a submenu that opens under the pointer.
  await page.getByRole('menuitem', { name: 'Stand-in' }).hover()
  await page.getByRole('menuitem', { name, exact: true }).click()
}

/** From the key to the service, and from the button to the end of the connection. */
async function compareRoads(page: Page, service: Service): Promise<Figure[]> {
  const [our, their]: [Road[], Road[]] = [[], []]
  // Our request and the bare one take turns, so a machine that slows down meanwhile affects both
  // medians.
  for (let run = 0; run < RUNS; run++) {
    // A fresh conversation per run keeps earlier questions out of the request.
    await page.getByRole('button', { name: 'New Conversation' }).click()
    our.push(
      await travel(service, async () => ({
        asked: await page.evaluate(ask),
        stop: () => page.evaluate(stop),
      })),
    )
    their.push(await travel(service, async () => askBare(service.url)))
  }
  // Takes one leg of the road from all runs and sets our median beside the bare one.
  const figure = (what: string, key: keyof Road): Figure => ({
    ...{ what, unit: 'ms', limit: 200, value: median(our.map((road) => road[key])) },
    bare: { what: 'a bare request', value: median(their.map((road) => road[key])) },
  })
  return [figure('A question, until it arrives', 'there'), figure('Stop, until the service knows', 'end')]
}

interface Road {
  there: number
  end: number
}

interface Asked {
  /** All times are those of the machine's clock. */
  asked: number
  /**
   * Resolves to the moment just before the stop, so the way back from the page to the test isn't
   * counted.
   */
  stop(): Promise<number>
}

/**
 * Sends one request and stops it as soon as the service has logged it. For example, asked at 1000,
 * logged at 1012, stopped at 1305 and open for 300 ms: there is 12, and end is 1012 + 300 - 1305 =
 * 7.
 */
async function travel(service: Service, begin: () => Promise<Asked>): Promise<Road> {
  // Without this, entry() would return the request of an earlier run, since it reads the first one
  // in the log.
  await service.clearLog()
  const { asked, stop } = await begin()
  const entry = async () => (await service.log())[0]
  // The empty body is no busy loop: each check awaits an answer from the service.
  while (!(await entry()));
  const stopped = await stop()
  while ((await entry())?.end === 'open');
  // Without an entry both times become NaN instead of a plausible number.
  const { at = Number.NaN, ms = Number.NaN } = (await entry()) ?? {}
  return { there: at - asked, end: at + ms - stopped }
}

/**
 * The same question without the application: the clock is read right before fetch and right before
 * abort, as ask and stop do in the page.
 */
function askBare(url: string): Asked {
  const controller = new AbortController()
  const body = JSON.stringify({ model: 'slow', messages: [{ role: 'user', content: 'Why?' }] })
  const asked = Date.now()
  // Aborting rejects the promise that nobody awaits, and Node.js ends on an unhandled rejection by
  // default.
  fetch(`${url}/chat/completions`, { method: 'POST', body, signal: controller.signal }).catch(() => {})
  const stop = async () => {
    const stopped = Date.now()
    controller.abort()
    return stopped
  }
  return { asked, stop }
}

// In the page

function ask(): number {
  const field = document.querySelector<HTMLTextAreaElement>('textarea')
  // Takes the setter of the prototype, because React puts its own on the element. Through that
  // one, the input event would look like no change and the text would be ignored.
  const set = Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value')?.set
  set?.call(field, 'Why?')
  field?.dispatchEvent(new Event('input', { bubbles: true }))
  // Read after the input event has been handled, so the time starts with the key alone.
  const asked = Date.now()
  field?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))
  return asked
}

async function stop(): Promise<number> {
  const find = () => document.querySelector<HTMLElement>('[aria-label="Stop"]')
  // Waits until the button is there before reading the clock, so its appearance isn't part of the
  // time.
  while (!find()) await new Promise(requestAnimationFrame)
  const stopped = Date.now()
  find()?.click()
  return stopped
}

async function openChat(lastAnswer: string): Promise<number> {
  const row = [...document.querySelectorAll('button')].find((button) => button.textContent === 'Old chat')
  const begin = performance.now()
  row?.click()
  // Looks at the last article only: the chat counts as open when its end is drawn, not its
  // beginning.
  const isShown = () => [...document.querySelectorAll('article')].at(-1)?.textContent?.startsWith(lastAnswer)
  while (!isShown()) await new Promise(requestAnimationFrame)
  return performance.now() - begin
}

/**
 * Collects the times between frames. The first counts from the call, and the last may end after
 * the given time, so a long frame at the end isn't lost.
 */
async function watchFrames(time: number): Promise<{ slow: number; slowest: number }> {
  const frames: number[] = []
  let last = performance.now()
  for (const end = last + time; last < end; ) {
    const now = await new Promise<number>(requestAnimationFrame)
    frames.push(now - last)
    last = now
  }
  frames.sort((a, b) => a - b)
  // After sorting, this is the length that about 5 % of the frames reach or exceed: of 50 frames
  // it takes index 47, with two behind it. Without frames both values are 0.
  return { slow: frames[Math.floor(frames.length * 0.95)] ?? 0, slowest: frames.at(-1) ?? 0 }
}
