// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import type { AnnotationRecord, Rect, RectsPosition, ViewerPageView } from '../../../../base/pdf/types'
import { annotation } from '../testing'
import { textPage } from '../view/testing'
import { placeCommentSigns } from './marks'
import { PagePainter } from './page-painter'
import type { Scene } from './scene'

/** Creates a page whose canvas records the filled rectangles, with colour and opacity. */
function paintedPage(pageIndex = 0, scale = 1) {
  const filled: string[] = []
  let path: number[][] = []
  const state = { fillStyle: '', globalAlpha: 1 }
  // There is no set trap, so assigned properties such as fillStyle land in state and can be read
  // back. Other names yield functions that do nothing. This includes save, restore and scale, so
  // settings outlive a restore and recorded coordinates are pixels of the view.
  const context = new Proxy(state as Record<string, unknown>, {
    get: (_, name: string) => {
      if (name in state) return state[name as keyof typeof state]
      if (name === 'beginPath') return () => (path = [])
      if (name === 'rect') return (...rect: number[]) => path.push(rect)
      // Only paths with rect calls are recorded. Arcs and rounded rectangles leave the path empty,
      // so filling them adds nothing.
      if (name === 'fill')
        return () => path.length && filled.push(`${state.fillStyle} ${state.globalAlpha} ${path.join(' ')}`)
      // These entries carry no opacity, unlike those of fill.
      if (name === 'fillRect') return (...rect: number[]) => filled.push(`${state.fillStyle} ${rect}`)
      return () => {}
    },
  })
  // A scale of 0 gives a canvas of 0 by 0, as for a page without room.
  const canvas = { width: 600 * scale, height: 800 * scale, getContext: () => context }
  const viewport = {
    transform: [scale, 0, 0, -scale, 0, 800 * scale],
    scale,
    width: 600 * scale,
    rotation: 0,
    // PDF heights count from the bottom of a page 800 units high: at scale 1, a top edge at 710
    // lands at 90.
    convertToViewportPoint: (x: number, y: number) => [x * scale, (800 - y) * scale],
  }
  const redrawPage = vi.fn()
  const view = { id: pageIndex + 1, canvas, viewport } as unknown as ViewerPageView
  // The painter subtracts 1 from the id of the view to get its page index.
  return { painter: new PagePainter(view, redrawPage), filled, redrawPage }
}

/**
 * Both pages have characters, without which underlines would not be drawn.
 */
const scene = (fields: Partial<Scene>): Scene => ({
  annotations: [],
  selectedIds: [],
  canEdit: () => true,
  isDark: false,
  selection: [],
  pages: new Map([0, 1].map((index) => [index, textPage(['text'], index)])),
  ...fields,
})

/**
 * At scale 1 the default rectangle is recorded as 0,90,40,10.
 */
const marked = (fields: Partial<AnnotationRecord> = {}, rects: Rect[] = [[0, 700, 40, 710]]) =>
  annotation('a', { color: '#ffd400', position: { pageIndex: 0, rects }, ...fields })

const takePicture = vi.fn(async () => ({ close() {} }))
beforeEach(() => {
  // Clears the counted calls but keeps the implementation.
  takePicture.mockClear()
  vi.stubGlobal('createImageBitmap', takePicture)
})

test('a page without room is not painted', () => {
  paintedPage(0, 0).painter.paint(scene({ annotations: [marked()] }))
  expect(takePicture).not.toHaveBeenCalled()
})

test('no picture of a page is kept that has no paint on it', () => {
  const { painter } = paintedPage()
  painter.paint(scene({}))
  expect(takePicture).not.toHaveBeenCalled()
  // The first mark makes the painter ask for a picture, before it draws the mark.
  painter.paint(scene({ annotations: [marked()] }))
  expect(takePicture).toHaveBeenCalledOnce()
})

test('a page whose picture could not be taken is drawn again, once, when its marks change', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  takePicture.mockRejectedValueOnce(new Error('no memory'))
  const { painter, redrawPage } = paintedPage()
  painter.paint(scene({ annotations: [marked()] }))
  // The rejection is handled before this timer fires, so the painter knows by then that it has no
  // picture.
  await new Promise((resolve) => setTimeout(resolve))
  expect(redrawPage).not.toHaveBeenCalled()
  // This painting asks for the redrawing and releases the painter. The next one returns early, so
  // the count stays at one.
  painter.paint(scene({}))
  painter.paint(scene({ annotations: [marked()] }))
  expect(redrawPage).toHaveBeenCalledOnce()
})

test.each<[string, Partial<Scene>, string[]]>([
  ['a highlight', { annotations: [marked()] }, ['#ffd400 0.4 0,90,40,10']],
  ['a highlight in the dark', { annotations: [marked()], isDark: true }, ['#ccaa00 0.4 0,90,40,10']],
  [
    'an underline, at the feet of the letters',
    { annotations: [marked({ type: 'underline' })] },
    ['#ffd400 0,99,40,1'],
  ],
  ['nothing of what the viewer draws by itself', { annotations: [marked({ isExternal: true })] }, []],
  ['a selected area by its frame alone', { annotations: [marked({ type: 'image' })] }, []],
])('paints %s', (_, fields, expected) => {
  // The dark highlight is expected 20 percent darker, ff becoming cc. The underline is one pixel
  // thick at scale 1 and fills 99 to 100, the lowest pixel of the rectangle.
  const { painter, filled } = paintedPage()
  painter.paint(scene(fields))
  expect(filled).toEqual(expected)
})

test('a mark over two pages is painted on both, each with its part', () => {
  const position: RectsPosition = {
    pageIndex: 0,
    rects: [[0, 0, 40, 10]],
    nextPageRects: [[0, 700, 20, 710]],
  }
  // On page 1 only nextPageRects count. The rectangle of page 0 would have been recorded as
  // 0,790,40,10.
  const { painter, filled } = paintedPage(1)
  painter.paint(scene({ annotations: [marked({ position })] }))
  expect(filled).toEqual(['#ffd400 0.4 0,90,20,10'])
})

test('signs of comments step aside for each other', () => {
  // Both signs start at 0 - 26 / 4 = -6.5, which rounds to -6. The later annotation is placed
  // first, and the other one moves by two thirds of 26 to 10.83.
  const signs = placeCommentSigns([marked({ color: 'first' }), marked({ color: 'second' })])
  expect(signs.map(({ color, rect }) => [color, Math.round(rect[0])])).toEqual([
    ['second', -6],
    ['first', 11],
  ])
})
