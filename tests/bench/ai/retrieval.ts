// Searching long documents for the passages that answer a question, and storing the embeddings that this needs.
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { RetrieveContextsRequest } from '../../../bridge/ai'
import type { Sivu } from '../../../bridge/sivu'
import { writeLibrary } from '../../pdf-library'
import { RunningApp } from '../../running-app'
import { startChatService } from '../../stand-ins/start-chat-service'
import { type Figure, median, timed } from '../figure'
import { PlainPage } from '../reference/plain-page'
import { heartbeat, longestStandstill, startIdleProcess } from '../standstill'

/**
 * Times searches through long texts and the longest standstill of the host while they run.
 * makeLibrary writes texts sized for a known number of passages, withWindow runs the application
 * on them, and search asks from within the window. measureRetrieval needs two runs over the same
 * folder: the first stores the embeddings, the second starts without them in memory.
 * measureTextbook stays in one run, so its first search includes making them. An idle Node.js
 * process and bare requests give values to compare with.
 */
declare const SIVU: Sivu

type Service = Awaited<ReturnType<typeof startChatService>>

const RUNS = 7

/** Searches a paper and a book. The first search stores their embeddings; then the application is started again. */
export async function measureRetrieval(folder: string): Promise<Figure[]> {
  const service = await startChatService()
  const idle = await startIdleProcess()
  const userData = makeLibrary(folder, { paper: 300, book: 1000 })
  try {
    await withWindow(userData, async (page) => {
      await addService(page, service)
      await page.evaluate(search, ['paper', 'book'])
    })
    return await withWindow(userData, async (page, { host }) => {
      const programs = [host, idle]
      await Promise.all(programs.map(longestStandstill)) // Forgets the standstills of the start.
      // The standstills are read directly before and after this search, so neither the start nor
      // later requests count. The bare requests are timed only after the second reading.
      const first = await page.evaluate(search, ['paper', 'book'])
      const [standstill = 0, bareStandstill = 0] = await Promise.all(programs.map(longestStandstill))
      const bare = { what: 'a bare request', value: await timeBareRequests(service) }
      // By now the first search has gone through both files, so these runs show what a repeated
      // search costs. The median of seven is the fourth shortest time.
      const again = async (what: string, names: string[]): Promise<Figure> => {
        const times: number[] = []
        for (let run = 0; run < RUNS; run++) times.push(await page.evaluate(search, names))
        return { what, value: median(times), unit: 'ms', limit: 100, bare }
      }
      return [
        {
          what: 'First search in 1,300 stored passages',
          value: first,
          unit: 'ms',
          limit: 4000,
          ratioLimit: 2,
          bare: { what: 'parsing the files', value: await timed(async () => parseVectors(userData)) },
        },
        {
          what: 'Standstill of the host meanwhile',
          value: standstill,
          unit: 'ms',
          limit: 50,
          bare: { what: 'an idle Node.js', value: bareStandstill },
        },
        await again('Another search, 300 passages', ['paper']),
        await again('Another search, 1,000 passages', ['book']),
      ]
    })
  } finally {
    idle.kill()
    service.stop()
  }
}

/** Searches a textbook whose embeddings are too large for a single string. */
export async function measureTextbook(folder: string): Promise<Figure[]> {
  const service = await startChatService()
  const idle = await startIdleProcess()
  try {
    return await withWindow(makeLibrary(folder, { textbook: 6500 }), async (page, { host }) => {
      await addService(page, service)
      const programs = [host, idle]
      await Promise.all(programs.map(longestStandstill))
      const first = await page.evaluate(search, ['textbook'])
      const [standstill = 0, bareStandstill = 0] = await Promise.all(programs.map(longestStandstill))
      const again = await page.evaluate(search, ['textbook'])
      const bare = { what: 'a bare request', value: await timeBareRequests(service) }
      return [
        { what: 'Making 6,500 passages searchable', value: first, unit: 'ms', limit: 120_000, bare },
        {
          what: 'Standstill of the host meanwhile',
          value: standstill,
          unit: 'ms',
          limit: 50,
          bare: { what: 'an idle Node.js', value: bareStandstill },
        },
        { what: 'Another search, 6,500 passages', value: again, unit: 'ms', limit: 300, bare },
      ]
    })
  } finally {
    idle.kill()
    service.stop()
  }
}

/**
 * Reads and parses the stored files one after another and drops the result. The end of the path
 * matches the service name in lower case and the model id from addService, so a change there must
 * be made here too.
 */
function parseVectors(userData: string) {
  const folder = join(userData, 'vectorStore/stand-in/wide')
  for (const name of readdirSync(folder)) JSON.parse(readFileSync(join(folder, name), 'utf8'))
}

const SENTENCES_PER_PASSAGE = 12 // A passage has 14, but the first two also end the one before.

/** `texts` gives the number of passages of each text by its name. */
function makeLibrary(folder: string, texts: Record<string, number>): string {
  const userData = mkdtempSync(join(folder, 'searching-'))
  writeLibrary(userData, [])
  const place = join(userData, 'Sivu.library/texts')
  mkdirSync(place)
  for (const [name, passages] of Object.entries(texts)) {
    // Passages start 12 sentences apart and are 14 long, so the last needs two more. For 300
    // passages this gives 3,602 sentences: the last passage starts at sentence 3,588 and ends with
    // the text. padEnd and the full stop make each sentence 100 characters long.
    const count = passages * SENTENCES_PER_PASSAGE + 2
    const sentences = Array.from(
      { length: count },
      (_, index) => `${`Sentence ${index} of it`.padEnd(99, '-')}.`,
    )
    writeFileSync(join(place, `${name}.txt`), sentences.join(''))
  }
  return userData
}

async function withWindow<T>(
  userData: string,
  work: (page: PlainPage, app: RunningApp) => Promise<T>,
): Promise<T> {
  // Node.js reads NODE_OPTIONS when a process starts, so the heartbeat has to be in the
  // environment before the application opens.
  const app = new RunningApp('dist', userData, { env: { NODE_OPTIONS: heartbeat } })
  await app.open()
  const page = await PlainPage.takeOver(app)
  try {
    return await work(page, app)
  } finally {
    page.close()
    await app.stop()
  }
}

/**
 * The address goes in as an argument because the function runs in the window, where the variables
 * of this file don't exist.
 */
const addService = (page: PlainPage, { url }: Service) =>
  page.evaluate((sdkBaseURL) => {
    const models = [{ id: 'wide', type: 'embedding' as const }]
    return SIVU.agent.createService({ name: 'Stand-in', apiKey: 'k', sdkBaseURL, models })
  }, url)

/** Runs in the window. Returns the milliseconds that the search took. */
async function search(names: string[]): Promise<number> {
  const files = names.map((name) => ({ fileId: name, path: `/texts/${name}.txt`, workspaceId: 'bench' }))
  // A cosine similarity is at least -1, so this threshold drops no passage.
  const question: RetrieveContextsRequest = { query: 'What does it say?', files, similarityThreshold: -1 }
  const started = performance.now()
  const answer = await SIVU.plugin.retrieveContexts(question)
  const time = performance.now() - started
  // An empty or failed answer could come quickly and look like a good time, so it stops the
  // benchmark. The time was taken before this check.
  if (!answer.success || !answer.data.hits.length)
    throw new Error(`Nothing was found: ${JSON.stringify(answer)}`)
  return time
}

async function timeBareRequests({ url }: Service): Promise<number> {
  // Names the same model and question as search, but goes from this process straight to the
  // service, past the application.
  const body = JSON.stringify({ model: 'wide', input: ['What does it say?'] })
  const times: number[] = []
  for (let run = 0; run < RUNS; run++)
    times.push(await timed(async () => (await fetch(`${url}/embeddings`, { method: 'POST', body })).json()))
  return median(times)
}
