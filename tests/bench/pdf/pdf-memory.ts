// The memory of all processes together while many books are open. Reads Linux's own numbers. No other browser may run
// meanwhile, because only half of the memory that two browsers share would count for each.
import { setTimeout as wait } from 'node:timers/promises'
import { memoryOf } from '../../processes'
import { type Figure, median, ratio, timed } from '../figure'
import { realBooks } from '../real-documents'
import type { PlainPage } from '../reference/plain-page'
import { type Program, startWithLibrary } from './pdf-programs'
import {
  closeLastTab,
  openDocument,
  putTools,
  scroll,
  showDocument,
  showHome,
  whenPageDrawn,
} from './pdf-steps'

const COUNT = 20
const RETURNS = 6
const MEMORY_LIMIT_MB = 1200
const SETTLING_MS = 2000
const COLLECTING_MS = 20_000 // The browser returns the memory of closed frames when it has been idle for a while.

export async function measureMemory(folder: string): Promise<Figure[]> {
  if (process.platform !== 'linux') return []
  const books = realBooks()
  const documents = Array.from({ length: COUNT }, (_, index) => ({
    name: nameOf(index),
    pdf: books[index % books.length] as Buffer,
  }))
  const program = await startWithLibrary(folder, documents)
  try {
    await program.page.evaluate(putTools)
    return await openAll(program)
  } finally {
    await program.stop()
  }
}

const nameOf = (index: number) => `Book ${String(index).padStart(2, '0')}`

async function openAll({ page, processId }: Program): Promise<Figure[]> {
  await wait(SETTLING_MS)
  const bare = { what: 'Sivu with no book', value: memoryOf(processId) }
  const figures: Figure[] = []
  const openings: number[] = []
  for (let index = 0; index < COUNT; index++) {
    await page.evaluate(showHome)
    await page.evaluate(openDocument, nameOf(index))
    await wait(SETTLING_MS)
    await page.evaluate(scroll)
    if (index < RETURNS) openings.push(await reopen(page, nameOf(index)))
    const count = index + 1
    if (count % 10) continue
    await wait(COLLECTING_MS)
    const what = `${count} real books open, all processes`
    figures.push({ what, unit: 'MB', limit: MEMORY_LIMIT_MB, value: memoryOf(processId), bare })
  }

  const switches: number[] = []
  for (const index of [COUNT - 3, COUNT - 2, COUNT - 1]) {
    switches.push(await page.evaluate(showDocument, nameOf(index)))
    await wait(SETTLING_MS)
  }
  const returns: number[] = []
  for (let index = 0; index < RETURNS; index++) {
    returns.push(
      await timed(async () => {
        await page.evaluate(showDocument, nameOf(index))
        await page.evaluate(whenPageDrawn)
      }),
    )
    await wait(SETTLING_MS)
  }
  return [
    ...figures,
    {
      what: 'Showing one of the last three',
      unit: 'ms',
      limit: 100,
      value: median(switches),
      bare: { what: 'a frame', value: 1000 / 60 },
    },
    ratio('Showing an earlier one', median(returns), 1.2, 'its opening there', median(openings)),
  ]
}

/** Opens a closed book again, at the page where it was left, so that the time compares with a return to its tab. */
async function reopen(page: PlainPage, name: string): Promise<number> {
  await page.evaluate(closeLastTab)
  await page.evaluate(showHome)
  await wait(SETTLING_MS)
  return timed(async () => {
    await page.evaluate(openDocument, name)
    await page.evaluate(showDocument, name) // Waits until all visible pages are drawn.
    await page.evaluate(whenPageDrawn)
  })
}
