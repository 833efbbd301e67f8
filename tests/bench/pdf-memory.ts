// What ten open books take, beside as many bare viewers. Reads Linux's own numbers.
import { setTimeout as wait } from 'node:timers/promises'
import { memoryOf } from '../processes'
import { type Figure, median } from './figure'
import { makeLongPdf } from './long-pdf'
import { type Programs, withPrograms } from './pdf-programs'
import { openBare, openDocument, scroll, showDocument, showHome } from './pdf-steps'

const COUNT = 10
const SHOWN_AGAIN = 5
const SETTLING_MS = 2000

export async function measureMemory(folder: string): Promise<Figure[]> {
  // An empty list adds no rows, so callers can join it with other figures on every platform.
  if (process.platform !== 'linux') return []
  const pdf = makeLongPdf(1158)
  const names = Array.from({ length: COUNT }, (_, index) => `Book ${index}`)
  return withPrograms(
    folder,
    names.map((name) => ({ name, pdf })),
    (programs) => openAll(programs, names),
  )
}

async function openAll({ ours, bare }: Programs, names: string[]): Promise<Figure[]> {
  const empty = memoryOf(bare.processId)
  await bare.page.evaluate(openBare, 'Book 0')
  await wait(SETTLING_MS)
  await bare.page.evaluate(scroll)
  // One book stands for all ten in the bare viewer. If the empty browser takes 300 MB and 380 MB
  // with a book, a book counts 80 MB and the reference becomes 300 + 10 * 80 = 1100 MB.
  const bareBook = memoryOf(bare.processId) - empty

  for (const name of names) {
    await ours.page.evaluate(showHome)
    await ours.page.evaluate(openDocument, name)
    await wait(SETTLING_MS)
    await ours.page.evaluate(scroll)
  }
  const all = memoryOf(ours.processId)
  const times: number[] = []
  // The loop above ended with Book 9, so Books 0 to 4 each have to come back from behind another
  // one. The pause after each keeps its remaining work out of the next time.
  for (const name of names.slice(0, SHOWN_AGAIN)) {
    times.push(await ours.page.evaluate(showDocument, name))
    await wait(SETTLING_MS)
  }
  return [
    {
      ...{ what: 'Ten books of 1,158 pages open', unit: 'MB', limit: 1800, value: all },
      bare: { what: 'bare viewers', value: empty + COUNT * bareBook },
    },
    {
      ...{ what: 'Showing a hidden one again', unit: 'ms', limit: 100, value: median(times) },
      bare: { what: 'a frame', value: 1000 / 60 },
    },
  ]
}
