// How quickly the pages of a large learning wiki open, and how quickly typed text appears while the wiki is being stored.
import { existsSync, mkdtempSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { build } from 'vite'
import { RunningApp } from '../../running-app'
import { largeWiki, writeWiki } from '../../wiki-library'
import { endWatching, putChatTools, startWatching } from '../ai/chat-steps'
import { type Figure, median, ratio } from '../figure'
import { startBarePage } from '../pdf/pdf-programs'
import { PlainPage } from '../reference/plain-page'
import * as steps from './learning-steps'

/**
 * Opens a large wiki in one window and measures its report, its practice packs, typing in an
 * answer and the picker of sources. The report has to come first: it loads the window again and
 * opens the wiki, which the other measurements do not do themselves. They follow in a fixed order
 * and share that window. The steps run inside the page, while this side repeats them and takes the
 * medians.
 */
const RUNS = 5
const DOCUMENTS = 5000
const KEYS = 10
const SAVE_DELAY_MS = 1980
/**
 * Pages are opened by their title, so no other page of the wiki may have this one.
 */
const SMALL_PACK = '十题'

export async function measureLearningScreens(folder: string): Promise<Figure[]> {
  const userData = mkdtempSync(join(folder, 'learning-'))
  const wiki = largeWiki()
  const pack = wiki.pages.find(({ pageKind }) => pageKind === 'practice_pack')
  if (!pack) throw new Error('The sample wiki has no practice')
  // The small pack reuses the first ten questions of the large one, so the two differ in the
  // number of questions and not in their kind.
  const practiceItemIds = pack.practiceItemIds.slice(0, 10)
  const small = { ...pack, pageId: 'small', title: SMALL_PACK, content: '', practiceItemIds }
  // The wiki has to be on the disk before the application starts.
  writeWiki(userData, { ...wiki, pages: [...wiki.pages, small] }, DOCUMENTS)

  const app = new RunningApp('dist', userData)
  await app.open()
  const page = await PlainPage.takeOver(app)
  try {
    const report = await measureReport(folder, page)
    // Stands outside the returned array because the packs must be measured before the typing,
    // although their figure is listed first.
    const packs = await measurePacks(page, pack.title)
    return [packs, report, await measureTyping(page), ...(await measurePicker(page))]
  } finally {
    page.close()
    await app.stop()
  }
}

async function measurePacks(page: PlainPage, title: string): Promise<Figure> {
  const [large, small]: [number[], number[]] = [[], []]
  for (let run = 0; run < RUNS; run++) {
    // Large and small packs take turns, so each opening replaces another page. The selector
    // matches the end of the label, so it fits question 1 but not 10 or 100.
    large.push(await page.evaluate(steps.openPage, title, 'textarea[aria-label$="训练 1"]'))
    small.push(await page.evaluate(steps.openPage, SMALL_PACK, 'textarea[aria-label$="训练 1"]'))
  }
  return ratio('A pack of 1,000 questions', median(large), 2, 'a pack of 10', median(small))
}

/** The window is loaded again before each opening, because the charts are loaded with the first report. */
async function measureReport(folder: string, page: PlainPage): Promise<Figure> {
  const bare = await startBareCharts(folder)
  const [ours, theirs]: [number[], number[]] = [[], []]
  for (let run = 0; run < RUNS; run++) {
    await reload(page)
    // The reload has removed all that was put into the window, so the tools and the opened wiki
    // are needed again in each run.
    await page.evaluate(putChatTools)
    await page.evaluate(steps.openWiki)
    ours.push(
      await page.evaluate(steps.openPage, '学习诊断报告', '.recharts-bar-rectangle, .recharts-pie-sector'),
    )
    await reload(bare.page)
    theirs.push(await bare.page.evaluate(steps.awaitCharts))
  }
  await bare.stop()
  return ratio(
    'The diagnosis report with its charts',
    median(ours),
    1.5,
    'a bare page of them',
    median(theirs),
  )
}

/** The same charts on a page of their own, built as the application is. */
async function startBareCharts(folder: string) {
  const outDir = mkdtempSync(join(folder, 'bare-charts-'))
  // No configuration file is read, so only Vite's defaults and the options given here apply.
  await build({
    configFile: false,
    logLevel: 'error',
    build: { outDir, rolldownOptions: { input: 'tests/bench/reference/bare-charts.html' } },
  })
  const findFile = (url: string) => {
    // Vite keeps the path of an HTML input below the output folder, so the root address is mapped
    // to that path. Other addresses are taken as they are, and a missing file gives `undefined`.
    const path = join(outDir, url === '/' ? 'tests/bench/reference/bare-charts.html' : url)
    return existsSync(path) ? readFileSync(path) : undefined
  }
  return startBarePage(folder, findFile, 'drawnAt')
}

async function reload(page: PlainPage) {
  // Marks the old document. The new one brings its own title, which shows that the reload has
  // happened.
  await page.evaluate(() => {
    document.title = 'old'
  })
  await page.send('Page.reload')
  // A call may fail while the document is being replaced, and this counts as still old.
  while ((await page.evaluate(() => document.title).catch(() => 'old')) === 'old') await wait(50)
}

/** The whole wiki is stored two seconds after a key press, so the next one comes during the save. */
async function measureTyping(page: PlainPage): Promise<Figure> {
  await page.evaluate(steps.focusAnswer)
  await page.evaluate(startWatching)
  for (let key = 0; key < KEYS; key++) {
    await page.send('Input.dispatchKeyEvent', { type: 'keyDown', key: 'a', text: 'a' })
    await page.send('Input.dispatchKeyEvent', { type: 'keyUp', key: 'a' })
    // The waits grow from 1,980 to 2,025 ms, so the ten keys fall shortly before, at and after the
    // two seconds, and some should meet the save even if its moment shifts a little.
    await wait(SAVE_DELAY_MS + 5 * key)
  }
  const { slowestKey, slowFrame } = await page.evaluate(endWatching)
  return {
    what: 'A key in an answer, during saves',
    value: slowestKey,
    unit: 'ms',
    limit: 50,
    bare: { what: 'a slow frame meanwhile', value: slowFrame },
  }
}

async function measurePicker(page: PlainPage): Promise<Figure[]> {
  const runs: Awaited<ReturnType<typeof steps.useSourcePicker>>[] = []
  for (let run = 0; run < RUNS; run++) runs.push(await page.evaluate(steps.useSourcePicker))
  // Both figures share this reference, since each run measures its empty frame together with the
  // opening and the filtering.
  const frame = median(runs.map((run) => run.frame))
  const figure = (what: string, value: number): Figure => ({
    what,
    value,
    unit: 'ms',
    limit: 100,
    bare: { what: 'an empty frame', value: frame },
  })
  return [
    figure('The picker with 5,000 documents', median(runs.map((run) => run.opening))),
    figure('Filtering them', median(runs.map((run) => run.filtering))),
  ]
}
