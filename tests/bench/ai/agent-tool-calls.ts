// The part of `agent-tools.ts` that runs with the host's modules.
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { setTimeout as wait } from 'node:timers/promises'
import { docRead } from '../../../main/agent/tools/documents/read-tools'
import { docSearch } from '../../../main/agent/tools/documents/search-tools'
import type { ToolContext } from '../../../main/agent/tools/tool'
import { FakeWindow } from '../../../main/host/testing/fake-platform'
import { loadDocuments } from '../../../main/library'
import { writeLibrary } from '../../pdf-library'
import { type Figure, ratio, timed } from '../figure'
import { makeLongPdf } from '../pdf/long-pdf'

const IDLE_MS = 3000

export async function measureToolCalls(userData: string): Promise<Figure[]> {
  // All 30 papers share one PDF of 15 pages, so only two PDFs have to be made.
  const [paper, book] = [makeLongPdf(15), makeLongPdf(500)]
  const papers = Array.from({ length: 30 }, (_, index) => ({ name: `paper-${index}`, pdf: paper }))
  writeLibrary(userData, [...papers, { name: 'book', pdf: book }])
  const context: ToolContext = {
    workspacePath: join(userData, 'Sivu.library'),
    signalId: '',
    signal: new AbortController().signal,
    typedPaths: [],
    typedAddresses: [],
    showAddress() {},
    temporaryOutputs: new Set(),
    window: new FakeWindow(1, { page: '', title: '', size: { width: 1, height: 1 } }),
  }
  const loadBook = () => loadDocuments(join(context.workspacePath, 'pdf/book/book.pdf'))
  // Serialized in the same way as the chunks in `readToEnd`, so that cost is part of the search
  // time.
  const search = async () => JSON.stringify(await docSearch.run({ query: 'karo' }, context), null, 2)

  await loadBook() // Starts and warms up the PDF engine, for both sides.
  const bare = await timed(loadBook)
  // The same monitor over a mere timer shows how long this machine stands still without any work.
  const idle = await longestStandstillOf(() => wait(IDLE_MS))
  const figures: Figure[] = []
  // One watch spans the reading of the book and both searches, so the standstill is the worst of
  // all three.
  const standstill = await longestStandstillOf(async () => {
    const whole = await timed(() => readToEnd('book', context))
    // The elements are awaited in turn, so the second search starts after the first has ended and
    // can profit from whatever that one left behind.
    const [first, again] = [await timed(search), await timed(search)]
    figures.push(
      ratio('500 pages by doc.read', whole, 1.5, 'one loadDocuments', bare),
      ratio('doc.search over 30 documents again', again, 0.2, 'the first', first),
    )
  })
  const what = 'Longest standstill in these tools'
  return [
    ...figures,
    { what, value: standstill, unit: 'ms', limit: 100, bare: { what: 'idle', value: idle } },
  ]
}

/** Reads a document in chunks of the default size, each serialized as for the model. */
async function readToEnd(fileId: string, context: ToolContext) {
  // The length of each text moves the offset on: after chunks of 1,000 and 800 characters the next
  // one starts at 1,800.
  for (let offset = 0, hasMore = true; hasMore; ) {
    const reply = JSON.parse(JSON.stringify(await docRead.run({ fileId, offset }, context), null, 2))
    // An empty text would leave the offset where it is and could repeat the same call forever, so
    // it ends the reading with the tool's error.
    if (!reply.text) throw new Error(`doc.read gave no text: ${reply.error}`)
    offset += reply.text.length
    hasMore = reply.hasMore
  }
}

async function longestStandstillOf(work: () => Promise<unknown>): Promise<number> {
  const delays = monitorEventLoopDelay({ resolution: 1 })
  delays.enable()
  await work()
  delays.disable()
  // The histogram counts in nanoseconds, so 42,000,000 becomes 42 ms.
  return delays.max / 1e6
}
