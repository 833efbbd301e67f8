// The two programs that are compared: ours with a library, and a browser with the bare viewer of the engine.
import { once } from 'node:events'
import { existsSync, mkdtempSync, readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { lookup } from 'mrmime'
import { Browser } from '../../../main/platform/chromium/browser'
import { type StoredBook, type StoredDocument, writeLibrary } from '../../pdf-library'
import { RunningApp } from '../../running-app'
import { debuggingPort, PlainPage } from '../reference/plain-page'
import { pagesSize, putTools } from './pdf-steps'

export interface Program {
  page: PlainPage
  /** The process that has started all others of the program. */
  processId: number
  stop(): Promise<unknown>
}

export interface Programs {
  ours: Program
  bare: Program
}

/** Runs both programs with the same documents, and ends them afterwards. */
export async function withPrograms<T>(
  folder: string,
  documents: StoredDocument[],
  work: (programs: Programs) => Promise<T>,
): Promise<T> {
  const [ours, bare] = await Promise.all([
    startWithLibrary(folder, documents),
    startBareViewer(folder, documents),
  ])
  try {
    await Promise.all([ours, bare].map(({ page }) => page.evaluate(putTools)))
    return await work({ ours, bare })
  } finally {
    await Promise.all([ours.stop(), bare.stop()])
  }
}

/** Gives both the same space for pages, so that scrolling passes as many. Call it while ours shows a document. */
export async function giveSameSize({ ours, bare }: Programs) {
  const size = await ours.page.evaluate(pagesSize)
  await bare.page.send('Emulation.setDeviceMetricsOverride', { ...size, deviceScaleFactor: 1, mobile: false })
}

export async function startWithLibrary(
  folder: string,
  documents: (StoredDocument | StoredBook)[],
): Promise<Program> {
  const userData = mkdtempSync(join(folder, 'reading-'))
  writeLibrary(userData, documents)
  const app = new RunningApp('dist', userData)
  await app.open()
  const page = await PlainPage.takeOver(app)
  const stop = () => {
    page.close()
    return app.stop()
  }
  return { page, processId: app.host.pid as number, stop }
}

function startBareViewer(folder: string, documents: StoredDocument[]): Promise<Program> {
  const findFile = (url: string) => {
    if (url === '/') return readFileSync('tests/bench/pdf/bare-pdf.html')
    const path = url.replace(/^\/engine/, 'node_modules/pdfjs-dist')
    if (path !== url) return existsSync(path) ? readFileSync(path) : undefined
    return documents.find(({ name }) => `/${name}.pdf` === decodeURIComponent(url))?.pdf
  }
  return startBarePage(folder, findFile, 'PDFViewerApplication')
}

/** Starts another browser that shows the file at "/". Resolves once its window has the global `readyName`. */
export async function startBarePage(
  folder: string,
  findFile: (url: string) => Buffer | undefined,
  readyName: string,
): Promise<Program> {
  const profileFolder = mkdtempSync(join(folder, 'bare-viewer-'))
  const server = createServer(({ url = '' }, response) => {
    const file = findFile(url)
    response.setHeader('content-type', lookup(url === '/' ? 'html' : url) ?? 'application/octet-stream')
    if (file) response.end(file)
    else response.writeHead(404).end()
  }).listen(0, '127.0.0.1')
  await once(server, 'listening')
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  const args = ['--remote-debugging-port=0', '--window-size=1400,900', address]
  const browser = new Browser({ profileFolder, isHeadless: true, args })
  const page = await PlainPage.connect(await debuggingPort(profileFolder), (url) => url === address)
  while (!(await page.evaluate((name) => name in window, readyName))) await wait(50)
  const stop = async () => {
    page.close()
    await browser.close()
    server.close()
  }
  return { page, processId: browser.processId ?? 0, stop }
}
