/*
 * Runs the heartbeat on fake timers against a page that can be made to leave its scripts
 * unanswered.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { Session } from '../chromium/session'
import { watchHeartbeat } from './heartbeat'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

it('reports once that a page has stopped responding, and again after it had recovered', async () => {
  let answer: ((result: unknown) => void) | undefined
  let isBusy = false
  const page = new Session('page', () =>
    isBusy
      ? new Promise((resolve) => {
          answer = resolve
        })
      : Promise.resolve({ result: { value: 0 } }),
  )
  const stopped = vi.fn()
  const stop = watchHeartbeat(page, stopped)

  await vi.advanceTimersByTimeAsync(60_000)
  expect(stopped).not.toHaveBeenCalled()
  isBusy = true
  // The script sent at 75 s gets no answer, so the beat at 90 s reports it; later beats do
  // nothing.
  await vi.advanceTimersByTimeAsync(120_000)
  expect(stopped).toHaveBeenCalledTimes(1)

  // The late answer ends the stopped state, though new scripts still hang.
  answer?.({ result: { value: 0 } })
  await vi.advanceTimersByTimeAsync(120_000)
  expect(stopped).toHaveBeenCalledTimes(2)
  stop()
  expect(vi.getTimerCount()).toBe(0)
})
