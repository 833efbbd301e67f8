// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { PopupDelayer } from './popup-delayer'

const show = vi.fn()
const hide = vi.fn()
let delayer: PopupDelayer

beforeEach(() => {
  vi.useFakeTimers()
  delayer = new PopupDelayer({ open: false })
})
afterEach(() => {
  delayer.destroy()
  vi.useRealTimers()
  vi.clearAllMocks()
})

test('a link that the pointer only crosses opens nothing; resting on it does, once', () => {
  delayer.open('a', show)
  // One millisecond short of the 100 that opening takes; close then drops the waiting timer.
  vi.advanceTimersByTime(99)
  delayer.close(hide)
  vi.advanceTimersByTime(1000)
  expect(show).not.toHaveBeenCalled()

  delayer.open('b', show)
  vi.advanceTimersByTime(60)
  // The same target keeps its running timer, so 60 + 40 reaches 100. A restart here would leave
  // show uncalled.
  delayer.open('b', show) // the pointer moves on the same link
  vi.advanceTimersByTime(40)
  expect(show).toHaveBeenCalledOnce()
  expect(hide).not.toHaveBeenCalled()
})

test('a popup closes half a second after the pointer has left its link, unless it has moved onto the popup', () => {
  // Without this, close would return at once, as the delayer was created closed.
  delayer.setOpen(true)
  delayer.close(hide)
  vi.advanceTimersByTime(400)
  window.dispatchEvent(new Event('pointermove')) // outside the pages' frame
  vi.advanceTimersByTime(1000)
  expect(hide).not.toHaveBeenCalled()

  // The first timer has run out, so this starts a new one and forgets the earlier move in the
  // window.
  delayer.close(hide)
  vi.advanceTimersByTime(500)
  expect(hide).toHaveBeenCalledOnce()
})
