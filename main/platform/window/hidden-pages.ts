/*
 * Loads web addresses in hidden pages, to run scripts in them or capture them as PNG, MHTML or
 * PDF. The first `open` starts a browser with a temporary profile folder, and later calls share
 * it. A count of open pages decides when the idle timer starts, and that timer closes the browser.
 * A page creates its target in the constructor, and its methods wait for the resulting session, so
 * a failed start shows up in the first method that is awaited.
 */
import { mkdtempSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promiseWithTimeout } from '../../../base/timeout'
import { Browser } from '../chromium/browser'
import type { Connection } from '../chromium/connection'
import type { Session } from '../chromium/session'
import { readStream } from '../chromium/stream'
import type { HiddenPage, HiddenPageOptions, HiddenPages } from '../types'

const IDLE_MS = 30_000 // Starting the browser takes half a second, and captures often come in groups.
const LOAD_TIMEOUT_MS = 30_000

interface RunningBrowser {
  browser: Browser
  isCleanedUp: Promise<void>
}

/** Opens pages in a separate headless browser, which starts when it is needed and ends when it is idle. */
export class HeadlessPages implements HiddenPages {
  readonly #idleMs: number
  #running: RunningBrowser | undefined
  #openPages = 0
  #idleTimer: NodeJS.Timeout | undefined

  constructor(idleMs = IDLE_MS) {
    this.#idleMs = idleMs
  }

  async open(url: string, options: HiddenPageOptions = {}): Promise<HiddenPage> {
    // Stops the countdown first, or it could close the browser while the new page is loading.
    clearTimeout(this.#idleTimer)
    this.#openPages++
    // No `await` separates the check from the assignment, so overlapping calls share one browser.
    this.#running ??= this.#startBrowser()
    const page = new HeadlessPage(this.#running.browser.connection, options, () => this.#notePageClosed())
    try {
      await page.load(url, options.loadTimeout)
      return page
    } catch (error) {
      // A page that failed to load was already counted, so closing it brings the count back down
      // as well as deleting its context.
      await page.close()
      throw error
    }
  }

  async close(): Promise<void> {
    clearTimeout(this.#idleTimer)
    const running = this.#running
    this.#running = undefined // A call of `open` meanwhile starts a new browser.
    await running?.browser.close()
    // The browser's end is not enough: the profile folder is deleted only after the process has
    // exited.
    await running?.isCleanedUp
  }

  #startBrowser(): RunningBrowser {
    const profileFolder = mkdtempSync(join(tmpdir(), 'sivu-hidden-'))
    const args = ['--no-startup-window', '--mute-audio']
    const browser = new Browser({ profileFolder, isHeadless: true, args })
    // Deletion waits for the exit because a running browser still uses the folder.
    const isCleanedUp = browser.exited.then(() =>
      rm(profileFolder, { recursive: true, force: true, maxRetries: 5 }),
    )
    const running = { browser, isCleanedUp }
    browser.connection.ended.then(() => {
      // The old browser may end after `close` has cleared the field and `open` has stored a new
      // one. The comparison keeps that new entry.
      if (this.#running === running) this.#running = undefined
    })
    return running
  }

  #notePageClosed() {
    this.#openPages--
    // With two pages open, closing one lowers the count to 1 and nothing happens. Closing the
    // other reaches 0 and starts the countdown, by default 30 seconds.
    if (this.#openPages === 0) this.#idleTimer = setTimeout(() => this.close(), this.#idleMs)
  }
}

/** A page with cookies and storage of its own, which are deleted when it closes. */
class HeadlessPage implements HiddenPage {
  readonly #context: Promise<string>
  readonly #session: Promise<Session>
  #isClosed = false

  constructor(
    private readonly connection: Connection,
    options: HiddenPageOptions,
    private readonly closed: () => void,
  ) {
    this.#context = connection.browser
      .send('Target.createBrowserContext', { disposeOnDetach: true, proxyServer: options.proxyServer })
      .then(({ browserContextId }) => browserContextId)
    this.#session = this.#context.then((context) => createPage(connection, context, options))
    // Without a handler, a failure before any method awaits the session would be an unhandled
    // rejection. The stored promise still rejects.
    this.#session.catch(() => {}) // The methods of the page throw the error.
  }

  async load(url: string, timeout = defaultLoadTimeout(url)) {
    // The session is awaited before `promiseWithTimeout` is called, so the time limit covers the
    // navigation and not the creation of the page.
    await promiseWithTimeout(navigate(await this.#session, url), timeout.ms, timeout.message)
  }

  async run<T>(source: string): Promise<T> {
    return (await this.#session).evaluate<T>(source)
  }

  async png({ fullPage = false } = {}): Promise<Uint8Array> {
    const session = await this.#session
    const { data } = await session.send('Page.captureScreenshot', { captureBeyondViewport: fullPage })
    return Buffer.from(data, 'base64')
  }

  async mhtml(): Promise<string> {
    return (await (await this.#session).send('Page.captureSnapshot', {})).data
  }

  /** Reads a stream, because a long document with pictures can be too large for one message. */
  async pdf(): Promise<Uint8Array> {
    const session = await this.#session
    const { stream = '' } = await session.send('Page.printToPDF', {
      printBackground: true,
      preferCSSPageSize: true,
      transferMode: 'ReturnAsStream',
    })
    return readStream(session, stream)
  }

  async close(): Promise<void> {
    if (this.#isClosed) return
    // Set before the first `await`, so a second call can't lower the page count twice. That call
    // returns without waiting for the disposal.
    this.#isClosed = true
    try {
      const browserContextId = await this.#context
      await this.connection.browser.send('Target.disposeBrowserContext', { browserContextId })
    } catch {
      // The browser has ended, and the page with it.
    }
    // Stands after the `catch`, so the page is counted as closed even if its context was never
    // created.
    this.closed()
  }
}

const defaultLoadTimeout = (url: string) => ({
  ms: LOAD_TIMEOUT_MS,
  message: `${url} has not finished loading after ${LOAD_TIMEOUT_MS / 1000} s`,
})

async function navigate(session: Session, url: string) {
  // Listens before navigating, because a quick page could fire the event before the answer is
  // handled.
  const loaded = new Promise<void>((resolve) => session.on('Page.loadEventFired', () => resolve()))
  const { errorText } = await session.send('Page.navigate', { url })
  if (errorText) throw new Error(`${url} could not be loaded: ${errorText}`)
  await loaded
}

async function createPage(connection: Connection, browserContextId: string, options: HiddenPageOptions) {
  const { size = { width: 1280, height: 800 }, userAgent } = options
  const { browser } = connection
  // Starts with an empty page, so that the settings below are in force before the real address is
  // requested.
  const { targetId } = await browser.send('Target.createTarget', { url: 'about:blank', browserContextId })
  const session = await connection.attach(targetId)
  // An open dialog blocks the page's scripts, and nobody sees it here. A refused `confirm` returns
  // false to the page.
  session.on('Page.javascriptDialogOpening', () =>
    session.post('Page.handleJavaScriptDialog', { accept: false }),
  )
  // `navigate` depends on `Page.enable`, since load events are not reported without it. A missing
  // `userAgent` is just a plain value that `Promise.all` passes through.
  await Promise.all([
    session.send('Page.enable'),
    session.send('Emulation.setDeviceMetricsOverride', { ...size, deviceScaleFactor: 1, mobile: false }),
    browser.send('Browser.setDownloadBehavior', { behavior: 'deny', browserContextId }),
    userAgent && session.send('Emulation.setUserAgentOverride', { userAgent }),
  ])
  return session
}
