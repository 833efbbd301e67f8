/*
 * Checks with fake timers which readers get suspended and when.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { LoadedReaders } from './loaded-readers'

let suspended: string[]
let busyName: string
/**
 * `push` returns the new length, so a free reader notes its name and returns true; the busy one
 * returns false.
 */
const reader = (name: string) => ({ suspend: () => name !== busyName && suspended.push(name) > 0 })

beforeEach(() => {
  vi.useFakeTimers()
  suspended = []
  busyName = ''
})
afterEach(() => void vi.useRealTimers())

test('all but the three readers shown last are suspended, a busy one as soon as it is free', () => {
  busyName = 'b'
  const [a, closed] = [reader('a'), reader('closed')]
  const loaded = new LoadedReaders()
  for (const shown of [a, reader('b'), reader('c'), reader('d'), a, reader('e'), closed])
    loaded.markShown(shown)
  loaded.remove(closed)

  // In order b, c, d, a, e are left, so b and c are due. The refusal of b leads to another timer.
  vi.runOnlyPendingTimers()
  expect(suspended).toEqual(['c'])
  busyName = ''
  vi.runAllTimers()
  expect(suspended).toEqual(['c', 'b'])
})

test('none is suspended while another one opens, unless many are loaded', () => {
  const loaded = new LoadedReaders()
  const show = (names: string) => {
    for (const name of names) {
      vi.advanceTimersByTime(1000)
      loaded.markShown(reader(name))
    }
  }
  show('abcdef')
  expect(suspended).toEqual([])
  // From the seventh reader on, showing one no longer restarts the timer. It fires before "h" is
  // shown and leaves e, f and g.
  show('gh')
  expect(suspended).toEqual(['a', 'b', 'c', 'd'])
})
