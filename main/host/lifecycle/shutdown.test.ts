import '../testing/own-user-data'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { onShutdown, runShutdownWork } from './shutdown'

test('the quit waits for each area, but not for one that throws or hangs', async () => {
  const done: string[] = []
  onShutdown(() => {
    throw new Error('broken')
  })
  onShutdown(() => new Promise(() => {}), 10)
  onShutdown(() => wait(50).then(() => done.push('slow')), 20_000)
  onShutdown(() => done.push('unregistered'))()
  await runShutdownWork()
  expect(done).toEqual(['slow'])
})
