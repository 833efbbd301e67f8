/*
 * Drives an ApplicationWindow with a Session that answers from a function instead of a browser, to
 * check that the load before the reload stays unreported.
 */
import { expect, test, vi } from 'vitest'
import { Session } from '../chromium/session'
import { ApplicationWindow } from './application-window'

test('a page that came before its bridge reports its second load, also to a host that sees it late', async () => {
  const page = new Session('page', async (_method, params) => {
    const { expression } = params as { expression: string }
    if (expression.includes('location.reload()')) {
      page.emit('Page.frameNavigated', { frame: {} } as never)
      page.emit('Page.loadEventFired', { timestamp: 2 })
    }
    // True also answers whether the bridge is missing, so finishOpening reloads.
    return { result: { value: true } }
  })
  const window = new ApplicationWindow(1, page, {} as never, {} as never, { title: '' })
  page.emit('Page.loadEventFired', { timestamp: 1 })
  await window.finishOpening()
  const loaded = vi.fn()
  window.on('loaded', loaded)
  await expect.poll(() => loaded.mock.calls.length).toBe(1)
  // Stops the heartbeat's interval, which the constructor started.
  page.emit('Target.detachedFromTarget', { sessionId: 'page' })
})
