import type { Connection } from '../chromium/connection'

// Runs before the worker's own script.
const WITHOUT_ANSWERS = `{
  const listen = addEventListener
  addEventListener = (type, ...rest) => { if (type !== 'fetch') listen(type, ...rest) }
  Object.defineProperty(globalThis, 'onfetch', { set() {} })
}`

/**
 * The service workers of outside sites may do all but answer for them: such answers come past the host, and a ban on
 * framing would come with them.
 */
export async function silenceWorkers(connection: Connection): Promise<void> {
  const { sessionId } = await connection.browser.send('Target.attachToBrowserTarget')
  const watcher = connection.session(sessionId)
  watcher.on('Target.attachedToTarget', async ({ sessionId, targetInfo }) => {
    const worker = connection.session(sessionId)
    const isOfSite = targetInfo.url.startsWith('http')
    await Promise.allSettled([
      isOfSite && worker.send('Runtime.evaluate', { expression: WITHOUT_ANSWERS }),
      worker.send('Runtime.runIfWaitingForDebugger'),
    ])
    watcher.post('Target.detachFromTarget', { sessionId }) // a worker that is watched never ends
  })
  await watcher.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter: [{ type: 'service_worker' }],
  })
}
