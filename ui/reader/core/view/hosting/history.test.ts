/*
 * Checks which saved places become steps of the history and which only replace the current one.
 * Fake timers decide whether two saves belong to one jump, and the recorded `places` show where
 * back and forward lead.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { History, MIN_TIME_BETWEEN_POINTS } from './history'

beforeEach(() => {
  vi.useFakeTimers({ now: 1e6 })
})
afterEach(() => {
  vi.useRealTimers()
})

function startHistory() {
  const places: string[] = []
  const onUpdate = vi.fn()
  const history = new History<{ at: string }>({ onUpdate, onNavigate: ({ at }) => places.push(at) })
  /** Saves a place after the given time. */
  const save = (at: string, isTransient = false, msLater = MIN_TIME_BETWEEN_POINTS) => {
    vi.advanceTimersByTime(msLater)
    history.save({ at }, isTransient)
  }
  return { history, places, onUpdate, save }
}

test('back returns to where the reader settled before a jump, however they scrolled', () => {
  const { history, places, save } = startHistory()
  save('start', true)
  expect(history.canNavigateBack).toBe(false)
  // Transient saves in a row replace each other, so only the last one is left to be pushed by the
  // jump.
  for (const at of ['scrolling', 'settled']) save(at, true, 10)
  save('jump')
  history.navigateBack()
  expect(places).toEqual(['settled'])

  save('scrolled on', true) // This keeps the places to go forward to.
  history.navigateForward()
  expect(places).toEqual(['settled', 'jump'])
  expect(history.canNavigateForward).toBe(false)
})

test('quick jumps one after another leave one place', () => {
  const { history, places, save } = startHistory()
  save('first')
  // One millisecond less than the limit still counts as the same jump. The next save comes after
  // exactly the limit and starts a new step.
  save('replaces it', false, MIN_TIME_BETWEEN_POINTS - 1)
  expect(history.canNavigateBack).toBe(false)
  save('second')
  history.navigateBack()
  expect(places).toEqual(['replaces it'])
})

test('the place that back would lead to is not saved again', () => {
  const { history, onUpdate, save } = startHistory()
  save('one')
  save('two')
  onUpdate.mockClear()
  save('one')
  expect(onUpdate).not.toHaveBeenCalled()
  expect(history.canNavigateBack).toBe(true)
})

test('one step back leaves a place that is reported once more after the jump', () => {
  const { history, places, save } = startHistory()
  save('start')
  save('jump')
  // This equals the current place and is ignored. Otherwise it would push 'jump', and back would
  // lead there instead of to 'start'.
  save('jump', true, 100)
  history.navigateBack()
  expect(places).toEqual(['start'])
})
