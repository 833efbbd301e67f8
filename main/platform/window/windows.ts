import { setTimeout as wait } from 'node:timers/promises'
import { Emitter } from '../../../base/emitter'
import { FACTS_KEY, type PageFacts, UNLOAD_BINDING_KEY } from '../../../bridge/wire/messages'
import type { BridgeServer } from '../bridge/bridge-server'
import { PageChannel } from '../bridge/page-channel'
import type { ApplicationPages } from '../chromium/application-pages'
import type { Session } from '../chromium/session'
import type { PageTheme } from '../system/theme'
import type { AppWindow, PlatformOptions, WindowOptions, Windows } from '../types'
import { WebViews } from '../web-view/web-view'
import { ApplicationWindow } from './application-window'
import { guardScript, refuseLeaving } from './page-guard'

const CLOSE_TIMEOUT_MS = 2000

export class ApplicationWindows implements Windows {
  readonly #events = new Emitter<{ allClosed: undefined }>()
  readonly #open = new Set<ApplicationWindow>()
  #nextId = 1

  constructor(
    private readonly options: PlatformOptions,
    private readonly pages: Promise<ApplicationPages>,
    private readonly bridge: BridgeServer,
    private readonly theme: PageTheme,
  ) {
    pages
      .then((pages) => pages.on('refused', (address) => this.#reportOutsideAddress(address)))
      .catch(() => {})
  }

  get all(): readonly AppWindow[] {
    return [...this.#open]
  }

  onAllClosed(listener: () => void) {
    return this.#events.on('allClosed', listener)
  }

  async open(options: WindowOptions): Promise<AppWindow> {
    const id = this.#nextId++
    const pages = await this.pages
    const { developmentServer } = this.options
    const origin = developmentServer ? new URL(developmentServer).origin : await pages.origin
    const url = new URL(options.page, `${developmentServer ?? origin}/`).href
    const session = await pages.open(url, options.size)
    const channel = new PageChannel({
      request: (name, args) => this.options.onRequest(name, args, window),
      message: (name, payload) => this.options.onMessage(name, payload, window),
      unloadMessagesReceived: () => session.evaluate('0').catch(() => {}), // The answer arrives after them.
    })
    const webViews = new WebViews(session, pages.connection)
    const window = new ApplicationWindow(id, session, channel, webViews, options)
    this.#keep(window, session)
    const preparing = Promise.all([
      window.prepare(),
      this.theme.add(session),
      refuseLeaving(session, origin, (address) => window.emit('outsideAddress', address)),
      this.#buildBridge(window, session, channel, origin),
    ])
    session.post('Runtime.runIfWaitingForDebugger')
    await Promise.race([preparing.then(() => window.finishOpening()), failWhenClosed(session)])
    return window
  }

  /** Waits until the pages have closed and sent their last messages, but not long, because a page may hang. */
  async close() {
    const areClosed = Promise.all([...this.#open].map((window) => window.close().catch(() => {})))
    await Promise.race([areClosed, wait(CLOSE_TIMEOUT_MS, undefined, { ref: false })])
  }

  /** Returns true when the text was written, which only the page with the focus can do. */
  async writeClipboard(text: string): Promise<boolean> {
    const written = await Promise.all([...this.#open].map((window) => window.writeClipboard(text)))
    return written.includes(true)
  }

  /** For links that were opened with the browser's own menu. Their window is unknown, so the first one reports them. */
  #reportOutsideAddress(address: string) {
    const [window] = this.#open
    window?.emit('outsideAddress', address)
  }

  /**
   * Must be called after the window has added its listeners, so that it emits "closed" before "allClosed" is emitted.
   */
  #keep(window: ApplicationWindow, page: Session) {
    this.#open.add(window)
    page.on('Target.detachedFromTarget', () => {
      this.#open.delete(window)
      if (this.#open.size === 0) this.#events.emit('allClosed', undefined)
    })
  }

  async #buildBridge(window: ApplicationWindow, page: Session, channel: PageChannel, origin: string) {
    const { socketAddress, filesAddress, dismiss } = await this.bridge.admit(origin, channel)
    window.on('closed', dismiss)
    const { platform, arch } = process
    const source = this.#firstScript(origin, {
      socketAddress,
      filesAddress,
      windowId: window.id,
      platform,
      arch,
    })
    page.on('Runtime.bindingCalled', ({ name, payload }) => {
      const isOurs = name === UNLOAD_BINDING_KEY && payload.startsWith(`${socketAddress} `)
      if (isOurs) channel.receiveUnloadMessage(payload.slice(socketAddress.length + 1))
    })
    await Promise.all([
      page.send('Runtime.addBinding', { name: UNLOAD_BINDING_KEY }),
      page.send('Page.addScriptToEvaluateOnNewDocument', { source }),
    ])
  }

  /** The browser also runs this script in the frames of the page, but only the top frame gets the bridge. */
  #firstScript(origin: string, facts: PageFacts): string {
    return `${guardScript};
if (window === window.top && location.origin === ${JSON.stringify(origin)}) {
globalThis[${JSON.stringify(FACTS_KEY)}] = ${JSON.stringify(facts)};
${this.options.pageScript}
}`
  }
}

function failWhenClosed(page: Session): Promise<never> {
  return new Promise((_resolve, reject) =>
    page.on('Target.detachedFromTarget', () => reject(new Error('The window was closed while it opened'))),
  )
}
