/*
 * Opens the application's windows and keeps them in a set until their pages close. `open` creates
 * a page, has the bridge admit its origin, and registers a script that hands the page its
 * connection facts before it may go on. Closing undoes these steps, and the last window to go
 * triggers `allClosed`.
 */
import { FACTS_KEY, type PageFacts } from '../../bridge/wire/messages'
import { ApplicationWindow } from './application-window'
import type { BridgeServer } from './bridge/bridge-server'
import { PageChannel } from './bridge/page-channel'
import type { ApplicationPages } from './chromium/application-pages'
import { Emitter } from './emitter'
import type { PageTheme } from './theme'
import type { AppWindow, PlatformOptions, WindowOptions, Windows } from './types'
import { WebViews } from './web-view'

export class ApplicationWindows implements Windows {
  readonly #events = new Emitter<{ allClosed: undefined }>()
  readonly #open = new Set<ApplicationWindow>()
  #nextId = 1

  constructor(
    private readonly options: PlatformOptions,
    private readonly pages: Promise<ApplicationPages>,
    private readonly bridge: BridgeServer,
    private readonly theme: PageTheme,
  ) {}

  get all(): readonly AppWindow[] {
    return [...this.#open]
  }

  onAllClosed(listener: () => void) {
    return this.#events.on('allClosed', listener)
  }

  async open({ page, size }: WindowOptions): Promise<AppWindow> {
    const pages = await this.pages
    const base = this.options.developmentServer ?? (await pages.origin)
    const { origin } = base.startsWith('chrome-extension:') ? { origin: base } : new URL(base)
    const session = await pages.open(new URL(page, `${base}/`).href, size)

    const id = this.#nextId++
    const channel = new PageChannel({
      // `window` is declared further down, so no request may arrive before that. The page learns
      // the socket address only from the script registered later.
      request: (name, args) => this.options.onRequest(name, args, window),
      message: (name, payload) => this.options.onMessage(name, payload, window),
    })
    const { socketAddress, filesAddress, dismiss } = await this.bridge.admit(origin, channel)
    const window = new ApplicationWindow(id, session, channel, new WebViews(session, pages.connection))
    this.#open.add(window)
    session.on('Inspector.detached', () => {})

    const facts = {
      socketAddress,
      filesAddress,
      windowId: id,
      platform: process.platform,
      arch: process.arch,
    }
    // All must be answered before the page goes on: it may go on in another process, which gets what was answered.
    await Promise.all([
      session.send('Page.enable'),
      session.send('Console.enable'),
      session.send('Inspector.enable'),
      session.send('Page.addScriptToEvaluateOnNewDocument', {
        source: this.#firstScript(origin, facts),
        runImmediately: true, // under load the page stands still only once it has its document
      }),
      this.theme.add(session),
    ])
    session.post('Runtime.runIfWaitingForDebugger')

    // The window leaves the set before `noteClosed` runs, so listeners called from there no longer
    // find it in `all`. `allClosed` comes last.
    pages.onClosed(session, () => {
      dismiss()
      this.theme.remove(session)
      this.#open.delete(window)
      window.noteClosed()
      if (this.#open.size === 0) this.#events.emit('allClosed', undefined)
    })
    return window
  }

  /** The browser runs it in every frame that shares the page's process. */
  #firstScript(origin: string, facts: PageFacts): string {
    // The origin check withholds the facts from a document of another origin, even in the top
    // frame. `JSON.stringify` turns the values into valid script literals.
    return `if (window === window.top && !globalThis.SIVU && location.origin === ${JSON.stringify(origin)}) {
globalThis[${JSON.stringify(FACTS_KEY)}] = ${JSON.stringify(facts)};
${this.options.pageScript}
}`
  }
}
