// From the last byte of arXiv's answer until its rows are painted.
import { join } from 'node:path'
import { RunningApp } from '../running-app'
import { paperFeed, startArxiv } from '../stand-ins/arxiv'
import { type Figure, median } from './figure'

/** The page has been drawn when the first answer comes, as with the real service. The delay isn't counted. */
const ANSWER_DELAY_MS = 1500

/** The search terms, each with the number of the first paper that it finds. */
const SEARCHES = { Footnotes: 2, Sparse: 3, Marginalia: 4, Reading: 5 }

export async function measureArxiv(folder: string): Promise<Figure[]> {
  const arxiv = await startArxiv(ANSWER_DELAY_MS)
  const env = { SIVU_ARXIV_URL: arxiv.url, SIVU_BUILTIN_PLUGINS: join(folder, 'no-plugins') }
  const app = new RunningApp('dist', join(folder, 'arxiv'), { env })
  try {
    await app.open()
    const { page } = app
    const [first] = await Promise.all([
      page.evaluate(answerUntilPainted, 1),
      page.getByRole('link', { name: 'Arxiv' }).click(),
    ])
    const later: number[] = []
    for (const [term, number] of Object.entries(SEARCHES)) {
      await page.getByPlaceholder('Enter search terms').fill(term)
      const [ms] = await Promise.all([
        page.evaluate(answerUntilPainted, number),
        page.keyboard.press('Enter'),
      ])
      later.push(ms)
    }
    const feed = paperFeed(Array.from({ length: 20 }, (_, index) => index + 1))
    const bare = { what: 'parsed into plain rows', value: await page.evaluate(paintPlainRows, feed) }
    return [
      { what: 'arXiv: first answer to its rows', value: first, unit: 'ms', limit: 100, bare },
      { what: 'arXiv: a later answer to its rows', value: median(later), unit: 'ms', limit: 100, bare },
    ]
  } finally {
    await app.stop()
    arxiv.stop()
  }
}

/** Runs in the page. */
async function answerUntilPainted(firstPaper: number): Promise<number> {
  performance.clearResourceTimings()
  const firstRow = () => document.querySelector('table[aria-label="Arxiv"] tbody tr')?.textContent
  while (!firstRow()?.startsWith(`Paper ${firstPaper}:`)) await new Promise(requestAnimationFrame)
  await new Promise((resolve) => setTimeout(resolve)) // The frame is painted before the next task.
  const answer = performance.getEntriesByType('resource').find(({ name }) => name.includes('/api/query'))
  return performance.now() - (answer as PerformanceResourceTiming).responseEnd
}

/** Runs in the page. */
async function paintPlainRows(xml: string): Promise<number> {
  const started = performance.now()
  const list = document.body.appendChild(document.createElement('div'))
  list.style.cssText = 'position: fixed; inset: 0'
  for (const entry of new DOMParser().parseFromString(xml, 'text/xml').querySelectorAll('entry')) {
    list.appendChild(document.createElement('div')).textContent = entry.textContent
  }
  await new Promise(requestAnimationFrame)
  await new Promise((resolve) => setTimeout(resolve))
  return performance.now() - started
}
