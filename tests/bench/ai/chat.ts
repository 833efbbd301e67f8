// Asking in the running program, beside an empty page and a bare request at the same time.
import { statSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { startOllama } from '../../stand-ins/start-ollama'
import { type Figure, median } from '../figure'
import { LONG_CHAT, writeLongChat } from './chat-library'
import { type ChatPrograms, withChatPrograms } from './chat-programs'
import * as steps from './chat-steps'

const RUNS = 5

export const measureChat = (folder: string): Promise<Figure[]> =>
  withChatPrograms(folder, writeLongChat, async (programs) => {
    const { ours, service } = programs
    // The measurements below depend on their order. The questions are asked with "slow", then
    // `measurePieces` changes from "slow" to "timed" and `measureLongAnswer` from "timed" to
    // "long". `chooseModel` finds the menu by the name of the current model, so it would wait
    // forever if that were another one.
    const models = ['slow', 'timed', 'long'].map((id) => ({ id }))
    await ours.evaluate((service) => SIVU.agent.createService(service), {
      name: 'Stand-in',
      apiKey: 'k',
      sdkBaseURL: service.url,
      models,
    })
    await ours.evaluate(steps.showChats)
    return [
      ...(await measureOpening(programs)),
      ...(await measureQuestions(programs)),
      ...(await measurePieces(programs)),
      ...(await measureLongAnswer(programs)),
    ]
  })

async function measureOpening(programs: ChatPrograms): Promise<Figure[]> {
  const runs: Awaited<ReturnType<typeof watched<number>>>[] = []
  for (let run = 0; run < RUNS; run++) {
    // Leaves the long chat, so that every run has to open it again.
    await programs.ours.evaluate(steps.startNewChat)
    runs.push(
      await watched(programs, async () => {
        // The time is fixed before the pause that follows. The pause only prolongs the watching,
        // so that late drawing counts among the stalls.
        const shown = await programs.ours.evaluate(steps.openChat, LONG_CHAT.name, LONG_CHAT.ending)
        await wait(500) // Messages near the visible ones are drawn, too.
        return shown
      }),
    )
  }
  // Takes the median of each quantity by itself, so the figures may stem from different runs.
  // Stalls of 20, 90, 30, 25 and 40 ms give 30.
  const of = (value: (run: (typeof runs)[number]) => number) => median(runs.map(value))
  return [
    {
      what: 'A chat of 200 answers, the last one',
      value: of(({ result }) => result),
      unit: 'ms',
      limit: 300,
      bare: { what: 'a slow empty frame', value: of(({ empty }) => empty.slowFrame) },
    },
    {
      what: 'Longest stall meanwhile',
      value: of(({ ours }) => ours.stall),
      unit: 'ms',
      limit: 100,
      bare: { what: 'an empty page', value: of(({ empty }) => empty.stall) },
    },
  ]
}

/** Does the work while both pages are watched. */
async function watched<T>({ ours, empty }: ChatPrograms, work: () => Promise<T>) {
  // Results come back in this order, which the destructuring below relies on.
  const pages = [ours, empty]
  // Both pages are watched over the same stretch of time, so a load on the machine shows in both.
  await Promise.all(pages.map((page) => page.evaluate(steps.startWatching)))
  const result = await work()
  const [our, their] = await Promise.all(pages.map((page) => page.evaluate(steps.endWatching)))
  return { result, ours: our as steps.Watched, empty: their as steps.Watched }
}

/** Measures with an Ollama that doesn't answer, like one on a machine that is off. */
async function measureQuestions({ ours, service }: ChatPrograms): Promise<Figure[]> {
  const ollama = await startOllama({ waitMs: 60_000 })
  // Points the service "ollama" to the silent server before the first question, so that all runs
  // are measured beside it.
  await ours.evaluate(
    (sdkBaseURL) => SIVU.agent.updateService({ serviceId: 'ollama', updatedService: { sdkBaseURL } }),
    ollama.url,
  )
  const our: Delays[] = []
  const bare: Delays[] = []
  for (let run = 0; run < RUNS; run++) {
    // Without a new chat, a question would follow the stopped answer of the run before.
    await ours.evaluate(steps.startNewChat)
    our.push(
      await delaysOf(
        service,
        () => ours.evaluate(steps.ask, 'Why?'),
        () => ours.evaluate(steps.stopAnswer),
      ),
    )
    // A controller that has aborted stays aborted, so each run needs its own.
    const request = new AbortController()
    bare.push(
      await delaysOf(
        service,
        async () => {
          // Not awaited, because the time of asking has to be returned at once and the response
          // comes later.
          askBare(service, 'slow', request.signal).catch(() => {}) // The abort rejects it.
          return Date.now()
        },
        async () => {
          request.abort()
          return Date.now()
        },
      ),
    )
  }
  ollama.stop()
  // Both figures are built from the same runs, and `key` picks which of the two delays is used.
  const figure = (what: string, key: keyof Delays): Figure => ({
    what,
    value: median(our.map((one) => one[key])),
    unit: 'ms',
    limit: 200,
    bare: { what: 'a bare request', value: median(bare.map((one) => one[key])) },
  })
  return [
    figure('From Enter to the service', 'sending'),
    figure('From Stop to its closed connection', 'stopping'),
  ]
}

type Service = ChatPrograms['service']

interface Delays {
  sending: number
  stopping: number
}

/** `ask` and `stop` return the time at which they did so. */
async function delaysOf(
  service: Service,
  ask: () => Promise<number>,
  stop: () => Promise<number>,
): Promise<Delays> {
  // The loops below take the first entry of the log for this question, so entries of earlier ones
  // have to be gone.
  await service.clearLog()
  const asked = await ask()
  // Looking only every 20 ms costs no precision, since the service notes the time of arrival
  // itself.
  while ((await service.log()).length === 0) await wait(20)
  await wait(500) // the first word is on the screen
  const stopped = await stop()
  for (;;) {
    const [request] = await service.log()
    // Until the request has a duration, it is looked up again. Asked at 1,000, arrived at 1,040,
    // stopped at 1,620 and lasted 600 ms: sending took 40 ms, and stopping 1,040 + 600 - 1,620 =
    // 20 ms.
    if (request?.ms) return { sending: request.at - asked, stopping: request.at + request.ms - stopped }
    await wait(20)
  }
}

/**
 * The body holds no messages, only the model, by whose name the kind of answer is requested.
 */
const askBare = ({ url }: Service, model: string, signal?: AbortSignal) =>
  fetch(`${url}/chat/completions`, { method: 'POST', body: JSON.stringify({ model, stream: true }), signal })

async function measurePieces({ ours, service }: ChatPrograms): Promise<Figure[]> {
  await ours.evaluate(steps.startNewChat)
  await ours.evaluate(steps.chooseModel, 'slow', 'timed')
  await ours.evaluate(steps.ask, 'How late is it?')
  // Both answers are read at the same time, so the bare delays are taken under the same load as
  // those of the window.
  const [delays, bareDelays] = await Promise.all([ours.evaluate(steps.readDelays), readBareDelays(service)])
  return [
    {
      what: 'From a piece to its text on the screen',
      value: median(delays),
      unit: 'ms',
      limit: 50,
      bare: { what: 'a bare request', value: median(bareDelays) },
    },
  ]
}

async function readBareDelays(service: Service): Promise<number[]> {
  const { body } = await askBare(service, 'timed')
  const delays: number[] = []
  for await (const piece of body ?? []) {
    // Looks for a quote, 13 digits and a space, which is a time in milliseconds at the start of a
    // string. Pieces without one are skipped, and of several times in one piece only the first
    // counts.
    const time = /"(\d{13}) "/.exec(new TextDecoder().decode(piece))?.[1]
    // A piece that was sent at 5,100 and read at 5,104 adds 4 ms.
    if (time) delays.push(Date.now() - Number(time))
  }
  return delays
}

/** 20,000 characters with formulas and code in 8 seconds, while somebody types into the search for chats. */
async function measureLongAnswer(programs: ChatPrograms): Promise<Figure[]> {
  const { ours, service, userData } = programs
  const list = join(userData, 'Sivu.library/conversations.json')
  await ours.evaluate(steps.startNewChat)
  await ours.evaluate(steps.chooseModel, 'timed', 'long')
  // Makes the request of the long answer the first entry, which is read below.
  await service.clearLog()
  // Counting starts before the question is asked, so that writing the question is included.
  const writes = countWrites(list)
  const answer = await watchAnswer(programs, 'Tell me everything')
  const [request] = await service.log()
  // The request ended at `at + ms`, and the result is the last change of the chat. A request from
  // 1,000 that lasted 8,000 ms and a last change at 9,120 leave 120 ms for completing the text.
  const completionMs = answer.result - (request?.at ?? 0) - (request?.ms ?? 0)
  return [
    ...frameFigures(answer),
    pageFigure('From its last piece to the whole of it', completionMs, 500, 0),
    {
      what: 'Writes meanwhile',
      value: writes.end(),
      unit: 'writes',
      limit: 6,
      bare: { what: 'question and answer', value: 2 },
    },
  ]
}

/** The result is the time at which the answer was complete. */
export const watchAnswer = (programs: ChatPrograms, question: string) =>
  watched(programs, async () => {
    // Asking comes before the focus moves, and the focus before the typing, because the dispatched
    // keys go to whichever element has the focus.
    await programs.ours.evaluate(steps.ask, question)
    await programs.ours.evaluate(steps.focusSearch)
    // Runs beside the answer and isn't awaited here.
    const typing = typeInBothPages(programs)
    const complete = await programs.ours.evaluate(steps.awaitAnswer)
    // Waits for the last key to be sent, so that no typing goes on after the watching has ended.
    await typing.end()
    return complete
  })

/**
 * Shared with the turns of the agent, so long answers of both kinds are held to the same limits.
 */
export const frameFigures = ({ ours, empty }: Record<'ours' | 'empty', steps.Watched>): Figure[] => [
  pageFigure('A long answer, slowest 5 % of frames', ours.slowFrame, 32, empty.slowFrame),
  pageFigure('Its longest frame', ours.longestFrame, 100, empty.longestFrame),
  pageFigure('A key pressed meanwhile', ours.slowestKey, 50, empty.slowestKey),
]

const pageFigure = (what: string, value: number, limit: number, bareValue: number): Figure => ({
  what,
  value,
  unit: 'ms',
  limit,
  bare: { what: 'an empty page', value: bareValue },
})

/** Counts changes of the modification time, since each write replaces the file. */
function countWrites(path: string) {
  // The time at the start is the reference, so the write that created the file isn't counted.
  let [count, last] = [0, statSync(path).mtimeMs]
  const timer = setInterval(() => {
    const { mtimeMs } = statSync(path)
    // Each look adds one at most, so writes that fall between two looks count as one.
    if (mtimeMs !== last) count++
    last = mtimeMs
  }, 10)
  return {
    end() {
      // Without this the timer would go on looking at the file after the measurement.
      clearInterval(timer)
      return count
    },
  }
}

/** Presses a key in both pages again and again. */
function typeInBothPages({ ours, empty }: ChatPrograms) {
  // The loop reads this before each key, and `end` sets it.
  let isOver = false
  const typing = (async () => {
    while (!isOver) {
      // A key that carries text also types it, so the search has to react to every press.
      const key = { type: 'keyDown', text: 'a', key: 'a' }
      // Sent to both pages together, and the next key waits until both have taken this one.
      await Promise.all([ours, empty].map((page) => page.send('Input.dispatchKeyEvent', key)))
      await wait(200)
    }
  })()
  return {
    async end() {
      isOver = true
      // The loop may be in its pause of 200 ms, so ending can take that long.
      await typing
    },
  }
}
