import { Emitter } from '../../../base/emitter'
import type { Size } from '../types'
import type { Connection } from './connection'
import type { Session } from './session'

/**
 * Opens windows without an address bar. Only the pages of an extension get them, so the folder of pages is loaded as one;
 * that also gives the pages an origin that lasts. A page that anybody else opens is closed before it has loaded anything.
 */
export class ApplicationPages extends Emitter<{ refused: string }> {
  readonly origin: Promise<string>
  readonly #worker: Promise<Session>
  readonly #pages = new Map<string, Session>()
  /** Two windows may open with the same page. One that fails to open leaves its entry behind, so the last one counts. */
  readonly #expected: { url: string; resolve(page: Session): void }[] = []

  constructor(
    readonly connection: Connection,
    folder: string,
  ) {
    super()
    const { browser } = connection
    this.#worker = new Promise((resolve) => {
      browser.on('Target.attachedToTarget', ({ sessionId, targetInfo: { type, url, targetId } }) => {
        const session = connection.session(sessionId)
        if (type === 'service_worker') return this.#startWorker(session, resolve)
        const place = this.#expected.findLastIndex((page) => page.url === url)
        const [expected] = place < 0 ? [] : this.#expected.splice(place, 1)
        if (!expected) return this.#refuse(targetId, url)
        this.#keep(session, targetId)
        expected.resolve(session)
      })
    })
    browser.on('Target.targetCrashed', (event) =>
      this.#pages.get(event.targetId)?.emit('Target.targetCrashed', event),
    )
    browser.post('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'page' }] })
    this.#attachTo('page', 'service_worker')
    this.origin = browser
      .send('Extensions.loadUnpacked', { path: folder })
      .then(({ id }) => `chrome-extension://${id}`)
      .then((origin) => {
        this.#allowMicrophone(origin)
        return origin
      })
    this.origin.catch(() => {}) // whoever opens a window hears of it
  }

  /** Resolves before the page has loaded anything, or hardly more. Its caller lets it go on. */
  async open(url: string, size: Size): Promise<Session> {
    const worker = await this.#worker
    const page = new Promise<Session>((resolve) => this.#expected.push({ url, resolve }))
    const opened = worker.evaluate(`openWindow(${JSON.stringify(url)}, ${JSON.stringify(size)})`)
    return Promise.race([page, opened.then(() => page)])
  }

  /**
   * The browser would ask in a bubble about "this site", and our windows have no place to take back a "Never allow".
   * Frames of other origins stay refused. `Browser.grantPermissions` would deny everything that it doesn't name.
   */
  #allowMicrophone(origin: string) {
    this.connection.browser.post('Browser.setPermission', {
      origin,
      permission: { name: 'microphone' },
      setting: 'granted',
    })
  }

  /** One that a page has opened has no address yet; the page's own session tells it. */
  #refuse(targetId: string, url: string) {
    this.connection.browser.post('Target.closeTarget', { targetId })
    if (url) this.emit('refused', url)
  }

  #attachTo(...types: ('page' | 'service_worker')[]) {
    this.connection.browser.post('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: types.map((type) => ({ type })),
    })
  }

  /** The worker says itself when it is ready: before that, it has nothing to open windows with. */
  #startWorker(worker: Session, resolve: (worker: Session) => void) {
    worker.on('Runtime.bindingCalled', () => {
      this.#attachTo('page') // the workers of outside sites would never end while we are attached to them
      resolve(worker)
    })
    worker.post('Runtime.addBinding', { name: 'notifyHost' })
    worker.post('Runtime.runIfWaitingForDebugger')
  }

  #keep(page: Session, targetId: string) {
    this.#pages.set(targetId, page)
    page.on('Target.detachedFromTarget', () => this.#pages.delete(targetId))
  }
}
