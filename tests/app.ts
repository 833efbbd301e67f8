// Runs the built application with user data of its own and drives its real window.
//
//   test('a new folder gets its name', async () => {
//     const app = await startApp()
//     await app.page.getByRole('button', { name: 'New folder' }).click()
//     await app.page.keyboard.type('Papers')
//     await expect.poll(() => app.readJson('SivuData/folders.json')).toMatchObject([{ name: 'Papers' }])
//   })
//
// `app.page` is a page of Playwright, which waits by itself until there is what it shall click or read.
// An application ends with the test that started it. One for a whole file starts in `beforeAll`, and `afterAll` calls
// its `stop`. When a test fails, what its applications printed follows, and pictures of their windows are kept.
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { type Browser, chromium, type Page } from 'playwright-core'
import { inject, onTestFinished, TestRunner } from 'vitest'

/** Null cancels the dialog, a text or list is the chosen path or paths, a number the pressed button. */
export type DialogAnswer = null | string | string[] | number

export interface StartOptions {
  /** The folder of an earlier start; else a new one. */
  userData?: string
  /** What the system's dialogs answer, in order. */
  dialogs?: DialogAnswer[]
  /** The command line, for instance a `sivu://` link. */
  args?: string[]
  env?: NodeJS.ProcessEnv
}

const START_TIMEOUT_MS = 20_000 // other journeys may be starting browsers too
const STOP_TIMEOUT_MS = 5000

/** Answers once the main window has loaded its stores. */
export async function startApp(options: StartOptions = {}): Promise<App> {
  const userData = options.userData ?? mkdtempSync(join(inject('userDataFolders'), 'data-'))
  const debugPort = await freePort()
  const env: NodeJS.ProcessEnv = { ...options.env, SIVU_DEBUG_PORT: String(debugPort) }
  if (options.dialogs) {
    env.SIVU_DIALOGS = join(userData, 'dialogs.json')
    writeFileSync(env.SIVU_DIALOGS, JSON.stringify(options.dialogs))
  }
  const app = new App(userData, runHost(userData, options.args, env))
  const test = TestRunner.getCurrentTest()
  if (test) {
    onTestFinished(async () => {
      if (test.result?.state === 'fail') await app.report(test.name)
      await app.stop()
    })
  }
  await app.connect(debugPort)
  return app
}

export class App {
  /** The main window's page. */
  page!: Page
  browser!: Browser
  /** What the host has printed so far. */
  output = ''
  readonly ended: Promise<{ code: number | null; signal: NodeJS.Signals | null }>

  constructor(
    readonly userData: string,
    readonly host: ChildProcess,
  ) {
    this.ended = once(host, 'exit').then(([code, signal]) => ({ code, signal }))
    for (const stream of [host.stdout, host.stderr]) {
      stream?.setEncoding('utf8').on('data', (text) => {
        this.output += text
      })
    }
  }

  async connect(debugPort: number) {
    await this.#ready()
    this.browser = await chromium.connectOverCDP(`http://127.0.0.1:${debugPort}`, {
      isLocal: true,
      noDefaults: true, // else it would choose the light theme
    })
    const [page] = this.pages()
    if (!page) throw new Error('Sivu has no window')
    this.page = page
  }

  /** Of all windows. */
  pages(): Page[] {
    const pages = this.browser.contexts().flatMap((context) => context.pages())
    return pages.filter((page) => page.url().startsWith('chrome-extension:'))
  }

  /** A stored record, by its path in the user data. */
  readJson(path: string): unknown {
    return JSON.parse(readFileSync(join(this.userData, path), 'utf8'))
  }

  /** Starts the program once more with the same user data, as the system does for a link, and waits for its end. */
  async startAgain(...args: string[]) {
    const started = performance.now()
    const [code] = await once(runHost(this.userData, args), 'exit')
    return { code, milliseconds: performance.now() - started }
  }

  /** Ends the application as its user would; nothing happens if it has ended already. */
  async stop() {
    if (this.host.exitCode !== null || this.host.signalCode !== null) return
    this.host.kill()
    const isEnded = await Promise.race([
      this.ended.then(() => true),
      wait(STOP_TIMEOUT_MS, false, { ref: false }),
    ])
    if (isEnded) return
    this.host.kill('SIGKILL')
    throw new Error('Sivu did not end when it was asked to')
  }

  /** For a failed test. */
  async report(name: string) {
    console.error(`Sivu printed:\n${this.output}`)
    const file = `tests/failed/${name.replace(/\W+/g, '-')}.png`
    await this.page?.screenshot({ path: file, timeout: 2000 }).then(
      () => console.error(`Its window: ${file}`),
      (error) => console.error(`There is no picture of its window: ${error.message}`),
    )
  }

  async #ready() {
    const end = Date.now() + START_TIMEOUT_MS
    while (!this.output.includes('Sivu is ready')) {
      if (this.host.exitCode !== null || Date.now() > end)
        throw new Error(`Sivu did not start:\n${this.output}`)
      await wait(10)
    }
  }
}

function runHost(userData: string, args: string[] = [], env: NodeJS.ProcessEnv = {}) {
  return spawn(process.execPath, [join(inject('applicationFolder'), 'main/index.js'), ...args], {
    env: { ...process.env, ...env, SIVU_USER_DATA: userData, SIVU_HEADLESS: '1' },
    stdio: ['ignore', 'pipe', 'pipe'],
  })
}

async function freePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  server.close()
  return port
}
