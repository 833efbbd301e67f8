import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { Thread } from '../disk/thread'
import { temporaryLibrary } from '../testing/fixtures'
import { ENDLESS_TABLE_PDF, makePdf } from '../testing/pdf-fixture'
import { PdfEngine } from './pdf-engine'

const place = temporaryLibrary()
const TIMEOUT_MS = 600_000

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test.each([
  ['takes too much time', () => vi.advanceTimersByTime(TIMEOUT_MS)],
  ['takes too much memory', () => vi.spyOn(process.memoryUsage, 'rss').mockReturnValueOnce(Infinity)],
  ['aborted', (job: AbortController) => job.abort()],
])('a job that fails with "%s" makes way for the next one', async (message, exceed) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const [endless, good] = [join(place.sources, 'endless.pdf'), join(place.sources, 'good.pdf')]
  writeFileSync(endless, ENDLESS_TABLE_PDF)
  makePdf(good, { pages: ['', ''] })
  const engine = new PdfEngine({ timeoutMs: TIMEOUT_MS, memoryBytes: 2 ** 31 })
  const ask = vi.spyOn(Thread.prototype, 'ask')
  const job = new AbortController()

  const stuck = engine.read(endless, { withText: false, signal: job.signal })
  await vi.waitFor(() => expect(ask).toHaveBeenCalled())
  const waiting = engine.read(good, { withText: false })
  exceed(job)
  await expect(stuck).rejects.toThrow(message)
  expect(await waiting).toMatchObject({ pagesCount: 2 })
})
