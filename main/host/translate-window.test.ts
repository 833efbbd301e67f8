/*
 * Checks the place of the translate window by plain numbers, and its life by a run on the fake
 * desktop: two texts arrive while it opens, its page reports that it is ready, and the main window
 * closes.
 */
import { expect, test, vi } from 'vitest'
import { FakePlatform, type FakeWindow } from './testing/fake-platform'
import {
  getTranslateWindow,
  handleTranslateWindowMessage,
  positionTranslateWindow,
  registerTranslateWindowHandlers,
} from './translate-window'

const size = { width: 520, height: 600 }
const parent = { left: 2000, top: 100, width: 1500, height: 900 }
const workArea = { left: 1920, top: 30, width: 1920, height: 1050 }

// The window may lie at most at left 1920 + 1920 - 520 = 3320 and top 30 + 1050 - 600 = 480. In
// the second case the point is at 3400, beyond that, so the window goes to 3400 - 520 - 10 = 2870.
test.each([
  ['at the point', 300, 200, { left: 2300, top: 300 }],
  ['left of a point near the right edge', 1400, 200, { left: 2870, top: 300 }],
  ['higher than a point near the bottom', 300, 850, { left: 2300, top: 480 }],
  ['inside the work area', -500, -500, { left: 1920, top: 30 }],
])('the window opens %s', (_, sourceX, sourceY, place) => {
  expect(positionTranslateWindow(size, parent, { sourceX, sourceY, workArea })).toEqual(place)
})

test('texts that come while the window opens share it and wait for its page; it closes with the main window', async () => {
  const platform = new FakePlatform()
  const { open } = platform.windows
  // The fake windows reject both calls, which `#show` needs to place the window.
  platform.windows.open = async (options) =>
    Object.assign(await open(options), { bounds: async () => parent, setBounds: async () => {} })
  const main = await platform.windows.open({ page: '', title: '', size })
  registerTranslateWindowHandlers({ platform, window: main })
  const request = { windowId: main.id, sourceX: 0, sourceY: 0, workArea }
  for (const text of ['one', 'two'])
    handleTranslateWindowMessage('show-translate-window', { ...request, text }, main)
  const popup = (await vi.waitUntil(getTranslateWindow)) as FakeWindow
  expect(popup.pushes).toEqual([])

  handleTranslateWindowMessage('window-ready', undefined, popup)
  // The popup isn't allowed to send this message, so it must be ignored: three messages are
  // expected below, not four.
  handleTranslateWindowMessage('send-to-translate-window', { type: 'update-settings', data: {} }, popup)
  expect(popup.pushes.map(([, message]) => message)).toMatchObject([
    { type: 'translate-window-state', data: { pinned: true } },
    { type: 'init-translate-text', data: { text: 'one' } },
    { type: 'init-translate-text', data: { text: 'two' } },
  ])
  await main.close()
  await vi.waitUntil(() => popup.isClosed)
  // Both texts have used one popup.
  expect(platform.opened).toEqual([main, popup])
})
