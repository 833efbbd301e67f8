import { cpSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Browser, chromium, type Page } from 'playwright-core'
import { build, type Rolldown } from 'vite'
import { vi } from 'vitest'
import { startPlatform } from '../start'
import type { AppWindow, Platform, PlatformOptions } from '../types'

/** Runs the real platform in a headless browser, with the test's own pages. */
export class TestDesktop {
  readonly folder = mkdtempSync(join(tmpdir(), 'sivu-desktop-'))
  platform!: Platform
  browser: Browser | undefined
  readonly #profileFolder = join(this.folder, 'profile')

  async start(
    files: Record<string, string>,
    options: Pick<PlatformOptions, 'onRequest' | 'onMessage'> & { beforePageScript?: string },
  ) {
    const pagesFolder = join(this.folder, 'pages')
    cpSync('ui/public', pagesFolder, { recursive: true })
    for (const [name, content] of Object.entries(files)) writeFileSync(join(pagesFolder, name), content)
    const pageScript = (options.beforePageScript ?? '') + (await buildPageScript())
    mkdirSync(this.#profileFolder)

    process.env.SIVU_HEADLESS = '1'
    process.env.SIVU_DEBUG_PORT = '0'
    this.platform = await startPlatform({
      profileFolder: this.#profileFolder,
      pagesFolder,
      pageScript,
      useGpu: false,
      ...options,
    })
    delete process.env.SIVU_DEBUG_PORT
  }

  /** Connects Playwright, which acts as the user. It also reads all socket messages, which is slow for large ones. */
  async connectUser() {
    const port = await vi.waitFor(() => this.#readPort())
    this.browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`, {
      isLocal: true,
      noDefaults: true,
    })
  }

  /** Throws while the file is missing or empty, because the browser creates it before it writes the port. */
  #readPort(): string {
    const [port] = readFileSync(join(this.#profileFolder, 'DevToolsActivePort'), 'utf8').split('\n')
    if (!port) throw new Error('The browser has not written its port yet')
    return port
  }

  /** Opens a window and waits until its page has loaded. */
  async open(page: string): Promise<{ window: AppWindow; page: Page }> {
    const earlier = this.pages()
    const window = await this.platform.windows.open({
      page,
      title: 'Test',
      size: { width: 900, height: 600 },
    })
    await new Promise<void>((resolve) => window.on('loaded', resolve))
    return { window, page: await this.pageSince(earlier) }
  }

  /** Waits for a page that isn't among the earlier ones. Playwright finds it with a delay. */
  pageSince(earlier: Page[]): Promise<Page> {
    return vi.waitFor(() => {
      const page = this.pages().find((page) => !earlier.includes(page))
      if (!page) throw new Error('Playwright has not seen the new page yet')
      return page
    })
  }

  pages(): Page[] {
    return (this.browser?.contexts() ?? []).flatMap((context) => context.pages())
  }

  async dispose() {
    await this.browser?.close()
    await this.platform.close()
    // Helpers of the browser may outlive it and still write; `rmSync` would not look for new files when it tries again.
    await rm(this.folder, { recursive: true, maxRetries: 5 })
  }
}

async function buildPageScript(): Promise<string> {
  const result = await build({
    configFile: false,
    logLevel: 'silent',
    build: {
      write: false,
      rolldownOptions: { input: 'bridge/page.ts', output: { format: 'iife' } },
    },
  })
  const { output } = result as Rolldown.RolldownOutput
  return output[0].code
}
