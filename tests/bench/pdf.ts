// Reading a book of 1,000 pages in the running program, beside the bare viewer of the engine in a browser of its own.
import { once } from 'node:events'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { lookup } from 'mrmime'
import { chromium, type Page } from 'playwright-core'
import { Browser } from '../../main/platform/chromium/browser'
import type { ViewerApplication } from '../../ui/reader/core/viewer-page'
import { RunningApp } from '../running-app'
import { type Figure, median } from './figure'
import { makeLongPdf } from './long-pdf'

const RUNS = 5
const PAGES = 1000
const SETTLING_MS = 2000 // the engine reads the sizes of all pages after it has shown the first one

/** Milliseconds, and frames. */
interface Times {
  open: number
  jump: number
  slowFrame: number
  blankFrames: number
}

export async function measurePdf(folder: string): Promise<Figure[]> {
  const book = join(folder, 'book.pdf')
  writeFileSync(book, makeLongPdf(PAGES))
  const userData = join(folder, 'reading')
  mkdirSync(userData)
  const app = new RunningApp('dist', userData, { dialogs: [[book]] })
  const bare = await openBarePage(folder, book)
  try {
    await app.open()
    return await compare(app.page, bare.page)
  } finally {
    await Promise.all([app.stop(), bare.close()])
  }
}

async function compare(page: Page, barePage: Page): Promise<Figure[]> {
  await page.getByRole('button', { name: 'Import Document' }).click()
  await page.frameLocator('iframe').locator('.page canvas').first().waitFor()
  const [ours, theirs]: [Times[], Times[]] = [[], []]
  for (let run = 0; run < RUNS; run++) {
    await page.getByRole('button', { name: 'Close tab' }).last().click()
    await page.getByRole('article').waitFor()
    await wait(SETTLING_MS)
    ours.push(await read(page, openFromList))
    theirs.push(await read(barePage, openBare))
  }
  const search = await page.evaluate(findInReader)
  const bareSearch = await barePage.evaluate(findBare)

  const figure = (
    what: string,
    key: keyof Times,
    unit: string,
    limit: number,
    ratioLimit?: number,
  ): Figure => {
    const middle = (times: Times[]) => median(times.map((time) => time[key]))
    return {
      ...{ what, unit, limit, ratioLimit, value: middle(ours) },
      bare: { what: 'the bare viewer', value: middle(theirs) },
    }
  }
  return [
    figure('A book of 1,000 pages, first page', 'open', 'ms', 600, 1.5),
    figure('A jump to page 700', 'jump', 'ms', 300, 1.5),
    figure('Scrolling, slowest 5 % of frames', 'slowFrame', 'ms', 35),
    figure('Frames with a blank page', 'blankFrames', 'frames', 0),
    {
      ...{ what: 'Finding a word on all pages', value: search, unit: 'ms', limit: 6000 },
      bare: { what: 'the bare viewer', value: bareSearch },
    },
  ]
}

async function openBarePage(folder: string, book: string) {
  const server = createServer(({ url = '' }, response) => {
    const path =
      { '/': 'tests/bench/bare-pdf.html', '/book': book }[url] ??
      url.replace('/engine', 'node_modules/pdfjs-dist')
    response.setHeader('content-type', lookup(path) ?? 'application/octet-stream')
    if (existsSync(path)) response.end(readFileSync(path))
    else response.writeHead(404).end()
  }).listen(0, '127.0.0.1')
  await once(server, 'listening')
  const profileFolder = join(folder, 'bare-viewer')
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  const args = ['--remote-debugging-port=0', '--window-size=1400,900', address]
  const browser = new Browser({ profileFolder, isHeadless: true, args })
  const [port] = (await readWhenThere(join(profileFolder, 'DevToolsActivePort'))).split('\n')
  const user = await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { noDefaults: true })
  const page = user.contexts()[0]?.pages()[0]
  if (!page) throw new Error('The bare viewer has no page')
  await page.waitForFunction('window.PDFViewerApplication')
  const close = async () => {
    await browser.close()
    server.close()
  }
  return { page, close }
}

async function readWhenThere(path: string): Promise<string> {
  for (;;) {
    const text = existsSync(path) && readFileSync(path, 'utf8')
    if (text) return text
    await wait(50)
  }
}

async function read(page: Page, open: () => Promise<number>): Promise<Times> {
  const times = { open: await page.evaluate(open) }
  await wait(SETTLING_MS)
  const jump = await page.evaluate(jumpAhead)
  await wait(SETTLING_MS)
  return { ...times, jump, ...(await page.evaluate(scroll)) }
}

// What follows runs in the pages. Playwright sends each function alone, so none may use another.

type BarePage = typeof globalThis & { PDFViewerApplication: Omit<ViewerApplication, 'open'> & Opener }
interface Opener {
  open(data: Uint8Array): Promise<void>
}

/** From the click to the first page. */
async function openFromList() {
  const started = performance.now()
  document.querySelector('article')?.click()
  for (;;) {
    const application = (document.querySelector('iframe')?.contentWindow as BarePage | null)
      ?.PDFViewerApplication
    if (application) {
      await new Promise((drawn) => application.eventBus.on('pagerendered', drawn))
      return performance.now() - started
    }
    await new Promise((resolve) => setTimeout(resolve, 1))
  }
}

/** From the bytes to the first page. */
async function openBare() {
  const { eventBus, open } = (window as unknown as BarePage).PDFViewerApplication
  const data = new Uint8Array(await (await fetch('book')).arrayBuffer())
  const started = performance.now()
  const drawn = new Promise((resolve) => eventBus.on('pagerendered', resolve))
  await open(data)
  await drawn
  return performance.now() - started
}

async function jumpAhead() {
  const frame = document.querySelector('iframe')?.contentWindow ?? window
  const { eventBus, pdfViewer } = (frame as unknown as BarePage).PDFViewerApplication
  const started = performance.now()
  const drawn = new Promise<void>((resolve) =>
    eventBus.on('pagerendered', ({ pageNumber }) => pageNumber === 700 && resolve()),
  )
  pdfViewer.currentPageNumber = 700
  await drawn
  return performance.now() - started
}

async function scroll() {
  const frame = document.querySelector('iframe')?.contentWindow ?? window
  const { pdfViewer } = (frame as unknown as BarePage).PDFViewerApplication
  const container = frame.document.querySelector('#viewerContainer') as HTMLElement
  const times: number[] = []
  let blankFrames = 0
  let last = await new Promise(frame.requestAnimationFrame)
  while (times.length < 200) {
    container.scrollTop += 60
    const now = await new Promise(frame.requestAnimationFrame)
    times.push(now - last)
    last = now
    if (pdfViewer._getVisiblePages().views.some(({ view }) => !view.canvas)) blankFrames++
  }
  times.sort((a, b) => a - b)
  return { slowFrame: times[190] as number, blankFrames }
}

/** The word stands on ten pages. */
async function findInReader() {
  const press = { key: 'f', code: 'KeyF', ctrlKey: true, bubbles: true, cancelable: true }
  document.body.dispatchEvent(new KeyboardEvent('keydown', press))
  const wait = () => new Promise((resolve) => setTimeout(resolve, 5))
  while (!document.querySelector('.find-popup input')) await wait()
  const input = document.querySelector('.find-popup input') as HTMLInputElement
  const started = performance.now()
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(input, 'needle')
  input.dispatchEvent(new Event('input', { bubbles: true }))
  while (!/\/\s*10\b/.test(document.querySelector('.find-popup')?.textContent ?? '')) await wait()
  return performance.now() - started
}

async function findBare() {
  const { eventBus } = (window as unknown as BarePage).PDFViewerApplication
  const bus = eventBus as unknown as {
    on(name: string, listener: (event: { matchesCount: { total: number } }) => void): void
    dispatch(name: string, event: object): void
  }
  const started = performance.now()
  const found = new Promise<void>((resolve) =>
    bus.on('updatefindmatchescount', ({ matchesCount }) => matchesCount.total === 10 && resolve()),
  )
  bus.dispatch('find', { type: '', query: 'needle', highlightAll: true })
  await found
  return performance.now() - started
}
