// A Word file of 3,800 paragraphs: opening, translating and exporting it.
import { existsSync, mkdtempSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import writeDocx from '@turbodocx/html-to-docx'
import type { Page } from 'playwright-core'
import { dropFiles } from '../../drop-files'
import { fixturePdf, writeLibrary } from '../../pdf-library'
import { RunningApp } from '../../running-app'
import { samplePath } from '../../samples'
import { startChatService } from '../../stand-ins/start-chat-service'
import { chooseTranslationService, pandoc, startTranslation } from '../../word-files'
import { type Figure, median, ratio, timed } from '../figure'
import { heartbeat, longestStandstill, standstillFigure, startIdleProcess } from '../standstill'

declare const docx: typeof import('docx-preview')

type Service = Awaited<ReturnType<typeof startChatService>>

const RUNS = 3
/**
 * Counted in requests of the service's log at both ends of the run, so it means paragraphs as long
 * as a paragraph is one request.
 */
const BATCH_PARAGRAPHS = 100
/**
 * A floor below the 3,800 of the file: a translation that breaks off early fails instead of giving
 * a flattering time.
 */
const MIN_PARAGRAPHS = 3000
const LONG_WAIT = { timeout: 600_000 }
/**
 * The order counts: docx-preview looks for the global JSZip, which the first script defines.
 */
const BARE_RENDERER = ['jszip/dist/jszip.min.js', 'docx-preview/dist/docx-preview.min.js']

/**
 * Opens the file once untimed, then measures. The awaits inside the returned array run in order,
 * and each step needs the one before: the opening leaves the file open in a tab, the export reads
 * its untranslated pages, and the translation changes them last.
 */
export async function measureWordFile(folder: string): Promise<Figure[]> {
  const userData = mkdtempSync(join(folder, 'word-'))
  const [source, target] = [join(userData, 'Policy.docx'), join(userData, 'exported.docx')]
  await pandoc(samplePath('debian-policy', 'policy.epub'), '-o', source)
  writeLibrary(userData, [fixturePdf('geometry')])
  // Node.js reads NODE_OPTIONS when it starts, so the heartbeat has to be set before the
  // application opens.
  const env = { SIVU_BUILTIN_PLUGINS: join(userData, 'none'), NODE_OPTIONS: heartbeat }
  const app = new RunningApp('dist', userData, { dialogs: [target], env })
  const service = await startChatService()
  try {
    await app.open()
    await chooseTranslationService(app.page, service.url, 'plain')
    await dropFiles(app.page.getByRole('article').first(), [source])
    // The first opening isn't timed. Waiting for a footer makes sure that a tab is there for the
    // first run to close.
    await app.page.frameLocator('iframe:visible').locator('.docx-footer').first().waitFor(LONG_WAIT)
    return [
      await measureOpening(app.page, source),
      ...(await measureExport(app, target)),
      await measureTranslation(app.page, service),
    ]
  } finally {
    service.stop()
    await app.stop()
  }
}

async function measureOpening(page: Page, source: string): Promise<Figure> {
  // Runtime.evaluate runs the sources as top-level scripts, so the global `docx` that they define
  // is still there when renderBare is called.
  const session = await page.context().newCDPSession(page)
  for (const script of BARE_RENDERER)
    await session.send('Runtime.evaluate', { expression: readFileSync(`node_modules/${script}`, 'utf8') })
  const [ours, bare] = [[], []] as [number[], number[]]
  // A run closes the tab, draws with the bare renderer and then opens the file by a click. This
  // way both sides take turns on the same page, and the last run leaves the file open for the
  // export.
  for (let run = 0; run < RUNS; run++) {
    await page.getByRole('button', { name: 'Close tab' }).click()
    bare.push(await page.evaluate(renderBare, readFileSync(source, 'base64')))
    ours.push(await page.getByRole('article').filter({ hasText: 'Policy' }).evaluate(clickToText))
  }
  return ratio('Word file, click to text', median(ours), 1.3, 'the bare renderer', median(bare))
}

/**
 * Runs in the page, where it can reach only its argument and the page's globals. The file
 * therefore comes as base64 text, and decoding it is over before the clock starts.
 */
async function renderBare(base64: string): Promise<number> {
  const bytes = Uint8Array.from(atob(base64), (char) => char.charCodeAt(0))
  const frame = document.body.appendChild(document.createElement('iframe'))
  frame.style.cssText = 'position: fixed; inset: 0; width: 100%; height: 100%'
  const started = performance.now()
  await docx.renderAsync(bytes, frame.contentDocument?.body as HTMLElement)
  // The callback runs before the frame is painted, and the timer inside it fires afterwards, so
  // layout and painting are part of the time.
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
  const time = performance.now() - started
  frame.remove()
  return time
}

async function clickToText(card: HTMLElement): Promise<number> {
  const started = performance.now()
  card.click()
  // Looks the frame up again at each check, because it may not exist yet after the click.
  const frame = () => document.querySelector<HTMLIFrameElement>('[id^=doc-view-] iframe')
  // Checks once per frame, so the time may be about one frame too long, little beside the drawing
  // of thousands of paragraphs.
  while (!frame()?.contentDocument?.querySelector('.docx-footer')) await new Promise(requestAnimationFrame)
  await new Promise((resolve) => setTimeout(resolve))
  return performance.now() - started
}

async function measureExport({ page, host }: RunningApp, target: string): Promise<Figure[]> {
  const idle = await startIdleProcess()
  try {
    // These values are dropped. The figure comes from the reading after the export.
    await Promise.all([host, idle].map(longestStandstill))
    const time = await timed(async () => {
      await page.getByRole('button', { name: 'Export' }).click()
      await page.getByText('Exported').waitFor(LONG_WAIT)
    })
    const standstill = await standstillFigure(host, idle)
    // The message in the window alone doesn't prove that a file was written.
    if (!existsSync(target)) throw new Error('Nothing was exported')
    // Reads the drawn pages outside both timings, so the bare writer isn't charged for it.
    const html = await page.frameLocator('iframe:visible').locator('.docx-wrapper').innerHTML()
    const bare = await timed(() => writeDocx(html))
    return [ratio('Exporting it', time, 1.5, 'the bare writer on its pages', bare), standstill]
  } finally {
    idle.kill()
  }
}

/** Times each hundred from its first request; the last one until the run has shown and stored everything. */
async function measureTranslation(page: Page, service: Service): Promise<Figure> {
  await startTranslation(page)
  // A handle stays with this one element, while a locator would look for a new match. The button
  // leaving the page is taken as the end of the run.
  const gauge = await page.getByRole('button', { name: /^Cancel/ }).elementHandle()
  const ended = await gauge?.evaluate(async (gauge) => {
    while (gauge.isConnected) await new Promise((resolve) => setTimeout(resolve, 10))
    // Wall-clock time, because it is compared with times noted by the service; performance.now()
    // in the page counts from an origin of its own.
    return Date.now()
  })
  const times = (await service.log()).map(({ at }) => at)
  const shown = await page.frameLocator('iframe:visible').locator('.translated-item').count()
  if (shown < MIN_PARAGRAPHS) throw new Error(`Only ${shown} paragraphs were translated`)
  // From request 0 to request 100, which spans the starts of exactly one hundred.
  const first = Number(times[BATCH_PARAGRAPHS]) - Number(times[0])
  // With 3,800 requests this starts at index 3700 and also covers one hundred, plus the wait until
  // the button has gone. If the end is unknown, the result is NaN, which printFigure counts as
  // missed.
  const last = Number(ended) - Number(times.at(-BATCH_PARAGRAPHS))
  return ratio('Its last 100 translated paragraphs', last, 1.5, 'its first 100', first)
}
