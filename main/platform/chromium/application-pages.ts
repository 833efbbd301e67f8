import type { Protocol } from 'devtools-protocol'
import type { Size } from '../types'
import type { Connection } from './connection'
import type { Session } from './session'

/**
 * Shows the pages of a folder in windows of their own. The folder is loaded as an extension, since only the pages of an
 * extension get windows without an address bar, and a lasting origin. Its service worker makes the windows.
 */
export class ApplicationPages {
  readonly origin: Promise<string>
  readonly #worker: Promise<Session>
  readonly #openings: { url: string; resolve(session: Session): void }[] = []

  constructor(
    readonly connection: Connection,
    folder: string,
  ) {
    const { browser } = connection
    this.#worker = new Promise((resolve) => {
      browser.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
        const session = connection.session(sessionId)
        if (targetInfo.type === 'service_worker') startWorker(session, () => resolve(session))
        else this.#meetPage(session, targetInfo)
      })
    })
    browser.post('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true, // no page may run before its bridge is in place
      flatten: true,
      filter: [{ type: 'page' }, { type: 'service_worker' }],
    })
    this.origin = browser
      .send('Extensions.loadUnpacked', { path: folder })
      .then(({ id }) => `chrome-extension://${id}`)
  }

  /** The page stands still until it is sent `Runtime.runIfWaitingForDebugger`. */
  async open(url: string, size: Size): Promise<Session> {
    const worker = await this.#worker
    const opened = new Promise<Session>((resolve) => this.#openings.push({ url, resolve }))
    const window = JSON.stringify({ url, type: 'popup', ...size })
    await worker.evaluate(`chrome.windows.create(${window}).then(() => true)`)
    return opened
  }

  onClosed(page: Session, listener: () => void) {
    this.connection.browser.on('Target.detachedFromTarget', ({ sessionId }) => {
      if (sessionId === page.id) listener()
    })
  }

  #meetPage(session: Session, { targetId, url, canAccessOpener }: Protocol.Target.TargetInfo) {
    const index = this.#openings.findIndex((opening) => opening.url === url)
    const [opening] = index === -1 ? [] : this.#openings.splice(index, 1)
    if (opening) return opening.resolve(session)

    // Nobody but the host opens windows: this one comes from a link, a script or a key of the browser. An opener in the
    // same process stands still along with it, and would for ever if it were closed before it goes on.
    if (canAccessOpener) session.post('Runtime.runIfWaitingForDebugger')
    this.connection.browser.post('Target.closeTarget', { targetId })
  }
}

/** The worker says itself when it has started: before that, the browser's interface for windows is missing. */
function startWorker(worker: Session, started: () => void) {
  worker.on('Runtime.bindingCalled', started)
  worker.post('Runtime.addBinding', { name: 'tellHost' })
  worker.post('Runtime.runIfWaitingForDebugger')
}
