// Reading a book in the running program, beside the bare viewer of the engine in a browser of its own.
import { setTimeout as wait } from 'node:timers/promises'
import { DEBOUNCE_FIND_POPUP_INPUT } from '../../../ui/reader/constants'
import { type Figure, median } from '../figure'
import { LONG_BOOK_PAGES, realLongBook } from '../real-documents'
import type { PlainPage } from '../reference/plain-page'
import { giveSameSize, type Programs, withPrograms } from './pdf-programs'
import { closeDocument, findBare, findInReader, jumpAhead, openBare, openDocument, scroll } from './pdf-steps'

const RUNS = 3
/** The word is on the pages 689, 715 and 2,176, so a search from page 700 has to go round the whole book. */
const WORD = 'deleting'
const WORD_COUNT = 3
const SEARCH_MS_PER_PAGE = 5
const SETTLING_MS = 2000 // the engine reads the sizes of all pages after it has shown the first one

export const measurePdf = (folder: string): Promise<Figure[]> =>
  withPrograms(folder, [{ name: 'book', pdf: realLongBook() }], compare)

async function compare(programs: Programs): Promise<Figure[]> {
  const { ours, bare } = programs
  const [our, their]: [Times[], Times[]] = [[], []]
  for (let run = 0; run < RUNS; run++) {
    if (run > 0) await ours.page.evaluate(closeDocument)
    our.push(await read(ours.page, async () => (await ours.page.evaluate(openDocument, 'book')).fromClick))
    await giveSameSize(programs)
    their.push(await read(bare.page, () => bare.page.evaluate(openBare, 'book')))
  }
  const figure = (
    what: string,
    key: keyof Times,
    unit: string,
    limit: number,
    ratioLimit?: number,
  ): Figure => ({
    what,
    unit,
    limit,
    ratioLimit,
    value: median(our.map((times) => times[key])),
    bare: { what: 'the bare viewer', value: median(their.map((times) => times[key])) },
  })
  return [
    figure('A book of 2,415 pages, first page', 'open', 'ms', 600, 1.5),
    figure('A jump to page 700', 'jump', 'ms', 300, 1.5),
    figure('Scrolling, slowest 5 % of frames', 'slowFrame', 'ms', 35),
    figure('Frames with a blank page', 'blankFrames', 'frames', 0),
    ...(await compareSearch(ours.page, bare.page)),
  ]
}

interface Times {
  open: number
  jump: number
  slowFrame: number
  blankFrames: number
}

async function read(page: PlainPage, open: () => Promise<number>): Promise<Times> {
  const times = { open: await open() }
  await wait(SETTLING_MS)
  const scrolled = await page.evaluate(scroll)
  const jump = await page.evaluate(jumpAhead)
  await wait(SETTLING_MS)
  return { ...times, jump, ...scrolled }
}

/** Times count from the last key, so ours include the pause in typing that the find bar waits for. */
async function compareSearch(page: PlainPage, barePage: PlainPage): Promise<Figure[]> {
  const our = await page.evaluate(findInReader, WORD, WORD_COUNT)
  const their = await barePage.evaluate(findBare, WORD, WORD_COUNT)
  const figure = (what: string, key: keyof typeof our, limit: number): Figure => ({
    what,
    unit: 'ms',
    limit,
    value: our[key],
    bare: { what: 'the bare viewer', value: their[key] },
  })
  return [
    figure('Finding a word 15 pages ahead', 'first', DEBOUNCE_FIND_POPUP_INPUT + 300),
    figure(
      'Finding it on all pages',
      'all',
      DEBOUNCE_FIND_POPUP_INPUT + LONG_BOOK_PAGES * SEARCH_MS_PER_PAGE,
    ),
    figure('Longest stall meanwhile', 'stall', 50),
  ]
}
