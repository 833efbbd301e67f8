// The application as a process, and its window at the other end of the browser's debugging port.
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { omitBy } from 'es-toolkit'
import { type Browser, chromium, type Page } from 'playwright-core'

export interface StartOptions {
  /** What the system's dialogs answer, in order. */
  dialogs?: DialogAnswer[]
  /** The command line, for instance a `sivu://` link. */
  args?: string[]
  env?: NodeJS.ProcessEnv
  /** Added to the stored settings before the start. */
  settings?: object
}

/** Start options for a chat that asks its service directly. A new installation starts in agent mode. */
export const NORMAL_MODE = { settings: { chatUseAgentMode: false } }

/** This machine's accounts and proxies must not reach the application, nor the agent that it starts. */
const MACHINE_VARIABLE = /^(ANTHROPIC_|CLAUDE|(https?|all|no)_proxy$)/i

/** Null cancels the dialog, a text or list is the chosen path or paths, a number the pressed button. */
export type DialogAnswer = null | string | string[] | number

const SETTINGS_FILE = 'SivuData/setting.json'
const START_TIMEOUT_MS = 120_000 // Other tests may be starting browsers too.
const ACTION_TIMEOUT_MS = 60_000 // This only ends tests that hang.
const STOP_TIMEOUT_MS = 18_000 // The host waits two seconds longer for a save that hangs.

export class RunningApp {
  /** The main window. */
  page!: Page
  browser!: Browser
  host!: ChildProcess
  ended!: Promise<{ code: number | null; signal: NodeJS.Signals | null }>
  debugPort = 0
  /** What the host has printed so far. */
  output = ''

  constructor(
    private readonly applicationFolder: string,
    readonly userData: string,
    private readonly options: StartOptions = {},
  ) {}

  /** Resolves once the main window has loaded its stores. */
  async open() {
    this.#writeSettings()
    this.host = this.#run(this.options.args, {
      ...this.options.env,
      SIVU_DEBUG_PORT: '0', // The browser chooses a free one.
      SIVU_DIALOGS: this.#writeDialogs(),
    })
    this.ended = once(this.host, 'exit').then(([code, signal]) => ({ code, signal }))
    for (const stream of [this.host.stdout, this.host.stderr]) {
      stream?.setEncoding('utf8').on('data', (text) => {
        this.output += text
      })
    }
    await this.#ready()
    await this.connect()
  }

  /** Must be called again when another process has opened the window anew. */
  async connect() {
    this.debugPort = await this.#takePort()
    this.browser = await chromium.connectOverCDP(`http://127.0.0.1:${this.debugPort}`, {
      isLocal: true,
      noDefaults: true, // else it would choose the light theme
      timeout: START_TIMEOUT_MS,
    })
    const [page] = this.pages()
    if (!page) throw new Error('Sivu has no window')
    this.page = page
    page.context().setDefaultTimeout(ACTION_TIMEOUT_MS)
  }

  /** The pages of all windows. */
  pages(): Page[] {
    const pages = this.browser.contexts().flatMap((context) => context.pages())
    return pages.filter((page) => page.url().startsWith('chrome-extension:'))
  }

  /** Of the one that has started all others of the browser. */
  async browserProcessId(): Promise<number> {
    const session = await this.browser.newBrowserCDPSession()
    const { processInfo } = await session.send('SystemInfo.getProcessInfo')
    const main = processInfo.find(({ type }) => type === 'browser')
    if (!main) throw new Error('The browser does not name its process')
    return main.id
  }

  /** A stored record, by its path in the user data. */
  readJson(path: string): unknown {
    return JSON.parse(readFileSync(join(this.userData, path), 'utf8'))
  }

  /** Starts the program once more with the same user data, as the system does for a link. Returns its exit code. */
  async startAgain(...args: string[]): Promise<number | null> {
    const [code] = await once(this.#run(args), 'exit')
    return code
  }

  /** Ends the application as the system would; one that has ended already is left alone. */
  async stop() {
    if (this.#hasEnded) return
    this.host.kill()
    const timeout = wait(STOP_TIMEOUT_MS, 'timeout', { ref: false })
    if ((await Promise.race([this.ended, timeout])) !== 'timeout') return
    this.host.kill('SIGKILL')
    throw new Error(`Sivu did not end when it was asked to:\n${this.output}`)
  }

  /** Shows what a failed test leaves behind. */
  async report(testName: string) {
    console.error(`Sivu printed:\n${this.output}`)
    const path = `tests/failed/${testName.replace(/\W+/g, '-')}.png`
    await this.page?.screenshot({ path, timeout: 10_000 }).then(
      () => console.error(`Its window: ${path}`),
      (error) => console.error(`Its window can't be shown: ${error.message}`),
    )
  }

  get #hasEnded() {
    return this.host.exitCode !== null || this.host.signalCode !== null
  }

  #run(args: string[] = [], env: NodeJS.ProcessEnv = {}): ChildProcess {
    const inherited = omitBy(process.env, (_value, name) => MACHINE_VARIABLE.test(String(name)))
    return spawn(process.execPath, [join(this.applicationFolder, 'main/index.js'), ...args], {
      env: { ...inherited, ...env, SIVU_USER_DATA: this.userData, SIVU_HEADLESS: '1' },
      stdio: ['ignore', 'pipe', 'pipe'],
    })
  }

  #writeSettings() {
    if (!this.options.settings) return
    const path = join(this.userData, SETTINGS_FILE)
    const stored = existsSync(path) ? (this.readJson(SETTINGS_FILE) as object) : {}
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, JSON.stringify({ ...stored, ...this.options.settings }))
  }

  #writeDialogs(): string | undefined {
    if (!this.options.dialogs) return undefined
    const path = join(this.userData, 'dialogs.json')
    writeFileSync(path, JSON.stringify(this.options.dialogs))
    return path
  }

  /** Removes the file with the port, so that the next call waits for that of the next browser. */
  async #takePort(): Promise<number> {
    const path = join(this.userData, 'browser/DevToolsActivePort')
    for (const end = Date.now() + START_TIMEOUT_MS; Date.now() < end; await wait(5)) {
      const [port] = existsSync(path) ? readFileSync(path, 'utf8').split('\n') : []
      if (!port) continue
      rmSync(path)
      return Number(port)
    }
    throw new Error(`The browser has no debugging port:\n${this.output}`)
  }

  async #ready() {
    for (const end = Date.now() + START_TIMEOUT_MS; !this.output.includes('Sivu is ready'); await wait(5)) {
      if (this.#hasEnded || Date.now() > end) throw new Error(`Sivu did not start:\n${this.output}`)
    }
  }
}
