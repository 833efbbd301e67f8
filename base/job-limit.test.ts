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
