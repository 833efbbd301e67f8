// Scrolling and marking pages that are full of marks already.
import { setTimeout as wait } from 'node:timers/promises'
import { makeAnnotations } from '../../pdf-library'
import { type Figure, median } from '../figure'
import { makeLongPdf } from './long-pdf'
import { type Program, type Programs, withPrograms } from './pdf-programs'
import {
  chooseTool,
  endWatching,
  findPlace,
  goToStart,
  openBare,
  openDocument,
  scroll,
  startWatching,
  zoomIn,
} from './pdf-steps'

const RUNS = 3
const MARKED_PAGES = 9 // `scroll` passes that many.
const DRAWING_MS = 1500
/**
 * Two frames at 60 Hz last 2 * 16.7 = 33.3 ms, rounded up.
 */
const TWO_FRAMES_MS = 34
const ALT = 1 // The Alt key selects text even where a mark covers it.

export function measureMarks(folder: string): Promise<Figure[]> {
  const annotations = makeAnnotations('marked', 200, MARKED_PAGES)
  return withPrograms(folder, [{ name: 'marked', pdf: makeLongPdf(100), annotations }], async (programs) => {
    await programs.ours.page.evaluate(openDocument, 'marked')
    await programs.bare.page.evaluate(openBare, 'marked')
    // Dragging goes first: it uses fixed points on the page, and the scrolling part changes the
    // zoom and the screen.
    return [...(await compareDragging(programs)), ...(await compareScrolling(programs))]
  })
}

async function compareScrolling(programs: Programs): Promise<Figure[]> {
  const figures = await scrollBoth(programs, 'Scrolling past 200 marks')
  await inBoth(programs, ({ page }) => page.evaluate(zoomIn, 2))
  figures.push(...(await scrollBoth(programs, 'The same, zoomed in twice')))
  // Undoes the zoom, as 2 * 0.5 = 1, so the dense screen is the only difference that remains for
  // the last comparison.
  await inBoth(programs, ({ page }) => page.evaluate(zoomIn, 0.5))
  // Twice the density means four times as many pixels to draw for the same layout.
  const screen = { width: 1400, height: 900, deviceScaleFactor: 2, mobile: false }
  await inBoth(programs, ({ page }) => page.send('Emulation.setDeviceMetricsOverride', screen))
  return [...figures, ...(await scrollBoth(programs, 'The same on a dense screen'))]
}

async function scrollBoth({ ours, bare }: Programs, what: string): Promise<Figure[]> {
  const run = async ({ page }: Program) => {
    // Each run has to pass the same pages, so it starts from the top and waits until the drawing
    // there has settled.
    await page.evaluate(goToStart)
    await wait(DRAWING_MS)
    return page.evaluate(scroll)
  }
  const [our, their]: Awaited<ReturnType<typeof run>>[][] = [[], []]
  // The programs take turns and never scroll at the same time, so neither slows the other, and a
  // gradual change in the machine's speed affects both.
  for (let count = 0; count < RUNS; count++) {
    our?.push(await run(ours))
    their?.push(await run(bare))
  }
  const figure = (what: string, key: 'slowFrame' | 'blankFrames', unit: string, limit: number): Figure => ({
    what,
    unit,
    limit,
    value: median((our ?? []).map((times) => times[key])),
    bare: { what: 'without marks', value: median((their ?? []).map((times) => times[key])) },
  })
  return [
    figure(what, 'slowFrame', 'ms', 35),
    figure('  frames with a blank page', 'blankFrames', 'frames', 0),
  ]
}

/** The reference is the browser's own selection of text, which is what dragging does in the bare viewer. */
async function compareDragging(programs: Programs): Promise<Figure[]> {
  await wait(DRAWING_MS)
  const { ours, bare } = programs
  const drag = async ({ page }: Program, from: Point, to: Point, keys = 0) => {
    // Both places are looked up before the watching starts, so that this work does not show up as
    // a stall.
    const places = [await page.evaluate(findPlace, ...from), await page.evaluate(findPlace, ...to)] as const
    await page.evaluate(startWatching)
    await page.drag(...places, keys)
    // Still being watched: paints and stalls that follow the end of the drag count as well.
    await wait(DRAWING_MS)
    return page.evaluate(endWatching)
  }
  // This one drag is the reference for all three of ours, including moving and drawing.
  const plain = await drag(bare, [70, 700], [400, 300])
  const selecting = await drag(ours, [70, 700], [400, 300], ALT)
  // The first point has to hit a note placed by `makeAnnotations`. If that layout changes, this
  // point has to follow.
  const moving = await drag(ours, [237, 729], [400, 500]) // a note
  // Comes last because it changes what a drag does, and nothing here switches the tool back.
  await ours.page.evaluate(chooseTool, 'Draw')
  const drawing = await drag(ours, [100, 600], [400, 200])
  // Gives two rows for each kind of drag: the median over its pointer moves, and its single
  // longest stall.
  const figure = (what: string, { moves, stall }: typeof plain): Figure[] => [
    {
      what: `${what}, pointer to paint`,
      unit: 'ms',
      limit: TWO_FRAMES_MS,
      value: median(moves),
      bare: { what: 'the bare viewer', value: median(plain.moves) },
    },
    {
      what: '  longest stall',
      unit: 'ms',
      limit: 50,
      value: stall,
      bare: { what: 'the bare viewer', value: plain.stall },
    },
  ]
  return [
    ...figure('Selecting text', selecting),
    ...figure('Moving a note', moving),
    ...figure('Drawing', drawing),
  ]
}

type Point = [x: number, y: number]

/**
 * Works on both at once, which suits preparations but not measurements, as the two would compete
 * for the processor.
 */
const inBoth = ({ ours, bare }: Programs, work: (program: Program) => Promise<unknown>) =>
  Promise.all([ours, bare].map(work))
