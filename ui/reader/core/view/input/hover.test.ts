// @vitest-environment jsdom
import { expect, onTestFinished, test, vi } from 'vitest'
import type { PageOverlay } from '../../../../../base/pdf/types'
import type { Layer } from '../layer'
import { Hover } from './hover'

test('a popup that the user has closed stays closed until the pointer has left its link', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const onSetOverlayPopup = vi.fn()
  const host = { options: { onSetOverlayPopup }, pageViews: new Map() }
  const layer = { host, places: { clientRect: () => [0, 0, 9, 9] }, render() {} } as unknown as Layer
  const hover = new Hover(layer)
  onTestFinished(() => hover.dispose())
  const position = { pageIndex: 0, rects: [[0, 0, 9, 9]] }
  const link = { type: 'citation', references: [], position } as unknown as PageOverlay
  const popupsAfter = (...moves: (PageOverlay | undefined)[]) => {
    onSetOverlayPopup.mockClear()
    for (const overlay of moves) hover.set(overlay)
    // A citation opens without awaiting anything, so its popup is reported while the timers run
    // and can be counted right after.
    vi.advanceTimersByTime(1000)
    return onSetOverlayPopup.mock.calls.length
  }
  expect(popupsAfter(link)).toBe(1)
  hover.keepClosed(link)
  // Otherwise `set` would return early because the link is still the selected one, and the test
  // would pass even without `keepClosed`.
  layer.selectedOverlay = undefined
  expect(popupsAfter(link, link)).toBe(0)
  // Setting `undefined` is the pointer leaving the link, which makes `set` forget that it was
  // closed.
  expect(popupsAfter(undefined, link)).toBe(1)
})
