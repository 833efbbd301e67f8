// Opens the built viewer page in a real browser, for tests of the code that runs in it. An example:
//
//   const viewer = await openViewerPage()
//   await viewer.show('tests/fixtures/geometry.pdf')
//   await viewer.page.evaluate(() => PDFViewerApplication.pdfDocument.getPageData({ pageIndex: 0 }))
//   await viewer.close()
import { readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { lookup } from 'mrmime'
import { type Browser, chromium, type Page } from 'playwright-core'
import { build, type Rolldown } from 'vite'
import type { ViewerApplication } from '../../../base/pdf/viewer-page'
import { findBrowser } from '../../../main/platform/chromium/find-browser'

/**
 * Only `var` adds a property to the type of `globalThis`. Nothing is created here: the object
 * exists in the browser's page.
 */
declare global {
  var PDFViewerApplication: ViewerApplication
}

export async function openViewerPage({ width = 1000, height = 800, scale = 1 } = {}): Promise<ViewerPage> {
  // Port 0 lets the system pick a free port, which is read back from the server for the page's
  // address.
  const server = createServer(serve(await buildPage())).listen(0, '127.0.0.1')
  // Chromium refuses to run as root with its sandbox, so root starts it without. Where `getuid` is
  // missing, as on Windows, the sandbox stays on.
  const browser = await chromium.launch({
    executablePath: findBrowser(),
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  })
  const page = await browser.newPage({ viewport: { width, height }, deviceScaleFactor: scale })
  await page.goto(`http://127.0.0.1:${(server.address() as AddressInfo).port}/web/viewer.html`)
  return new ViewerPage(page, browser, () => server.close())
}

export class ViewerPage {
  constructor(
    readonly page: Page,
    private readonly browser: Browser,
    private readonly closeServer: () => void,
  ) {}

  /** Resolves when a page is drawn. */
  async show(pdf: string | Uint8Array) {
    const bytes = typeof pdf === 'string' ? readFileSync(pdf) : pdf
    // The bytes cross into the page as base64 text. The listener must be there before `open` is
    // called, or an early event would be missed and `drawn` would never resolve.
    await this.page.evaluate(async (base64) => {
      const drawn = new Promise((resolve) => PDFViewerApplication.eventBus.on('pagerendered', resolve))
      await PDFViewerApplication.open({ data: Uint8Array.from(atob(base64), (c) => c.charCodeAt(0)) })
      await drawn
    }, Buffer.from(bytes).toString('base64'))
  }

  async close() {
    await this.browser.close()
    this.closeServer()
  }
}

/** Returns the built files by their paths. */
async function buildPage(): Promise<Map<string, string | Uint8Array>> {
  // With `write: false` the output stays in memory. The path of the config is relative, so tests
  // must run from the root of the repository.
  const built = (await build({
    configFile: 'apps/pdf-viewer/vite.config.js',
    logLevel: 'warn',
    build: { write: false },
  })) as Rolldown.RolldownOutput
  return new Map(
    built.output.map((file) => [`/${file.fileName}`, file.type === 'chunk' ? file.code : file.source]),
  )
}

const serve =
  (files: Map<string, string | Uint8Array>): Parameters<typeof createServer>[1] =>
  ({ url = '' }, response) => {
    const path = url.replace(/\?.*/, '')
    response.setHeader('content-type', lookup(path) ?? 'application/octet-stream')
    try {
      // Without writing, the `writeBundle` step that copies the engine's folders does not run. So
      // `/engine/cmaps/x` is read from `node_modules/pdfjs-dist/cmaps/x`, and a failed read
      // becomes a 404.
      response.end(
        files.get(path) ?? readFileSync(join('node_modules/pdfjs-dist', path.replace('/engine', ''))),
      )
    } catch {
      response.writeHead(404).end()
    }
  }
