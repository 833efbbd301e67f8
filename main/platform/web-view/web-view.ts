import { Emitter } from '../../../base/emitter'
import { promiseWithTimeout } from '../../../base/timeout'
import type { Connection } from '../chromium/connection'
import type { Session } from '../chromium/session'
import type { WebView, WebViewEvents } from '../types'
import { allowFraming } from './framing'
import { listenToScrolling, reportScrolling, restoringScript, type ScrollPlace } from './scroll-places'
import { disableWorkerFetch } from './site-workers'
import { Visits } from './visits'

// Without "allow-popups", window.open returns null as under a popup blocker, and the browser tells us the address.
// Without "allow-top-navigation" no site can replace the application's page.
const PERMISSIONS = 'allow-scripts allow-same-origin allow-forms allow-modals allow-downloads'

const WORLD_NAME = 'sivu'

const OPEN_TIMEOUT_MS = 30_000
const SCRIPT_TIMEOUT_MS = 10_000
const NO_RESPONSE = 'The page does not respond'
const HUNG_AFTER_MS = 1000 // Applies only to a site that is being left, so a mistake does no harm.
const VISIT_KEY_TIMEOUT_MS = 3000 // The history, and with it the "back" button, waits for the key.

/** Shows outside pages in frames of one window. They run in processes of their own, isolated from the application. */
export class WebViews {
  /** Called with the new session of a frame, by the frame's id. */
  readonly #movingOut = new Map<string, (site: Session) => void>()
  #isWatching: Promise<unknown> | undefined

  constructor(
    private readonly page: Session,
    private readonly connection: Connection,
  ) {}

  async open(frameElementId: string, earlierUrls: string[] = []): Promise<WebView> {
    this.#isWatching ??= this.#watchFrames()
    await this.#isWatching
    const frame = await FrameElement.find(this.page, frameElementId)
    try {
      // If the frame is removed meanwhile, the browser sends no further events about it.
      const site = await promiseWithTimeout(
        this.#prepare(frame),
        OPEN_TIMEOUT_MS,
        'The web view did not open',
      )
      return new FramedSite(frame, site, new Visits(earlierUrls.filter(isWebAddress)))
    } catch (error) {
      frame.release()
      throw error
    } finally {
      this.#movingOut.delete(frame.id)
    }
  }

  async #prepare(frame: FrameElement): Promise<Session> {
    const site = await this.#moveOut(frame)
    await allowFraming(site, frame.id)
    await frame.set({ sandbox: PERMISSIONS, allow: 'fullscreen' })
    return site
  }

  #watchFrames() {
    this.page.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId } }) => {
      const site = this.connection.session(sessionId)
      this.#movingOut.get(targetId)?.(site)
      site.post('Runtime.runIfWaitingForDebugger')
    })
    return Promise.all([
      disableWorkerFetch(this.connection),
      this.page.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: 'iframe' }],
      }),
    ])
  }

  /**
   * A document without any rights gets a process and session of its own, which are then ready before the first site
   * loads.
   */
  async #moveOut(frame: FrameElement): Promise<Session> {
    const site = new Promise<Session>((resolve) => {
      this.#movingOut.set(frame.id, (site) => {
        site.on('Page.frameStoppedLoading', () => resolve(site))
        site.post('Page.enable')
      })
    })
    await frame.set({ sandbox: '', src: 'data:text/html,' })
    return site
  }
}

/** The frame's element in the application's page. */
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

  /** Navigates from our page, so that the site gets its cookies, and adds nothing to the window's history. */
  show(url: string) {
    return this.#call('function (url) { this.contentWindow.location.replace(url) }', url)
  }

  /** The page can't free the element's memory before this is called. */
  release() {
    this.page.post('Runtime.releaseObject', { objectId: this.objectId })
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
  /** Resolves when all visits up to now are in the history. */
  #visitsRecorded: Promise<void> = Promise.resolve()
  /** The address that is being loaded, until its document arrives. */
  #pendingUrl: string | undefined
  #hasDocument = false
  /** True while the browser shows its error page. */
  #hasFailed = false
  /** Where the document that a step has requested shall be shown. */
  #awaitedPlace: ScrollPlace | undefined
  /** The names of the files that are being downloaded, by the ids of the downloads. */
  readonly #downloads = new Map<string, string>()

  constructor(
    private readonly frame: FrameElement,
    private readonly site: Session,
    private readonly visits: Visits,
  ) {
    super()
    const isOurs = (frameId: string) => frameId === frame.id // The session also reports frames inside the site.
    site.on('Page.frameStartedLoading', ({ frameId }) => {
      if (isOurs(frameId)) this.emit('startedLoading', undefined)
    })
    site.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (!isOurs(frameId)) return
      if (this.#hasDocument) this.#pendingUrl = undefined
      this.emit('stoppedLoading', undefined)
    })
    site.on('Page.frameStartedNavigating', ({ frameId, url }) => {
      if (isOurs(frameId) && isWebAddress(url)) this.#pendingUrl = url
    })
    site.on('Page.frameNavigated', ({ frame: { id, url, urlFragment = '', unreachableUrl } }) => {
      if (isOurs(id))
        this.#arrive(unreachableUrl ? 'loadFailed' : 'navigated', unreachableUrl ?? url + urlFragment)
    })
    site.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (isOurs(frameId)) this.#arrive('navigatedInPage', url)
    })
    listenToScrolling(site, (place) => {
      this.#visitsRecorded = this.#visitsRecorded.then(() => visits.leave(place))
    })
    site.on('Page.domContentEventFired', () => {
      // The site may redirect at once, which ends the script.
      reportScrolling(site, WORLD_NAME, (source) => this.run(source)).catch(() => {})
      this.#restorePlace()
      this.emit('domReady', undefined)
    })
    site.on('Page.downloadWillBegin', ({ guid, suggestedFilename: name }) => {
      this.#downloads.set(guid, name)
      this.emit('download', { name, state: 'started' })
    })
    site.on('Page.downloadProgress', ({ guid, state }) => {
      const name = this.#downloads.get(guid)
      if (name === undefined || state === 'inProgress') return
      this.#downloads.delete(guid)
      this.emit('download', { name, state })
    })
    site.on('Page.windowOpen', ({ url, userGesture }) => {
      if (userGesture) this.emit('newWindow', url)
    })
    site.on('Page.frameRequestedNavigation', ({ url, disposition }) => {
      // For instance after a click with the middle button.
      const isNewWindow = disposition === 'newTab' || disposition === 'newWindow'
      if (isNewWindow) this.emit('newWindow', url)
    })
    site.on('Target.detachedFromTarget', () => {
      frame.release()
      this.emit('closed', undefined)
    })
  }

  async load(url: string) {
    if (!isWebAddress(url)) throw new Error(`A web view can't show "${url}"`)
    await this.#interruptIfHung()
    this.visits.startNewPlace()
    this.#awaitedPlace = undefined
    await this.frame.show(url)
  }

  async back() {
    await this.#step(-1)
  }

  async forward() {
    await this.#step(1)
  }

  async reload() {
    // The browser runs no scripts in the site while an address is pending.
    if (this.#pendingUrl) return this.frame.show(this.#pendingUrl)
    if (this.#hasFailed) return this.#step(0) // The error page would only reload itself.
    await this.#interruptIfHung()
    await this.run('location.reload()')
  }

  async history() {
    await this.#visitsRecorded
    const { urls, canGoBack, canGoForward } = this.visits
    return { urls, canGoBack, canGoForward }
  }

  run<T>(source: string, timeoutMs = SCRIPT_TIMEOUT_MS): Promise<T> {
    return promiseWithTimeout(this.#evaluate<T>(source), timeoutMs, NO_RESPONSE)
  }

  runInSite(source: string): Promise<void> {
    return promiseWithTimeout(this.site.evaluate(source), SCRIPT_TIMEOUT_MS, NO_RESPONSE)
  }

  async #evaluate<T>(source: string): Promise<T> {
    const { executionContextId } = await this.site.send('Page.createIsolatedWorld', {
      frameId: this.frame.id,
      worldName: WORLD_NAME,
    })
    return this.site.evaluate<T>(source, { contextId: executionContextId })
  }

  /** Stops the scripts of a site in an endless loop, because they would block any navigation. */
  async #interruptIfHung() {
    await this.run('0', HUNG_AFTER_MS).catch(() => this.site.post('Runtime.terminateExecution'))
  }

  async #step(direction: -1 | 0 | 1) {
    await this.#interruptIfHung()
    await this.#visitsRecorded
    const visit = this.visits.step(direction)
    if (!visit) return
    this.#awaitedPlace = visit.place
    await this.frame.show(visit.url)
  }

  #restorePlace() {
    const place = this.#awaitedPlace
    this.#awaitedPlace = undefined
    if (place) this.run(restoringScript(place)).catch(() => {}) // As above.
  }

  #arrive(event: 'navigated' | 'navigatedInPage' | 'loadFailed', url: string) {
    this.#hasDocument = true
    this.#hasFailed = event === 'loadFailed'
    this.#pendingUrl = undefined
    this.#visitsRecorded = this.#visitsRecorded.then(async () => {
      const readKey = this.run<string>('navigation.currentEntry.key', VISIT_KEY_TIMEOUT_MS)
      this.visits.arrive({ key: await readKey.catch(() => undefined), url }) // An error page has no key.
    })
    if (event === 'navigatedInPage') this.#restorePlace()
    this.emit(event, url)
  }
}

const isWebAddress = (url: string) => /^https?:$/.test(URL.parse(url)?.protocol ?? '')
