/*
 * Checks how `JobLimit` hands out its places: how many jobs run together, in which order they
 * start, and what a failure or an abort does to those waiting.
 */
import { setImmediate as soon } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { JobLimit } from './job-limit'

test('a few jobs run at a time, in their order, and a failed one gives its place to the next', async () => {
  const limit = new JobLimit(3)
  const started: number[] = []
  let running = 0
  let most = 0
  const jobs = Array.from({ length: 10 }, (_, index) =>
    limit.run(async () => {
      started.push(index)
      most = Math.max(most, ++running)
      // Without this pause each job would end before another could start, and `most` would stay at
      // 1.
      await soon()
      running--
      if (index % 2) throw new Error('odd')
      return index
    }),
  )
  const results = await Promise.allSettled(jobs)
  expect(results.map(({ status }) => status === 'fulfilled')).toEqual(started.map((index) => index % 2 === 0))
  expect(started).toEqual([...started.keys()])
  expect(most).toBe(3)
})

test('an aborted job leaves the queue at once and takes no turn', async () => {
  const jobs = new JobLimit(1)
  const cancelled = new AbortController()
  let finish = () => {}
  jobs.run(
    () =>
      new Promise<void>((resolve) => {
        finish = resolve
      }),
  )
  const aborted = jobs.run(async () => 'aborted', cancelled.signal)
  const last = jobs.run(async () => 'last')
  cancelled.abort()
  // This is awaited before `finish()`, so the rejection has to come while the first job still
  // holds the only place.
  await expect(aborted).rejects.toThrow('abort')
  finish()
  expect(await last).toBe('last')
})
