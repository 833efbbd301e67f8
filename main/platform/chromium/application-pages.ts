import { Emitter } from '../../../base/emitter'
import type { Size } from '../types'
import type { Connection } from './connection'
import type { Session } from './session'

/**
 * Opens windows without an address bar. Only an extension can do that, so the folder of pages is loaded as one, which
 * also gives the pages a permanent origin. Pages that were opened in any other way are closed before they load
 * anything.
 */
export class ApplicationPages extends Emitter<{ refused: string }> {
  readonly origin: Promise<string>
  readonly #worker: Promise<Session>
  readonly #pages = new Map<string, Session>()
  /** The pages that are opening. One that fails leaves its entry behind, so the last entry of an address counts. */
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
    this.origin.catch(() => {}) // Opening a window throws the error.
  }

  /** Resolves before the page has loaded much. The caller has to continue it with `Runtime.runIfWaitingForDebugger`. */
  async open(url: string, size: Size): Promise<Session> {
    const worker = await this.#worker
    const page = new Promise<Session>((resolve) => this.#expected.push({ url, resolve }))
    const opened = worker.evaluate(`openWindow(${JSON.stringify(url)}, ${JSON.stringify(size)})`)
    return Promise.race([page, opened.then(() => page)])
  }

  /**
   * Otherwise the browser would ask about "this site", and the user couldn't take back a "Never allow" in our windows.
   * Frames of other origins don't get the permission. `Browser.grantPermissions` would deny all others that it doesn't
   * name.
   */
  #allowMicrophone(origin: string) {
    this.connection.browser.post('Browser.setPermission', {
      origin,
      permission: { name: 'microphone' },
      setting: 'granted',
    })
  }

  /** A window that one of our pages has opened has no address yet. The page's own session reports it. */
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

  /** The worker calls the binding when it has defined `openWindow`. */
  #startWorker(worker: Session, resolve: (worker: Session) => void) {
    worker.on('Runtime.bindingCalled', () => {
      this.#attachTo('page') // Attached workers of outside sites would never end.
      resolve(worker)
    })
    worker.post('Runtime.addBinding', { name: 'tellHost' })
    worker.post('Runtime.runIfWaitingForDebugger')
  }

  #keep(page: Session, targetId: string) {
    this.#pages.set(targetId, page)
    page.on('Target.detachedFromTarget', () => this.#pages.delete(targetId))
  }
}
