/*
 * Checks which panels PanelRoom folds for a given window, number of pages and order of requests.
 * Each test gets a fresh room from roomOf, so no request carries over.
 */
import { expect, test } from 'vitest'
import { type PanelName, PanelRoom } from './panel-room'

const widths = { thumbnails: 230, sidebar: 230, sidePanel: 500 }

function roomOf(windowWidth: number) {
  const room = new PanelRoom()
  const panels = Object.keys(widths) as (keyof typeof widths)[]
  for (const panel of panels) room.setWidth(panel, widths[panel])
  room.setWindowWidth(windowWidth)
  room.setDocumentShown(true)
  return { room, shown: () => panels.filter((panel) => !room.isFolded(panel)) }
}

// At 1199, folding all three leaves 1199. The side panel would leave 699, below the 700 of a page,
// and stays folded; the sidebar (969) and then the thumbnails (739) come back.
test.each<[number, number, PanelName[]]>([
  [1660, 1, ['thumbnails', 'sidebar', 'sidePanel']],
  [1440, 1, ['sidebar', 'sidePanel']],
  [1366, 1, ['sidePanel']],
  [1199, 1, ['thumbnails', 'sidebar']],
  [960, 1, ['sidebar']],
  [929, 1, []],
  [1900, 2, ['sidePanel']],
  [1440, 2, []],
])('a window of %d px with %d pages across shows %j', (width, pages, panels) => {
  const { room, shown } = roomOf(width)
  room.setPagesAcross(pages)
  expect(shown()).toEqual(panels)
})

test('the panel that was asked for last stays, until the window is resized', () => {
  const { room, shown } = roomOf(960)
  room.request('sidePanel')
  expect(shown()).toEqual(['sidePanel'])
  room.request('sidebar')
  expect(shown()).toEqual(['sidebar'])
  room.request('thumbnails')
  expect(shown()).toEqual(['thumbnails'])
  // The new width clears the requests, and even a panel of 230 would leave only 530.
  room.setWindowWidth(760)
  expect(shown()).toEqual([])
  room.setDocumentShown(false)
  expect(shown()).toContain('sidebar')
})

test('the list of annotations stays beside two pages that are still legible', () => {
  const { room } = roomOf(1440)
  room.setWidth('annotations', 220)
  room.setPagesAcross(2)
  expect(room.isFolded('annotations')).toBe(false)
  // Two pages need 2 × 480 = 960, but 1100 - 220 leaves 880.
  room.setWindowWidth(1100)
  expect(room.isFolded('annotations')).toBe(true)
})
