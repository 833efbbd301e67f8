import type { Session } from '../chromium/session'
import type { Dispose } from '../types'

const INTERVAL_MS = 15_000

/** The browser has no event for a page that hangs, so the page is asked now and then whether it still answers. */
export function watchHeartbeat(page: Session, stopped: () => void): Dispose {
  let state: 'beating' | 'asked' | 'stopped' = 'beating'
  const timer = setInterval(() => {
    if (state === 'stopped') return
    if (state === 'asked') {
      state = 'stopped'
      return stopped()
    }
    state = 'asked'
    page.evaluate('0').then(
      () => {
        state = 'beating'
      },
      () => {}, // the page is just loading anew
    )
  }, INTERVAL_MS)
  page.on('Page.loadEventFired', () => {
    state = 'beating'
  })
  page.on('Target.targetCrashed', () => {
    state = 'stopped' // that is told elsewhere
  })
  return () => clearInterval(timer)
}
