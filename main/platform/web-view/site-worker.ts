import type { Session } from '../chromium/session'

/**
 * Lets the service worker of a site go on, except that it can't answer for the site: such answers come past the host,
 * and a ban on framing would come with them.
 */
export function startSiteWorker(worker: Session) {
  worker.post('Runtime.evaluate', {
    expression: `{
      const listen = addEventListener
      addEventListener = (type, ...rest) => { if (type !== 'fetch') listen(type, ...rest) }
      Object.defineProperty(globalThis, 'onfetch', { set() {} })
    }`,
  })
  worker.post('Runtime.runIfWaitingForDebugger')
}
