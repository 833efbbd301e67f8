import type { Connection } from '../chromium/connection'

// Runs before the worker's own script.
const IGNORE_FETCH_LISTENERS = `{
  const listen = addEventListener
  addEventListener = (type, ...rest) => { if (type !== 'fetch') listen(type, ...rest) }
  Object.defineProperty(globalThis, 'onfetch', { set() {} })
}`

/**
 * Keeps the service workers of outside sites from answering requests. Their answers don't pass through the host, so it
 * couldn't remove a ban on framing from them.
 */
export async function disableWorkerFetch(connection: Connection): Promise<void> {
  const { sessionId } = await connection.browser.send('Target.attachToBrowserTarget')
  const watcher = connection.session(sessionId)
  watcher.on('Target.attachedToTarget', async ({ sessionId, targetInfo }) => {
    const worker = connection.session(sessionId)
    const isOfSite = targetInfo.url.startsWith('http')
    await Promise.allSettled([
      isOfSite && worker.send('Runtime.evaluate', { expression: IGNORE_FETCH_LISTENERS }),
      worker.send('Runtime.runIfWaitingForDebugger'),
    ])
    watcher.post('Target.detachFromTarget', { sessionId }) // An attached worker never ends.
  })
  await watcher.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter: [{ type: 'service_worker' }],
  })
}
