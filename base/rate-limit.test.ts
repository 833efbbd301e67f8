/*
 * Runs `retryOnRateLimit` against a mocked request on a fake clock that starts at 0, so the time
 * at the end equals the total pause.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { retryOnRateLimit } from './rate-limit'

beforeEach(() => vi.useFakeTimers({ now: 0 }))
afterEach(() => vi.useRealTimers())

const refusal = (status: number, retryAfter?: string) =>
  Object.assign(new Error(`refused with ${status}`), { status, retryAfter })

// Without a time the pauses double: 2000 + 4000 + 8000 = 14,000 ms, then the fourth refusal is
// thrown.
test.each([
  ['seconds', refusal(429, '30'), 2, 30_000, 'answer'],
  ['a date', refusal(429, 'Thu, 01 Jan 1970 00:01:00 GMT'), 2, 60_000, 'answer'],
  ['no time, and refuses for good', refusal(429), 9, 14_000, 'refused with 429'],
  ['a day, since its quota is used up', refusal(429, '86400'), 9, 0, 'refused with 429'],
  ['nothing, for it has failed', refusal(500), 9, 0, 'refused with 500'],
])('a service that names %s is asked again after that', async (_, failure, answeredAt, waitedMs, outcome) => {
  const ask = vi.fn(async () => {
    if (ask.mock.calls.length < answeredAt) throw failure
    return 'answer'
  })
  // The rejection needs its handler before the timers run, or it would go unhandled.
  const asking = retryOnRateLimit(ask).catch((error: Error) => error.message)
  await vi.runAllTimersAsync()
  expect([await asking, Date.now()]).toEqual([outcome, waitedMs])
})
