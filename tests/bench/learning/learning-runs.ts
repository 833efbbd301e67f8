// How long it takes to generate pages from a book, to start with a large wiki, and to store a change of it.
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { WikiRecord } from '../../../ui/wiki/record'
import { writeLibrary } from '../../pdf-library'
import { RunningApp } from '../../running-app'
import { startLearningService } from '../../stand-ins/learning-service'
import { startChatService } from '../../stand-ins/start-chat-service'
import { largeWiki, writeWiki } from '../../wiki-library'
import { storesOf } from '../../window-stores'
import { timeBareResult } from '../ai/agent-bare-turn'
import { type Figure, median, ratio, timed } from '../figure'

/**
 * Measures the generation of pages from a book, and the start and saving with a large wiki. For
 * the book a local service answers the questions and records them, so a run can be judged by its
 * time and by how many it asked. One run succeeds, the next is made to fail on a changed book, and
 * the last one shows how much has to be asked again. For the wiki, starts with and without it
 * alternate, and then changes of it are timed beside plain saves.
 */
const CHUNKS = 24
const QUESTIONS = CHUNKS + 2 // The chapters are put in order, and then the pages are written.
/**
 * Counted from 1, like the chapters. After the failure the limit is 26 - 20 + 1 = 7 questions:
 * five for the fragments 20 to 24 and two for the order and the pages.
 */
const FAILING_CHUNK = 20
/**
 * Half of them run before the measured generation and half after it, so a machine that becomes
 * slower meanwhile affects the reference too.
 */
const BARE_TURNS = 6
/** Any schema that the service answers. */
const PLAN = { type: 'object', properties: { planTitle: { type: 'string' } }, required: ['planTitle'] }
const STARTS = 5
const CHANGES = 15

export async function measureLearningRuns(folder: string): Promise<Figure[]> {
  return [...(await measureBook(folder)), ...(await measureLargeWiki(folder))]
}

/** Two editions differ from the failing fragment on, and are the same before it. */
function writeBook(userData: string, edition: string) {
  const chapters = Array.from({ length: CHUNKS }, (_, index) => {
    // Chapters 1 to 19 are equal in both editions, while 20 to 24 contain the edition's name.
    const isRevised = index + 1 >= FAILING_CHUNK
    // Each chapter has to end up as one fragment, because the expected numbers of questions rest
    // on 24 of them.
    return `第 ${index + 1} 章 ${isRevised ? edition : ''} ${'x'.repeat(7000)}`
  })
  writeLibrary(userData, [{ name: 'book', text: chapters.join('\n\n') }])
}

async function measureBook(folder: string): Promise<Figure[]> {
  const userData = mkdtempSync(join(folder, 'reading-'))
  const sources = [{ fileId: 'book', status: 'indexed', lastIndexedAt: Date.now() }]
  writeBook(userData, 'first')
  // Works only after `writeBook`, since the parent folder has to exist.
  mkdirSync(join(userData, 'Sivu.library/wiki-data'))
  // The id has to match the one given to `runGeneration`, and the file id the name of the book.
  const wiki = { wikiId: 'w', sources, sourceFileIds: ['book'] }
  writeFileSync(join(userData, 'Sivu.library/wiki-data/w.json'), JSON.stringify(wiki))
  const [service, words] = await Promise.all([startLearningService(), startChatService()])
  const app = new RunningApp('dist', userData)
  await app.open()
  try {
    const run = await prepareRuns(app, service.url, words.url)
    const timeBareTurns = async () => {
      const times: number[] = []
      while (times.length < BARE_TURNS / 2) times.push(await timeBareResult(userData, service.url, PLAN))
      return times
    }
    await timeBareResult(userData, service.url, PLAN) // The first one reads the SDK from the disk.
    const before = await timeBareTurns()
    // Forgets the bare turns, which asked the same service. The array is emptied in place, because
    // the service goes on adding to it.
    service.asked.length = 0
    const value = await timed(run)
    // Has to be read before the second half of the bare turns, which would add to it.
    const questionCount = service.asked.length
    const bare = median([...before, ...(await timeBareTurns())]) * QUESTIONS

    // The book is replaced while the application runs, so the next run meets new text from
    // fragment 20 on.
    writeBook(userData, 'second')
    // The line break ends the number. Without it, a failing fragment 2 would also match 20 to 24.
    service.change = (_question, context) =>
      context.includes(`chunkIndex: ${FAILING_CHUNK}\n`) ? { status: 429 } : undefined
    // This run is meant to fail, and its error must not end the measurement. The next run has no
    // such catch, so a failure there does.
    await run().catch(() => {})
    service.change = () => undefined
    service.asked.length = 0
    await run()
    const count = (what: string, value: number, limit: number): Figure => ({
      what,
      value,
      unit: 'requests',
      limit,
      bare: { what: 'the least', value: limit },
    })
    return [
      ratio('Pages from a book of 24 fragments', value, 1.2, `${QUESTIONS} bare turns`, bare),
      count('Questions for it', questionCount, QUESTIONS),
      count(`After a 429 at fragment ${FAILING_CHUNK}`, service.asked.length, QUESTIONS - FAILING_CHUNK + 1),
    ]
  } finally {
    service.stop()
    words.stop()
    await app.stop()
  }
}

/** Returns a function that generates the pages, and throws when the run fails. */
async function prepareRuns({ page }: RunningApp, tutorUrl: string, wordsUrl: string) {
  for (const service of [
    { name: 'Tutor', apiKey: 'k', sdkBaseURL: tutorUrl, models: [{ id: 'lantern' }] },
    { name: 'Words', apiKey: 'k', sdkBaseURL: wordsUrl, models: [{ id: 'bow', type: 'embedding' as const }] },
  ])
    await page.evaluate((record) => SIVU.agent.createService(record), service)
  const stores = await storesOf(page)
  return async () => {
    // A failed generation resolves with a message instead of rejecting, so the message is carried
    // out of the window and thrown here.
    const failure = await stores.evaluate(async ({ wikiStore, dataStore, workspaceStore }) => {
      const result = await wikiStore.runGeneration('w', {
        serviceId: 'tutor',
        modelId: 'lantern',
        prompt: '',
        workflowId: 'textbook_deep_review',
        workspaceFiles: dataStore.originFileData,
        workspacePath: workspaceStore.curWorkspace?.path,
      })
      return result.success ? undefined : result.message
    })
    if (failure) throw new Error(failure)
  }
}

async function measureLargeWiki(folder: string): Promise<Figure[]> {
  const [withWiki, without] = ['large-', 'small-'].map((name) => mkdtempSync(join(folder, name))) as [
    string,
    string,
  ]
  writeWiki(withWiki, largeWiki())
  writeLibrary(without, [])
  const timeStart = async (userData: string) => {
    const app = new RunningApp('dist', userData)
    // Only the opening is timed, not the stop that follows.
    const time = await timed(() => app.open())
    await app.stop()
    return time
  }
  for (const userData of [withWiki, without]) await timeStart(userData) // New profiles are slower.
  const starts: [number[], number[]] = [[], []]
  for (let run = 0; run < STARTS; run++) {
    starts[0].push(await timeStart(withWiki))
    starts[1].push(await timeStart(without))
  }
  // Comes after the starts, because it changes the wiki that they load.
  const { stored, bare } = await timeChanges(withWiki)
  return [
    ratio('The start with a large wiki', median(starts[0]), 1.2, 'without', median(starts[1])),
    ratio('A change of it until it is stored', median(stored), 2, 'one save of it', median(bare)),
  ]
}

async function timeChanges(userData: string) {
  const app = new RunningApp('dist', userData)
  await app.open()
  const stores = await storesOf(app.page)
  const times = await stores.evaluate(async ({ wikiStore }, count) => {
    const wiki = wikiStore.selectedWiki as WikiRecord
    // The function runs in the window, where the imported `timed` does not exist. For the same
    // reason the number of changes is passed as an argument.
    const timed = async (work: () => Promise<unknown>) => {
      const started = performance.now()
      await work()
      return performance.now() - started
    }
    const [stored, bare]: [number[], number[]] = [[], []]
    for (let change = 0; change < count; change++) {
      // The name differs in each round, so every update has something new to store.
      stored.push(await timed(() => wikiStore.updateBrief(wiki.wikiId, { name: `${change}` })))
      bare.push(await timed(() => SIVU.file.saveWikiDataItem({ ...wiki })))
    }
    return { stored, bare }
  }, CHANGES)
  await app.stop()
  return times
}
