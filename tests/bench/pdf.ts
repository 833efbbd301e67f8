// Reading a book in the running program, beside the bare viewer of the engine in a browser of its own.
import { setTimeout as wait } from 'node:timers/promises'
import { DEBOUNCE_FIND_POPUP_INPUT } from '../../ui/reader/constants'
import { type Figure, median } from './figure'
import { makeLongPdf } from './long-pdf'
import { giveSameSize, type Programs, withPrograms } from './pdf-programs'
import { closeDocument, findBare, findInReader, jumpAhead, openBare, openDocument, scroll } from './pdf-steps'
import type { PlainPage } from './plain-page'

const RUNS = 3
const PAGES = 1158
const WORD = 'needle'
/**
 * Depends on PAGES: one occurrence in each full hundred of pages gives 11 for 1158 pages.
 */
const WORD_COUNT = 11
const SETTLING_MS = 2000 // the engine reads the sizes of all pages after it has shown the first one

export const measurePdf = (folder: string): Promise<Figure[]> =>
  withPrograms(folder, [{ name: 'book', pdf: makeLongPdf(PAGES) }], compare)

async function compare(programs: Programs): Promise<Figure[]> {
  const { ours, bare } = programs
  const [our, their]: [Times[], Times[]] = [[], []]
  for (let run = 0; run < RUNS; run++) {
    // Each run has to start without the book open. The last run leaves it open, and the search
    // below relies on that.
    if (run > 0) await ours.page.evaluate(closeDocument)
    our.push(await read(ours.page, async () => (await ours.page.evaluate(openDocument, 'book')).fromClick))
    // Comes after our book is open, because the size is taken from the pages it shows, and before
    // the bare viewer is read, so that scrolling covers the same space in both.
    await giveSameSize(programs)
    their.push(await read(bare.page, () => bare.page.evaluate(openBare, 'book')))
  }
  // Takes the middle of the runs for one key of `Times`: readings of 410, 380 and 520 ms give 410,
  // so a single slow run does not decide the figure.
  const figure = (
    what: string,
    key: keyof Times,
    unit: string,
    limit: number,
    ratioLimit?: number,
  ): Figure => ({
    ...{ what, unit, limit, ratioLimit, value: median(our.map((times) => times[key])) },
    bare: { what: 'the bare viewer', value: median(their.map((times) => times[key])) },
  })
  return [
    figure('A book of 1,158 pages, first page', 'open', 'ms', 600, 1.5),
    figure('A jump to page 700', 'jump', 'ms', 300, 1.5),
    figure('Scrolling, slowest 5 % of frames', 'slowFrame', 'ms', 35),
    figure('Frames with a blank page', 'blankFrames', 'frames', 0),
    ...(await compareSearch(ours.page, bare.page)),
  ]
}

/**
 * The readings of one run in one program. All are milliseconds except `blankFrames`, which is a
 * count.
 */
interface Times {
  open: number
  jump: number
  slowFrame: number
  blankFrames: number
}

/**
 * Only the opening differs between the two programs, so it is passed in. Everything after it is
 * the same for both.
 */
async function read(page: PlainPage, open: () => Promise<number>): Promise<Times> {
  const times = { open: await open() }
  await wait(SETTLING_MS)
  const scrolled = await page.evaluate(scroll)
  const jump = await page.evaluate(jumpAhead)
  // Lets the drawing after the jump finish, so that it does not slow down the other program, which
  // is read next.
  await wait(SETTLING_MS)
  return { ...times, jump, ...scrolled }
}

/** The word stands on the page shown, too. */
async function compareSearch(page: PlainPage, barePage: PlainPage): Promise<Figure[]> {
  const our = await page.evaluate(findInReader, WORD, WORD_COUNT)
  const their = await barePage.evaluate(findBare, WORD, WORD_COUNT)
  // `delay` is taken off our value only, because our search field waits that long before it starts
  // searching. The stall is a duration of its own and has nothing to subtract.
  const figure = (what: string, key: keyof typeof our, limit: number, delay = 0): Figure => ({
    ...{ what, unit: 'ms', limit, value: our[key] - delay },
    bare: { what: 'the bare viewer', value: their[key] },
  })
  return [
    figure('Finding a word, the first match', 'first', 300, DEBOUNCE_FIND_POPUP_INPUT),
    figure('Finding it on all pages', 'all', 6000, DEBOUNCE_FIND_POPUP_INPUT),
    figure('Longest stall meanwhile', 'stall', 50),
  ]
}
