// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import type { AnnotationChange, AnnotationRecord } from '../../../../base/pdf/types'
import { annotation } from '../testing'
import type { PicturesHost, Thumbnail } from '../view'
import { AnnotationPictures } from './annotation-pictures'
import { drawPage } from './draw-page'
import { calculateLines } from './draw-text'
import { Thumbnails } from './thumbnails'

// No PDF is rendered here. The calls of the mock tell which pages were drawn, and in what order.
vi.mock('./draw-page', () => ({ drawPage: vi.fn(), READBACK_OPTIONS: {}, release() {} }))

const viewport = { width: 100, height: 200, scale: 1 }
const canvas = { toBlob: (take: BlobCallback) => take(new Blob(['picture'], { type: 'image/png' })) }
/**
 * The data URL of the same bytes that the fake `toBlob` hands out.
 */
const packed = `data:image/png;base64,${btoa('picture')}`
const picture = { canvas, context: {}, viewport }
const drawnPages = () => vi.mocked(drawPage).mock.calls.map(([, pageIndex]) => pageIndex)

let annotations: AnnotationRecord[]
let thumbnails: Thumbnail[]
let updates: AnnotationChange[]

function hostOf(numPages: number): PicturesHost {
  const page = { getViewport: () => viewport }
  return {
    application: {
      pdfDocument: { numPages, getPage: async () => page },
      pdfViewer: { maxCanvasPixels: 1e6 },
      eventBus: { dispatch() {} },
      whenPagesDrawn: async () => {},
    },
    window: { devicePixelRatio: 1 },
    layer: {
      // A getter, so that a host already in use sees the list that a test assigns later.
      get annotations() {
        return annotations
      },
    },
    options: {
      onSetThumbnails: (list: Thumbnail[]) => {
        thumbnails = list
      },
      onUpdateAnnotations: (changes: AnnotationChange[]) => updates.push(...changes),
    },
    pages: new Map(),
    ensurePageData: async () => ({ viewBox: [0, 0, 100, 200] }),
  } as unknown as PicturesHost
}

beforeEach(() => {
  annotations = []
  thumbnails = []
  updates = []
  // The reset drops the recorded calls and also the implementation, so the result has to be set
  // again.
  vi.mocked(drawPage)
    .mockReset()
    .mockResolvedValue(picture as never)
  // jsdom does not draw on canvases by itself, so canvases created by the code under test get
  // these stubs.
  HTMLCanvasElement.prototype.getContext = (() => ({ drawImage() {} })) as never
  HTMLCanvasElement.prototype.toBlob = canvas.toBlob
})

test('who scrolls on sees the pages in sight first, and those long gone past cost nothing', async () => {
  const list = new Thumbnails(hostOf(500))
  await list.start()
  await expect.poll(() => thumbnails).toHaveLength(500)
  expect(thumbnails[7]).toEqual({ pageIndex: 7, width: 180, height: 360 })
  // This makes 100 requests of three pages each, in descending order. The last one is for 299, 298
  // and 297.
  for (let page = 0; page < 300; page += 3) list.render([page + 2, page + 1, page])
  await expect.poll(drawnPages).toHaveLength(50)
  // The latest request comes first and its pages in ascending order, then the request before it.
  // Of the 300 pages requested, 50 are drawn.
  expect(drawnPages().slice(0, 5)).toEqual([297, 298, 299, 294, 295])
  await expect.poll(() => thumbnails[298]?.image).toBe(packed)
})

test('changed pages are drawn again, if they were drawn at all; the oldest pictures of many go', async () => {
  const list = new Thumbnails(hostOf(500))
  await list.start()
  for (let page = 0; page <= 100; page++) {
    list.render([page])
    // Waiting for each page keeps the requests from piling up, so that all 101 are drawn.
    await expect.poll(drawnPages).toHaveLength(page + 1)
  }
  await expect.poll(() => thumbnails[100]?.image).toBe(packed)
  expect(thumbnails.filter(({ image }) => image)).toHaveLength(100)
  expect(thumbnails[0]?.image).toBeUndefined()
  vi.mocked(drawPage).mockClear()
  // Page 0 has lost its picture and page 400 never had one, which leaves 50.
  list.renew([0, 50, 400])
  await expect.poll(drawnPages).toEqual([50])
  await expect.poll(() => thumbnails[50]?.forceRerender).toBeUndefined()
})

test('a page that changes while it is being drawn is drawn once more', async () => {
  const list = new Thumbnails(hostOf(1))
  // Only the first drawing reports a change. The second uses the default result, or the page would
  // be drawn without end.
  vi.mocked(drawPage).mockImplementationOnce(async () => {
    list.renew([0])
    return picture as never
  })
  await list.start()
  list.render([0])
  await expect.poll(drawnPages).toEqual([0, 0])
})

test('an area without a picture does not keep those behind it from theirs', async () => {
  // The page is 100 by 200, so this rect shares no area with it and drawing gives an empty text.
  const outside = { pageIndex: 0, rects: [[500, 500, 600, 600]] } as AnnotationRecord['position']
  annotations = [
    annotation('outside', { type: 'image', position: outside }),
    annotation('highlight'),
    annotation('area', { type: 'image' }),
  ]
  const pictures = new AnnotationPictures(hostOf(1))
  await pictures.start()
  expect(updates).toEqual([{ id: 'area', image: packed }])
  // The update was not written back to the list, so 'area' still lacks an image. The remembered
  // `dateModified` is what prevents a second attempt.
  await pictures.start()
  expect(updates).toHaveLength(1)
  // With a new date both areas are tried again, and again only the one on the page yields an
  // update.
  annotations = annotations.map((one) => ({ ...one, dateModified: '2026-03-03' }))
  await pictures.start()
  expect(updates).toHaveLength(2)
})

test('text breaks between words, and within those that fill a line', () => {
  // Every character is 1 wide, so widths can be counted in letters.
  const context = { measureText: (text: string) => ({ width: text.length }) as TextMetrics }
  expect(calculateLines(context, 'one two three', 8)).toEqual(['one two', 'three'])
  // The long word does not fit behind "a " and is cut after six letters. Its rest fills the next
  // line, so "b" moves to another.
  expect(calculateLines(context, 'a immeasurably b', 6)).toEqual(['a', 'immeas', 'urably', 'b'])
  // An empty text still gives one line, which keeps blank lines in place when a text is split at
  // its line breaks.
  expect(calculateLines(context, '', 6)).toEqual([''])
})
