import { Emitter } from '../../base/emitter'
import type { Connection } from './chromium/connection'
import type { Session } from './chromium/session'
import type { WebView, WebViewEvents } from './types'
import { allowFraming } from './web-view/framing'
import { silenceWorkers } from './web-view/site-workers'
import { Visits } from './web-view/visits'

// Without "allow-popups", window.open returns null as under a popup blocker, and the browser tells us the address.
// Without "allow-top-navigation" no site can replace the application's page.
const PERMISSIONS = 'allow-scripts allow-same-origin allow-forms allow-modals allow-downloads'

/** Outside pages in frames of one window. They run in processes of their own, out of the application's reach. */
export class WebViews {
  /** Frames that are about to get a session of their own. */
  readonly #movingOut = new Map<string, (site: Session) => void>()
  #isWatching: Promise<unknown> | undefined

  constructor(
    private readonly page: Session,
    private readonly connection: Connection,
  ) {}

  async open(frameElementId: string): Promise<WebView> {
    this.#isWatching ??= this.#watchFrames()
    await this.#isWatching
    const frame = await FrameElement.find(this.page, frameElementId)
    const site = await this.#moveOut(frame)
    await allowFraming(site, frame.id)
    await frame.set({ sandbox: PERMISSIONS, allow: 'fullscreen' })
    return new FramedSite(frame, site)
  }

  #watchFrames() {
    this.page.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId } }) => {
      const site = this.connection.session(sessionId)
      this.#movingOut.get(targetId)?.(site)
      site.post('Runtime.runIfWaitingForDebugger')
    })
    return Promise.all([
      silenceWorkers(this.connection),
      this.page.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: 'iframe' }],
      }),
    ])
  }

  /** A document without any rights leaves the page's process. So the first site already finds everything in place. */
  async #moveOut(frame: FrameElement): Promise<Session> {
    const site = new Promise<Session>((resolve) => {
      this.#movingOut.set(frame.id, (site) => {
        site.on('Page.frameStoppedLoading', () => resolve(site))
        site.post('Page.enable')
      })
    })
    await frame.set({ sandbox: '', src: 'data:text/html,' })
    await site
    this.#movingOut.delete(frame.id)
    return site
  }
}

/** The frame as the application's page sees it. */
class FrameElement {
  static async find(page: Session, elementId: string): Promise<FrameElement> {
    const { result } = await page.send('Runtime.evaluate', {
      expression: `document.getElementById(${JSON.stringify(elementId)})`,
    })
    if (!result.objectId) throw new Error(`The page has no frame "${elementId}"`)
    const { node } = await page.send('DOM.describeNode', { objectId: result.objectId })
    if (!node.frameId) throw new Error(`"${elementId}" is no frame`)
    return new FrameElement(page, result.objectId, node.frameId)
  }

  private constructor(
    private readonly page: Session,
    private readonly objectId: string,
    readonly id: string,
  ) {}

  set(properties: { sandbox?: string; allow?: string; src?: string }) {
    return this.#call('function (properties) { Object.assign(this, properties) }', properties)
  }

  /** Asked for by our page, a site gets its cookies; and replacing leaves no trace in the window's history. */
  show(url: string) {
    return this.#call('function (url) { this.contentWindow.location.replace(url) }', url)
  }

  async #call(functionDeclaration: string, value: unknown): Promise<void> {
    const { exceptionDetails } = await this.page.send('Runtime.callFunctionOn', {
      objectId: this.objectId,
      functionDeclaration,
      arguments: [{ value }],
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
  }
}

class FramedSite extends Emitter<WebViewEvents> implements WebView {
  readonly #visits = new Visits()
  /** Visits are noted one after the other. */
  #isNoted: Promise<void> = Promise.resolve()

  constructor(
    private readonly frame: FrameElement,
    private readonly site: Session,
  ) {
    super()
    const isOurs = (frameId: string) => frameId === frame.id // the session also tells of frames inside the site
    site.on('Page.frameStartedLoading', ({ frameId }) => {
      if (isOurs(frameId)) this.emit('startedLoading', undefined)
    })
    site.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (isOurs(frameId)) this.emit('stoppedLoading', undefined)
    })
    site.on('Page.frameNavigated', ({ frame: { id, url, urlFragment = '', unreachableUrl } }) => {
      if (isOurs(id))
        this.#arrive(unreachableUrl ? 'loadFailed' : 'navigated', unreachableUrl ?? url + urlFragment)
    })
    site.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (isOurs(frameId)) this.#arrive('navigatedInPage', url)
    })
    site.on('Page.domContentEventFired', () => this.emit('domReady', undefined))
    site.on('Page.windowOpen', ({ url, userGesture }) => {
      if (userGesture) this.emit('newWindow', url)
    })
    site.on('Page.frameRequestedNavigation', ({ url, disposition }) => {
      const isNewWindow = disposition === 'newTab' || disposition === 'newWindow' // a click with the middle button, say
      if (isNewWindow) this.emit('newWindow', url)
    })
  }

  async load(url: string) {
    const { protocol, href } = new URL(url)
    if (protocol !== 'https:' && protocol !== 'http:') throw new Error(`A web view can't show "${url}"`)
    this.#visits.startNewPlace()
    await this.frame.show(href)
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

  async run<T>(source: string): Promise<T> {
    const { executionContextId } = await this.site.send('Page.createIsolatedWorld', {
      frameId: this.frame.id,
      worldName: 'sivu',
    })
    return this.site.evaluate<T>(source, { contextId: executionContextId })
  }

  async dispose() {
    await this.frame.show('about:blank')
  }

  async #step(direction: -1 | 1) {
    await this.#isNoted
    const url = this.#visits.step(direction)
    if (url) await this.frame.show(url)
  }

  #arrive(event: 'navigated' | 'navigatedInPage' | 'loadFailed', url: string) {
    this.#isNoted = this.#isNoted.then(async () => {
      const key = await this.run<string>('navigation.currentEntry.key').catch(() => undefined) // none in an error page
      this.#visits.arrive({ key, url })
    })
    this.emit(event, url)
  }
}
