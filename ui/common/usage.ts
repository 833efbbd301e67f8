// Sends usage events. Callers don't wait for them, and failures are only logged.
import type { Sivu } from './host'
import type { OpenRecord } from './types'

export function trackAction(host: Pick<Sivu, 'app'>, ...event: [name: string, properties?: OpenRecord]) {
  host.app.actionTrack(...event).catch(logFailure)
}

export function trackPage(host: Pick<Sivu, 'app'>, page: string) {
  host.app.pageTrack(page).catch(logFailure)
}

const logFailure = (error: unknown) => console.error('Usage event not sent:', error)
