import { Emitter } from '../../../base/emitter'
import type { ShareItem } from '../../../bridge/wire/pieces'
import type { PageChannel } from '../bridge/page-channel'
import type { Session } from '../chromium/session'
import type { AppWindow, Bounds, WebView, WindowEvents, WindowOptions } from '../types'
import type { WebViews } from '../web-view/web-view'
import { watchHeartbeat } from './heartbeat'
import { watchErrors } from './page-errors'

const HANGING_AFTER_MS = 10_000
const RESIZE_SETTLED_MS = 200 // The size isn't corrected while the user drags the window's edge.

/** The browser gives the name of an error, not its number. */
const errorCodes: Record<string, number> = {
  ERR_BLOCKED_BY_CLIENT: -20, // The page doesn't exist.
  ERR_CONNECTION_REFUSED: -102,
}
const OTHER_ERROR_CODE = -2

export class ApplicationWindow extends Emitter<WindowEvents> implements AppWindow {
  #isClosed = false
  #isOpen = false
  #hasLoaded = false
  /** Whether the browser asks the user if he wants to leave the page. */
  #isAsking = false
  /** The address that could not be loaded, while the browser shows its error page. */
  #unreachableUrl: string | undefined
  #resizeTimer: NodeJS.Timeout | undefined

  constructor(
    readonly id: number,
    private readonly page: Session,
    private readonly channel: PageChannel,
    private readonly webViews: WebViews,
    private readonly options: Pick<WindowOptions, 'title' | 'minimumSize'>,
  ) {
    super()
    this.#listen()
  }

  get isClosed() {
    return this.#isClosed
  }

  push(stream: string, payload: unknown) {
    this.channel.push(stream, payload)
  }

  shareItems(request: string, share: ShareItem) {
    this.channel.shareItems(request, share)
  }

  async focus() {
    const { windowId, bounds } = await this.page.send('Browser.getWindowForTarget', {})
    if (bounds.windowState === 'minimized') {
      await this.page.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } })
    }
    await this.page.send('Page.bringToFront')
  }

  async bounds(): Promise<Bounds> {
    const { bounds } = await this.page.send('Browser.getWindowForTarget', {})
    const { left = 0, top = 0, width = 0, height = 0 } = bounds
    return { left, top, width, height }
  }

  async setBounds(bounds: Partial<Bounds>) {
    const { windowId } = await this.page.send('Browser.getWindowForTarget', {})
    await this.page.send('Browser.setWindowBounds', { windowId, bounds })
  }

  async close() {
    if (this.#isClosed) return
    const isClosed = new Promise<void>((resolve) => this.on('closed', resolve))
    // The browser asks whether to stay if work would be lost. The host has decided already, and must not wait.
    const leave = () => this.page.post('Page.handleJavaScriptDialog', { accept: true })
    this.page.on('Page.javascriptDialogOpening', leave)
    leave() // The question may be open already, and the browser then ignores the next line.
    await this.page.send('Page.close')
    await isClosed
  }

  async requestClose(): Promise<boolean> {
    if (this.#isClosed) return true
    const decision = new Promise<boolean>((resolve) => {
      // The browser would wait for ever for a page that hangs.
      setTimeout(() => this.#isAsking || resolve(true), HANGING_AFTER_MS).unref()
      this.page.on('Page.javascriptDialogClosed', ({ result }) => resolve(result || this.#hasClosed()))
      this.on('closed', () => resolve(true))
    })
    await this.focus() // The question of a minimised window could not be seen.
    this.page.post('Page.close')
    return decision
  }

  /** The browser ignores a new request to close the page until the page has taken note that the user stays. */
  #hasClosed(): Promise<boolean> {
    return this.page.evaluate('false').then(
      () => false,
      () => true,
    )
  }

  async pathOfFile(slot: string): Promise<string | undefined> {
    const { result } = await this.page.send('Runtime.evaluate', {
      expression: `globalThis[${JSON.stringify(slot)}]`,
    })
    if (!result.objectId) return undefined
    const { path } = await this.page.send('DOM.getFileInfo', { objectId: result.objectId })
    this.page.post('Runtime.releaseObject', { objectId: result.objectId })
    return path || undefined
  }

  async defineFunction(slot: string, parameters: string[], body: string) {
    // The line feed ends a comment on the body's last line; `void` keeps the function out of the reply.
    // V8 compiles a function in parentheses at once. Otherwise it would parse it now, and once more when it is called.
    const source = `(function (${parameters.join(', ')}) {${body}\n})`
    await this.page.evaluate(`void (globalThis[${JSON.stringify(slot)}] = ${source})`)
  }

  webView(frameElementId: string, earlierUrls?: string[]): Promise<WebView> {
    return this.webViews.open(frameElementId, earlierUrls)
  }

  /** Returns false when the page doesn't have the focus, because the browser then doesn't allow it. */
  async writeClipboard(text: string): Promise<boolean> {
    const write = `document.hasFocus() && navigator.clipboard.writeText(${JSON.stringify(text)}).then(() => true)`
    return this.page.evaluate<boolean>(write, { userGesture: true }).catch(() => false)
  }

  /** Must be called before the page loads. */
  async prepare() {
    await Promise.all([
      this.page.send('Page.enable'),
      watchErrors(this.page, (error) => this.emit('consoleError', error)),
    ])
  }

  /** A busy host can find the page loaded already, so the load is reported when whoever opened the window listens. */
  async finishOpening() {
    // The browser doesn't always pause the first page of a window until the bridge is ready.
    const hasNoBridge = await this.page.evaluate<boolean>(
      `location.protocol !== 'about:' && !globalThis.SIVU`,
    )
    if (hasNoBridge) await this.#reload()
    setImmediate(() => {
      this.#isOpen = true
      if (this.#hasLoaded) this.#reportLoad()
    })
  }

  /** Resolves when the new page has taken the place of the old one, whose load is not reported any more. */
  async #reload() {
    const isReplaced = new Promise<void>((resolve) =>
      this.page.on('Page.frameNavigated', ({ frame }) => {
        if (!frame.parentId) resolve()
      }),
    )
    await Promise.all([this.page.evaluate('location.reload()'), isReplaced])
  }

  #listen() {
    const { page } = this
    page.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId) return
      this.#hasLoaded = false
      this.#unreachableUrl = frame.unreachableUrl
    })
    page.on('Page.domContentEventFired', () => {
      page.post('Runtime.evaluate', {
        expression: `document.title ||= ${JSON.stringify(this.options.title)}`,
      })
      this.emit('domReady', undefined)
    })
    page.on('Page.loadEventFired', () => {
      this.#hasLoaded = true
      if (this.#isOpen) this.#reportLoad()
    })
    page.on('Page.javascriptDialogOpening', () => {
      this.#isAsking = true
    })
    page.on('Page.javascriptDialogClosed', () => {
      this.#isAsking = false
    })
    page.on('Page.frameResized', () => this.#keepMinimumSizeSoon())
    page.on('Target.targetCrashed', ({ status, errorCode }) =>
      this.emit('crashed', { reason: status, exitCode: errorCode }),
    )
    const stopHeartbeat = watchHeartbeat(page, () => this.emit('unresponsive', undefined))
    page.on('Target.detachedFromTarget', () => {
      stopHeartbeat()
      clearTimeout(this.#resizeTimer)
      this.#isClosed = true
      this.emit('closed', undefined)
    })
  }

  #reportLoad() {
    if (this.#unreachableUrl) this.#noteFailedLoad(this.#unreachableUrl)
    else this.emit('loaded', undefined)
  }

  async #noteFailedLoad(url: string) {
    const name = await this.page.evaluate<string>('loadTimeDataRaw.errorCode').catch(() => 'ERR_FAILED')
    this.emit('loadFailed', {
      errorCode: errorCodes[name] ?? OTHER_ERROR_CODE,
      errorDescription: name,
      validatedURL: url,
    })
  }

  #keepMinimumSizeSoon() {
    clearTimeout(this.#resizeTimer)
    this.#resizeTimer = setTimeout(() => {
      this.#keepMinimumSize().catch(() => {}) // The window was closed meanwhile.
    }, RESIZE_SETTLED_MS)
  }

  async #keepMinimumSize() {
    const { width, height } = await this.bounds()
    const { minimumSize = { width: 0, height: 0 } } = this.options
    if (width >= minimumSize.width && height >= minimumSize.height) return
    await this.setBounds({
      width: Math.max(width, minimumSize.width),
      height: Math.max(height, minimumSize.height),
    })
  }
}
