/*
 * Represents one application window by turning method calls into DevTools protocol commands and
 * protocol events into window events. Data for the page takes another way, through `channel`, and
 * embedded views are left to `webViews`. Whether the window is closed isn't asked of the browser:
 * the flag changes when the maker of the object reports it.
 */
import type { PageChannel } from './bridge/page-channel'
import type { Session } from './chromium/session'
import { Emitter } from './emitter'
import type { AppWindow, Bounds, WebView, WindowEvents } from './types'
import type { WebViews } from './web-view'

export class ApplicationWindow extends Emitter<WindowEvents> implements AppWindow {
  #isClosed = false

  constructor(
    readonly id: number,
    private readonly page: Session,
    private readonly channel: PageChannel,
    private readonly webViews: WebViews,
  ) {
    super()
    // The protocol sends such events only while their domains are enabled on the session.
    page.on('Page.domContentEventFired', () => this.emit('domReady', undefined))
    page.on('Page.loadEventFired', () => this.emit('loaded', undefined))
    // The protocol's event has no details, so each crash is reported with the same reason and exit
    // code.
    page.on('Inspector.targetCrashed', () => this.emit('crashed', { reason: 'crashed', exitCode: 0 }))
    page.on('Console.messageAdded', ({ message: { level, text, line = 0, url = '' } }) => {
      if (level === 'error') this.emit('consoleError', { message: text, line, sourceId: url })
    })
  }

  get isClosed() {
    return this.#isClosed
  }

  push(stream: string, payload: unknown) {
    this.channel.push(stream, payload)
  }

  async focus() {
    const { windowId, bounds } = await this.page.send('Browser.getWindowForTarget', {})
    // Only a minimised window is restored. Setting a maximised one to "normal" would shrink it.
    if (bounds.windowState === 'minimized') {
      await this.page.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } })
    }
    await this.page.send('Page.bringToFront')
  }

  async bounds(): Promise<Bounds> {
    const { bounds } = await this.page.send('Browser.getWindowForTarget', {})
    // The protocol may omit any of these.
    const { left = 0, top = 0, width = 0, height = 0 } = bounds
    return { left, top, width, height }
  }

  async setBounds(bounds: Partial<Bounds>) {
    const { windowId } = await this.page.send('Browser.getWindowForTarget', {})
    await this.page.send('Browser.setWindowBounds', { windowId, bounds })
  }

  async close() {
    // This only asks the page to close. The flag changes in `noteClosed`.
    if (!this.#isClosed) await this.page.send('Page.close')
  }

  async pathOfFile(slot: string): Promise<string | undefined> {
    // `slot` names a global variable of the page that holds a file. `JSON.stringify` quotes it, so
    // that quotation marks in the name can't break the expression.
    const { result } = await this.page.send('Runtime.evaluate', {
      expression: `globalThis[${JSON.stringify(slot)}]`,
    })
    // Only objects have an id, so an unset variable or a plain value ends here.
    if (!result.objectId) return undefined
    const { path } = await this.page.send('DOM.getFileInfo', { objectId: result.objectId })
    // The id keeps the object alive in the page until it is released. Nothing waits for the
    // answer.
    this.page.post('Runtime.releaseObject', { objectId: result.objectId })
    return path || undefined
  }

  webView(frameElementId: string): Promise<WebView> {
    return this.webViews.open(frameElementId)
  }

  /** Called by its maker once the window has gone. */
  noteClosed() {
    // Set before the event, so that listeners already see `isClosed` as true.
    this.#isClosed = true
    this.emit('closed', undefined)
  }
}
