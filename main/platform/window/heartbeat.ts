import type { Session } from '../chromium/session'
import type { Dispose } from '../types'

const INTERVAL_MS = 15_000

/** The browser has no event for a page that hangs, so a script is run in the page from time to time. */
export function watchHeartbeat(page: Session, onStopped: () => void): Dispose {
  let state: 'beating' | 'waiting' | 'stopped' = 'beating'
  const timer = setInterval(() => {
    if (state === 'stopped') return
    if (state === 'waiting') {
      state = 'stopped'
      return onStopped()
    }
    state = 'waiting'
    page.evaluate('0').then(
      () => {
        state = 'beating'
      },
      () => {}, // The page is reloading.
    )
  }, INTERVAL_MS)
  page.on('Page.loadEventFired', () => {
    state = 'beating'
  })
  page.on('Target.targetCrashed', () => {
    state = 'stopped' // The event of a crash is reported elsewhere.
  })
  return () => clearInterval(timer)
}
