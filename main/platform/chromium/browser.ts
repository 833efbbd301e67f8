import { type ChildProcess, spawn } from 'node:child_process'
import { statfsSync } from 'node:fs'
import type { Readable, Writable } from 'node:stream'
import { Connection } from './connection'
import { findBrowser } from './find-browser'

export interface BrowserOptions {
  profileFolder: string
  isHeadless: boolean
  args?: string[]
  /** Makes the browser assume a dark desktop, so that its windows are dark before they show a page. */
  isDark?: boolean
}

export interface BrowserExit {
  code: number | null
  signal: NodeJS.Signals | null
}

const END_TIMEOUT_MS = 5000

/** Chromium refuses to connect to this port, so requests to this address are never sent. */
const UNREACHABLE_URL = 'http://127.0.0.1:9/'

/** Turns off the requests that the browser sends to its vendor by itself. */
const quietArgs = [
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--disable-quic',
  '--disable-default-apps',
  '--disable-domain-reliability',
  '--no-pings',
  '--password-store=basic',
  '--use-mock-keychain',
  '--disable-search-engine-choice-screen',
  '--hide-crash-restore-bubble',
  // The switches above don't turn off the time service, hints, updates of components and sign-ins.
  '--disable-features=NetworkTimeServiceQuerying,OptimizationHints',
  `--component-updater=url-source=${UNREACHABLE_URL}`,
  `--gaia-url=${UNREACHABLE_URL}`,
]

/** A browser process of our own. It ends by itself when this process ends, since its pipe closes. */
export class Browser {
  /** Rejects when the program can't be started. */
  readonly started: Promise<void>
  readonly connection: Connection
  readonly exited: Promise<BrowserExit>
  readonly #process: ChildProcess

  constructor({ profileFolder, isHeadless, args = [], isDark = false }: BrowserOptions) {
    const program = findBrowser()
    this.#process = spawn(
      program,
      [
        '--remote-debugging-pipe',
        `--user-data-dir=${profileFolder}`,
        ...quietArgs,
        ...(isHeadless ? ['--headless=new', '--screen-info={1600x1000}'] : []),
        ...machineArgs(),
        ...(isDark ? ['--force-dark-mode'] : []),
        ...args,
      ],
      {
        stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
        env: { ...process.env, ...characterSet(), ...(isDark && { GTK_THEME: 'Adwaita:dark' }) },
      },
    )
    this.connection = new Connection(this.#process.stdio[3] as Writable, this.#process.stdio[4] as Readable)
    this.started = new Promise((resolve, reject) => {
      this.#process.once('spawn', resolve)
      this.#process.once('error', (cause) => reject(new Error(`${program} can't be started`, { cause })))
    })
    this.started.catch(() => {}) // Not every caller uses it, because the pipe ends too.
    this.exited = new Promise((resolve) => {
      this.#process.once('exit', (code, signal) => resolve({ code, signal }))
      this.#process.once('error', () => resolve({ code: null, signal: null }))
    })
    this.connection.ended.then(() => this.#killUnlessEnded())
  }

  get processId() {
    return this.#process.pid
  }

  async close(): Promise<void> {
    this.connection.browser.send('Browser.close').catch(() => {}) // A browser that has ended sends no answer.
    this.#killUnlessEnded()
    await this.exited
  }

  /** A browser whose pipe is broken would otherwise go on running without its host. */
  #killUnlessEnded() {
    const timer = setTimeout(() => this.#process.kill('SIGKILL'), END_TIMEOUT_MS)
    this.exited.then(() => clearTimeout(timer))
  }
}

/** Returns true when the browser should run, or has to run, without a display. */
export const isHeadlessHere = () =>
  process.env.SIVU_HEADLESS === '1' ||
  (process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY)

/** Without a locale, as when a service has started it, the browser couldn't open files with non-ASCII names. */
function characterSet(): NodeJS.ProcessEnv {
  const { LC_ALL, LC_CTYPE, LANG } = process.env
  const isPlain = /^(C|POSIX)?$/.test(LC_ALL || LC_CTYPE || LANG || '')
  return process.platform === 'linux' && isPlain ? { LC_ALL: 'C.UTF-8' } : {}
}

const NEEDED_SHARED_MEMORY_BYTES = 1 << 30

function machineArgs(): string[] {
  const args: string[] = []
  // As root, in a container for instance, the sandbox can't start; --test-type hides the warning about it.
  if (process.getuid?.() === 0) args.push('--no-sandbox', '--test-type')
  if (process.platform === 'linux') {
    const { bavail, bsize } = statfsSync('/dev/shm')
    if (bavail * bsize < NEEDED_SHARED_MEMORY_BYTES) args.push('--disable-dev-shm-usage')
  }
  return args
}
