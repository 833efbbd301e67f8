import { Emitter } from '../../../base/emitter'
import type { Size, ThemeSource } from '../types'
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
  readonly #expected = new Map<string, (page: Session) => void>()

  constructor(
    readonly connection: Connection,
    folder: string,
  ) {
    super()
    const { browser } = connection
    this.#worker = new Promise((resolve) => {
      browser.on('Target.attachedToTarget', ({ sessionId, targetInfo: { type, url, targetId } }) => {
        const session = connection.session(sessionId)
        if (type === 'service_worker') this.#startWorker(session, resolve)
        else if (this.#expected.has(url)) this.#welcome(session, targetId, url)
        else this.#refuse(targetId, url)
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

  /**
   * Resolves once the blank page has loaded. The browser doesn't reliably hold back the first page of such a window, so
   * what must be in place before a page's scripts is put there now, before the window is sent to its real page.
   */
  async openBlank(id: number, size: Size, theme: ThemeSource): Promise<Session> {
    const url = `${await this.origin}/blank.html?${id}#${theme}`
    const worker = await this.#worker
    const page = new Promise<Session>((resolve) => this.#expected.set(url, resolve))
    const opened = worker.evaluate(`openWindow(${JSON.stringify(url)}, ${JSON.stringify(size)})`)
    await Promise.race([opened, page.then(failWhenClosed)])
    return page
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
    worker.post('Runtime.addBinding', { name: 'tellHost' })
    worker.post('Runtime.runIfWaitingForDebugger')
  }

  #welcome(page: Session, targetId: string, url: string) {
    this.#pages.set(targetId, page)
    page.on('Target.detachedFromTarget', () => this.#pages.delete(targetId))
    page.post('Runtime.runIfWaitingForDebugger')
    this.#expected.get(url)?.(page)
    this.#expected.delete(url)
  }
}

function failWhenClosed(page: Session): Promise<never> {
  return new Promise((_resolve, reject) =>
    page.on('Target.detachedFromTarget', () => reject(new Error('The window was closed while it opened'))),
  )
}
