// A long converted document in the side panel: showing it, and translating it while one reads.
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { range } from 'es-toolkit'
import type { Sivu } from '../../../bridge/sivu'
import { fixturePdf, writeLibrary } from '../../pdf-library'
import { RunningApp } from '../../running-app'
import { startChatService } from '../../stand-ins/start-chat-service'
import { type Figure, median } from '../figure'
import { PlainPage } from '../reference/plain-page'

/**
 * Times how a converted document appears in the side panel, and how smoothly the window runs while
 * it is translated. The conversion result is written to disk before the application starts, so
 * opening the document finds it ready. withDocument gives a measurement its own library and
 * running application; showPane and translate then run in the window, where SIVU is defined.
 * translate needs the pane that showPane opens, and it replays the requests it recorded, which
 * gives the figures to compare with.
 */
declare const SIVU: Sivu

const RUNS = 3
const [FEW_ITEMS, MANY_ITEMS] = [30, 3000]
const ITEMS_PER_PAGE = 10
const PDF_DRAWING_MS = 3000 // Drawing the PDF's pages and thumbnails is not what is measured.

export async function measureParsedDocument(folder: string): Promise<Figure[]> {
  const [few, many] = [[], []] as [number[], number[]]
  for (let run = 0; run < RUNS; run++) {
    few.push(await withDocument(folder, FEW_ITEMS, (page) => page.evaluate(showPane)))
    many.push(await withDocument(folder, MANY_ITEMS, (page) => page.evaluate(showPane)))
  }
  const service = await startChatService()
  const { time, frames, bareTime, bareFrames } = await withDocument(folder, MANY_ITEMS, async (page) => {
    await page.evaluate(showPane)
    return page.evaluate(translate, service.url)
  }).finally(() => service.stop())
  const frameFigure = (what: string, share: number, limit: number): Figure => {
    // Takes the value at a given share of the sorted frames. With 101 frames and a share of 0.95
    // the index is floor(100 * 0.95) = 95, the 96th shortest; a share of 1 gives the longest. An
    // empty list gives NaN.
    const pick = (all: number[]) =>
      all.toSorted((a, b) => a - b)[Math.floor((all.length - 1) * share)] ?? Number.NaN
    return {
      what,
      value: pick(frames),
      unit: 'ms',
      limit,
      bare: { what: 'with bare requests', value: pick(bareFrames) },
    }
  }
  return [
    {
      what: 'Parsed document of 3,000 items',
      value: median(many),
      unit: 'ms',
      limit: 300,
      ratioLimit: 2,
      bare: { what: 'one of 30', value: median(few) },
    },
    {
      what: 'Translating it, 200 results a second',
      value: time,
      unit: 'ms',
      ratioLimit: 1.15,
      bare: { what: 'bare agent.streamChat', value: bareTime },
    },
    frameFigure('95 % of its frames', 0.95, 32),
    frameFigure('Its longest frame', 1, 100),
  ]
}

async function withDocument<T>(
  folder: string,
  itemCount: number,
  work: (page: PlainPage) => Promise<T>,
): Promise<T> {
  const userData = mkdtempSync(join(folder, 'parsed-'))
  // The order matters: writeConversion adds to the folders and the file.json that writeLibrary
  // leaves, and both are done before the application opens the library.
  writeLibrary(userData, [fixturePdf('paper')])
  writeConversion(join(userData, 'Sivu.library'), itemCount)
  const app = new RunningApp('dist', userData, {
    env: { SIVU_BUILTIN_PLUGINS: mkdtempSync(join(folder, 'none-')) },
  })
  try {
    await app.open()
    await app.page.getByRole('article').click()
    await app.page.frameLocator('iframe').locator('.textLayer span').first().waitFor()
    await wait(PDF_DRAWING_MS)
    const page = await PlainPage.takeOver(app)
    return await work(page).finally(() => page.close())
  } finally {
    await app.stop()
  }
}

function writeConversion(library: string, itemCount: number) {
  // The leading slash stands for the library, not the root of the disk: join puts the path below
  // that folder.
  const extractedPath = '/pdf/paper/extracted'
  const bbox = [50, 50, 500, 100]
  const sentence = 'The whale passes the quiet bay, and those who study it write down its song. '
  // Indexes divisible by five get a formula, so 3,000 items hold 600 of them. With ten items a
  // page, item 25 lies on page 2, counted from zero.
  const items = range(itemCount).map((index) => ({
    type: 'text',
    text: `Paragraph ${index}. ${sentence.repeat(4)}${index % 5 ? '' : `So $x_{${index}} = \\frac{a}{b}$.`}`,
    bbox,
    page_idx: Math.floor(index / ITEMS_PER_PAGE),
  }))
  const block = { type: 'text', bbox, lines: range(4).map(() => ({ bbox, spans: [{ content: sentence }] })) }
  const pages = range(itemCount / ITEMS_PER_PAGE).map((page_idx) => ({
    page_idx,
    page_size: [595, 842],
    para_blocks: Array(ITEMS_PER_PAGE).fill(block),
  }))
  mkdirSync(join(library, extractedPath))
  writeFileSync(join(library, extractedPath, 'content-list.json'), JSON.stringify(items))
  writeFileSync(join(library, extractedPath, 'layout.json'), JSON.stringify({ pdf_info: pages }))
  const index = join(library, 'file.json')
  // Only the first record is kept when the file is written back, which is enough for a library of
  // one PDF.
  const [record] = JSON.parse(readFileSync(index, 'utf8'))
  const parseData = { extractedPath, contentPath: `${extractedPath}/content-list.json` }
  writeFileSync(index, JSON.stringify([{ ...record, parseData }]))
}

/** Runs in the window. Returns the time from the click on the tab until its first text is painted. */
async function showPane(): Promise<number> {
  await new Promise((resolve) => requestIdleCallback(resolve))
  const tab = [...document.querySelectorAll<HTMLElement>('[role="tab"]')].find(
    (one) => one.textContent === 'MD File',
  )
  const clicked = performance.now()
  tab?.click()
  while (!document.querySelector('.markdown-block')) await new Promise(requestAnimationFrame)
  // Animation frame callbacks run before the frame is painted; this task comes after, so the
  // painting is counted.
  await new Promise((resolve) => setTimeout(resolve))
  return performance.now() - clicked
}

/** Runs in the window. Translates through the panel, then sends the same requests again without showing the results. */
async function translate(sdkBaseURL: string) {
  await SIVU.agent.createService({
    name: 'Stand-in',
    apiKey: 'k',
    sdkBaseURL,
    models: [{ id: 'chinese+pace-200' }],
  })
  // Kept for the wrapper and for the replay. If the wrapper called SIVU.agent.streamChat instead,
  // it would call itself without end.
  const { streamChat } = SIVU.agent
  const requests: Parameters<typeof streamChat>[0][] = []
  SIVU.agent.streamChat = (request) => {
    requests.push(request)
    return streamChat(request)
  }
  const until = async <T>(find: () => T) => {
    while (!find()) await new Promise((resolve) => setTimeout(resolve, 10))
    return find() as NonNullable<T>
  }
  const watch = async (work: () => Promise<unknown>) => {
    const frames: number[] = []
    const started = performance.now()
    let time = 0
    // The time stays 0 until the work settles, and a value other than 0 ends the loop below. It is
    // set on failure too, and the await after the loop then throws the error.
    const working = work().finally(() => {
      time = performance.now() - started
    })
    // The first frame counts from the start, so a block directly after the click shows up in it.
    for (let before = started; !time; before = performance.now()) {
      await new Promise(requestAnimationFrame)
      frames.push(performance.now() - before)
    }
    await working
    return { time, frames }
  }

  document.querySelector<HTMLElement>('#ai-sidebar [aria-label="Translate"]')?.click()
  const start = await until(() =>
    [...document.querySelectorAll<HTMLElement>('[role="dialog"] button:enabled')].find(
      (one) => one.textContent === 'Translate',
    ),
  )
  const own = await watch(async () => {
    start.click()
    const notice = await until(() => document.querySelector('[role="alert"]'))
    if (notice.textContent !== 'Translation successful') throw new Error(notice.textContent ?? '')
  })
  const bare = await watch(async () => {
    // Uses the original streamChat: the wrapper would add each replayed request to the list that
    // this loop walks, and it would never end.
    for (const request of requests) await streamChat(request)
  })
  return { ...own, bareTime: bare.time, bareFrames: bare.frames }
}
