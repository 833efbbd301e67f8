import { expect, onTestFinished, test, vi } from 'vitest'
import { LoadedReaders } from './loaded-readers'

test('all but the three readers shown last are suspended, a busy one as soon as it is free', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const suspended: string[] = []
  let busyName = 'b'
  const reader = (name: string) => ({ suspend: () => name !== busyName && suspended.push(name) > 0 })
  const [a, closed] = [reader('a'), reader('closed')]
  const loaded = new LoadedReaders()
  for (const shown of [a, reader('b'), reader('c'), reader('d'), a, reader('e'), closed])
    loaded.markShown(shown)
  loaded.remove(closed)

  vi.runOnlyPendingTimers()
  expect(suspended).toEqual(['c'])
  busyName = ''
  vi.runAllTimers()
  expect(suspended).toEqual(['c', 'b'])
})
