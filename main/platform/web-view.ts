import type { Connection } from './chromium/connection'
import type { Session } from './chromium/session'
import { Emitter } from './emitter'
import type { WebView, WebViewEvents } from './types'
import { allowFraming } from './web-view/framing'
import { Visits } from './web-view/visits'

// Without "allow-popups", window.open answers null as under a popup blocker, and the browser tells us the address.
// Without "allow-top-navigation" no site can replace the application's page.
const PERMISSIONS = 'allow-scripts allow-same-origin allow-forms allow-modals allow-downloads'

/** Outside pages in frames of one window. Each site runs in a process of its own, out of the application's reach. */
export class WebViews {
  readonly #views = new Map<string, FramedSite>()
  #isReady: Promise<unknown> | undefined

  constructor(
    private readonly page: Session,
    private readonly connection: Connection,
  ) {}

  async open(frameElementId: string): Promise<WebView> {
    this.#isReady ??= this.#prepare()
    await this.#isReady
    const { element, frameId } = await this.#takeOver(frameElementId)
    const view = new FramedSite(this.page, element, frameId, () => this.#views.delete(frameId))
    this.#views.set(frameId, view)
    return view
  }

  #prepare() {
    this.page.on('Page.frameStartedLoading', ({ frameId }) =>
      this.#views.get(frameId)?.emit('startedLoading', undefined),
    )
    this.page.on('Page.frameStoppedLoading', ({ frameId }) =>
      this.#views.get(frameId)?.emit('stoppedLoading', undefined),
    )
    this.page.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId } }) => {
      const session = this.connection.session(sessionId)
      this.#views.get(targetId)?.enter(session)
      session.post('Runtime.runIfWaitingForDebugger')
    })
    return Promise.all([
      allowFraming(this.page, (frameId) => this.#views.has(frameId)),
      this.page.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true, // or the first events of a site would be missed
        flatten: true,
        filter: [{ type: 'iframe' }],
      }),
    ])
  }

  async #takeOver(id: string) {
    const { result } = await this.page.send('Runtime.evaluate', {
      expression: `document.getElementById(${JSON.stringify(id)})`,
    })
    if (!result.objectId) throw new Error(`The page has no frame "${id}"`)
    const { node } = await this.page.send('DOM.describeNode', { objectId: result.objectId })
    if (!node.frameId) throw new Error(`"${id}" is no frame`)
    await this.page.send('Runtime.callFunctionOn', {
      objectId: result.objectId,
      functionDeclaration: 'function (permissions) { this.sandbox = permissions; this.allow = "fullscreen" }',
      arguments: [{ value: PERMISSIONS }],
    })
    return { element: result.objectId, frameId: node.frameId }
  }
}

class FramedSite extends Emitter<WebViewEvents> implements WebView {
  readonly #visits = new Visits()
  /** Visits are noted one after the other. */
  #isNoted: Promise<void> = Promise.resolve()
  #site: Session | undefined

  constructor(
    private readonly page: Session,
    private readonly element: string,
    private readonly frameId: string,
    private readonly disposed: () => void,
  ) {
    super()
  }

  async load(url: string) {
    const { protocol, href } = new URL(url)
    if (protocol !== 'https:' && protocol !== 'http:') throw new Error(`A web view can't show "${url}"`)
    this.#visits.startNewPlace()
    await this.#show(href)
  }

  async back() {
    await this.#step(-1)
  }

  async forward() {
    await this.#step(1)
  }

  async reload() {
    await this.run('location.reload()')
  }

  async canGo() {
    await this.#isNoted
    return { back: this.#visits.canGoBack, forward: this.#visits.canGoForward }
  }

  /** In a world of its own, which is made anew for each document. */
  async run<T>(source: string): Promise<T> {
    if (!this.#site) throw new Error('The web view shows no page yet')
    const { executionContextId } = await this.#site.send('Page.createIsolatedWorld', {
      frameId: this.frameId,
      worldName: 'sivu',
    })
    return this.#site.evaluate<T>(source, { contextId: executionContextId })
  }

  async dispose() {
    this.disposed()
    await this.#show('about:blank')
  }

  /** Called with each session that is opened for the frame's site. */
  enter(site: Session) {
    this.#site = site
    const isOurs = (frameId: string) => frameId === this.frameId
    site.on(
      'Page.frameStartedLoading',
      ({ frameId }) => isOurs(frameId) && this.emit('startedLoading', undefined),
    )
    site.on(
      'Page.frameStoppedLoading',
      ({ frameId }) => isOurs(frameId) && this.emit('stoppedLoading', undefined),
    )
    site.on('Page.domContentEventFired', () => this.emit('domReady', undefined))
    site.on('Page.windowOpen', ({ url }) => this.emit('newWindow', url))
    site.on('Page.frameNavigated', ({ frame }) => {
      if (!isOurs(frame.id)) return
      const url = frame.unreachableUrl ?? frame.url + (frame.urlFragment ?? '')
      this.#noteVisit(url)
      this.emit(frame.unreachableUrl ? 'loadFailed' : 'navigated', url)
    })
    site.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (!isOurs(frameId)) return
      this.#noteVisit(url)
      this.emit('navigatedInPage', url)
    })
    site.post('Page.enable')
    allowFraming(site, isOurs).catch(() => {}) // the site has gone already
  }

  async #step(direction: -1 | 1) {
    await this.#isNoted
    const url = this.#visits.step(direction)
    if (url) await this.#show(url)
  }

  #noteVisit(url: string) {
    this.#isNoted = this.#isNoted.then(async () => {
      const key = await this.run<string>('navigation.currentEntry.key').catch(() => undefined) // none in an error page
      this.#visits.arrive({ key, url })
    })
  }

  /** From the application's page, so that sites get their cookies; and without a trace in the window's history. */
  async #show(url: string) {
    await this.page.send('Runtime.callFunctionOn', {
      objectId: this.element,
      functionDeclaration: 'function (url) { this.contentWindow.location.replace(url) }',
      arguments: [{ value: url }],
    })
  }
}
