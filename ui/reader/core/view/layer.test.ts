// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AnnotationRecord, PathsPosition, RectsPosition } from '../../../../base/pdf/types'
import { annotation } from '../testing'
import { startLayer } from './testing'

let running: ReturnType<typeof startLayer> | undefined
/**
 * Remembers the layer started last, so that afterEach disposes of it even when an expectation
 * fails.
 */
const start = (...args: Parameters<typeof startLayer>) => {
  running = startLayer(...args)
  return running
}
beforeEach(() => {
  // These three globals are filled in only where the test environment lacks them. Layer itself
  // needs matchMedia for isDark and CSS.escape to find the field of a text box.
  globalThis.DOMRect ??= class {
    constructor(
      readonly left: number,
      readonly top: number,
      readonly width: number,
      readonly height: number,
    ) {}
    get right() {
      return this.left + this.width
    }
    get bottom() {
      return this.top + this.height
    }
  } as typeof DOMRect
  window.matchMedia ??= () => ({ matches: false }) as MediaQueryList
  globalThis.CSS ??= { escape: (text: string) => text } as typeof CSS
})
afterEach(() => running?.layer.dispose())

const texts = ({ layer }: ReturnType<typeof startLayer>) => layer.selection.map(({ text }) => text)
/**
 * A path is a flat list of x and y in turn, so the default is one level stroke through x = 0, 10,
 * 20 and 30 at y = 0.
 */
const ink = (id: string, pageIndex: number, paths = [[0, 0, 10, 0, 20, 0, 30, 0]]) =>
  annotation(id, { type: 'ink', position: { pageIndex, width: 2, paths } as PathsPosition })

// Selecting

test.each([
  ['letters', 1, 'wo'],
  ['words', 2, 'two three'],
  ['lines', 3, 'one two three'],
])('a press selects by %s', (_, detail, expected) => {
  // In these tests a letter is 10 wide and a space takes no width. The letters of "two" therefore
  // begin at 30, and a drag from 41 to 61 snaps to 40 and 60, which gives "wo".
  const pages = start([{ lines: ['one two three', 'four'] }])
  pages.drag([41, 705], [61, 705], { detail })
  expect(texts(pages)).toEqual([expected])
})

test('a selection runs over pages, also backwards, and through the gap between them', () => {
  const pages = start([{ lines: ['first page'] }, { lines: ['second page'] }])
  pages.drag([51, 705], [59, 705], { toPage: 1 })
  expect(texts(pages)).toEqual(['page', 'second'])
  // The ranges come in page order whichever way the pointer went, so the expected list is the same
  // as above.
  pages.drag([59, 705], [51, 705], { pageIndex: 1, toPage: 0 })
  expect(texts(pages)).toEqual(['page', 'second'])
  // The next drag begins inside the text that is still selected, so a click away from the text
  // ends that selection first.
  pages.click([300, 300])
  // No text of the second page is covered here, so the selection has no range for it.
  pages.drag([51, 705], [0, -19]) // between the pages, nearer to the second
  expect(texts(pages)).toEqual(['page'])
})

test('a click selects nothing and ends a selection; one into the selected text keeps it', () => {
  const pages = start([{ lines: ['one two'] }])
  pages.drag([1, 705], [29, 705])
  pages.click([15, 705])
  expect(texts(pages)).toEqual(['one'])
  // The selected "one" ends at x = 30, so 45 lies outside it, in "two".
  pages.click([45, 705])
  expect(texts(pages)).toEqual([])
})

test('a marking tool leaves a mark in place of the selection', () => {
  const pages = start([{ lines: ['one two'] }])
  pages.setTool('underline')
  // A press without a drag covers no text, so even with a marking tool it must not leave an empty
  // mark.
  pages.click([5, 705])
  expect(pages.callbacks.onAddAnnotation).not.toHaveBeenCalled()
  pages.drag([1, 705], [29, 705])
  expect(pages.callbacks.onAddAnnotation).toHaveBeenCalledWith(
    expect.objectContaining({
      type: 'underline',
      text: 'one',
      position: { pageIndex: 0, rects: [[0, 700, 30, 710]] },
    }),
    false,
  )
  expect(texts(pages)).toEqual([])
})

function copy({ container }: ReturnType<typeof startLayer>) {
  // A plain event with an added clipboardData property is enough for the handler. It has to
  // bubble, as a real copy event does.
  const event = Object.assign(new Event('copy', { bubbles: true, cancelable: true }), { clipboardData: {} })
  container.dispatchEvent(event)
}

const copied = ({ callbacks }: ReturnType<typeof startLayer>) =>
  callbacks.onSetDataTransferAnnotations.mock.lastCall?.[1].text

test('a copy holds the text of all pages, an annotation that of two', () => {
  const pages = start([{ lines: ['one'] }, { lines: ['two'] }, { lines: ['three'] }])
  pages.drag([1, 705], [49, 705], { toPage: 2 })
  // A mark has room for rects and nextPageRects only, so the third page is left out although it is
  // selected.
  expect(pages.layer.markSelection('highlight')?.text).toBe('one two')
  copy(pages)
  expect(copied(pages)).toBe('one two three')
})

test('pages of the selection that were never displayed are read for the copy and for a mark', async () => {
  const pages = start([
    { lines: ['one'] },
    { lines: ['two'], isUnread: true },
    { lines: [] },
    { lines: ['four'], isUnread: true },
    { lines: ['five'] },
  ])
  pages.drag([1, 705], [49, 705], { toPage: 4 })
  // The second page has no range until it is read, and markSelection looks for a range on exactly
  // the next page, so only the first remains.
  expect(pages.layer.markSelection('highlight')?.text).toBe('one') // It never includes text of the fourth page.
  copy(pages)
  // While pages are unread, selectedText is a promise, and the copy goes through onCopyText. The
  // empty third page adds no extra space to the joined text.
  expect(await pages.callbacks.onCopyText.mock.lastCall?.[0]).toBe('one two four five')
  // Once this has resolved, the text is there at once, so the second copy can fill the event's
  // data directly.
  await pages.layer.selectionReading
  copy(pages)
  expect(copied(pages)).toBe('one two four five')
  expect(pages.layer.markSelection('highlight')?.text).toBe('one two')
})

test('a mark that has to wait keeps the colour of its tool', async () => {
  const pages = start([{ lines: ['one'] }, { lines: ['two'], isUnread: true }, { lines: ['three'] }])
  pages.setTool('underline')
  // Kept before the tool changes below, since the mark is only added after the unread page has
  // arrived, when the pointer is already the current tool.
  const { color } = pages.layer.tool
  pages.drag([1, 705], [49, 705], { toPage: 2 })
  pages.setTool('pointer')
  await vi.waitFor(() => expect(pages.callbacks.onAddAnnotation).toHaveBeenCalledOnce())
  expect(pages.callbacks.onAddAnnotation.mock.lastCall?.[0]).toMatchObject({ text: 'one two', color })
})

test('text is selected and marked even if its page is still being read', async () => {
  const pages = start([{ lines: ['one two'], isUnread: true }])
  pages.drag([1, 705], [29, 705])
  await vi.waitFor(() => expect(texts(pages)).toEqual(['one']))
  // The layer only reports a popup to its host. This field is filled when setSelectionPopup is
  // called in response.
  expect(pages.layer.selectionPopup?.annotation.text).toBe('one')

  const others = start([{ lines: ['one two'], isUnread: true }])
  others.setTool('underline')
  others.drag([1, 705], [29, 705])
  await vi.waitFor(() => expect(others.callbacks.onAddAnnotation).toHaveBeenCalledOnce())
  expect(others.callbacks.onAddAnnotation.mock.lastCall?.[0]).toMatchObject({ text: 'one' })
  expect(texts(others)).toEqual([])
})

test('a copy that has to wait is that of the text selected then', async () => {
  const lines = [['one'], ['two'], ['three']].map((lines, index) => ({ lines, isUnread: index === 1 }))
  const pages = start(lines)
  pages.drag([1, 705], [49, 705], { toPage: 2 })
  // The copy hands the current ranges and ends to the reading, so clearing the selection on the
  // next line must not change the text that the promise gives.
  copy(pages)
  pages.layer.setSelection([])
  expect(await pages.callbacks.onCopyText.mock.lastCall?.[0]).toBe('one two three')
})

test('beside its translation a text is selected alone', () => {
  const lines = ['one', 'eins', 'two', 'zwei'].map((line) => ({ lines: [line] }))
  const pages = start(lines, [], { isBilingual: true })
  // Pages 0 and 2 hold the text, 1 and 3 its translation. Ending on page 3 must give the same as
  // ending on page 2.
  for (const toPage of [2, 3]) {
    pages.drag([1, 705], [49, 705], { toPage })
    expect(texts(pages)).toEqual(['one', 'two'])
    // The selected pages are 0 and 2. A mark can continue only on the page directly after its
    // first, so it stays on page 0.
    expect(pages.layer.markSelection('highlight')?.position).not.toHaveProperty('nextPageRects')
  }
  // The drag begins in the translation, so this time the page of the other language is skipped,
  // although the pointer ends on it.
  pages.drag([1, 705], [1, 705], { pageIndex: 1, toPage: 2 })
  expect(texts(pages)).toEqual(['eins'])
})

test('what is dropped on a page is not opened by the browser', () => {
  const pages = start([{}])
  // Without cancelable, preventDefault would have no effect and defaultPrevented would stay false.
  const drop = new Event('drop', { bubbles: true, cancelable: true })
  pages.container.dispatchEvent(drop)
  expect(drop.defaultPrevented).toBe(true)
})

// Annotations

test('clicks on the same spot go from the smallest annotation to the largest and begin anew', () => {
  const rects = (size: number) => ({ pageIndex: 0, rects: [[0, 0, size, size]] }) as RectsPosition
  const pages = start(
    [{}],
    [
      annotation('large', { position: rects(100) }),
      annotation('small', { position: rects(50) }),
      ink('ink', 0, [[5, 5]]),
    ],
  )
  // All three annotations cover the point 5, 5. The first three clicks go through them by size,
  // and the fourth starts again with the drawing.
  const chosen = [1, 2, 3, 4].map(() => {
    pages.click([5, 5])
    return pages.layer.selectedIds[0]
  })
  expect(chosen).toEqual(['ink', 'small', 'large', 'ink'])
})

test('a click on a note opens its popup; to move it does not', () => {
  const note = annotation('note', { type: 'note', position: { pageIndex: 0, rects: [[300, 300, 320, 320]] } })
  const pages = start([{}], [note])
  pages.carry([310, 310], [400, 400])
  expect(pages.callbacks.onUpdateAnnotations).toHaveBeenCalledOnce()
  expect(pages.callbacks.onSetAnnotationPopup).not.toHaveBeenCalled()
  // The move was only reported through onUpdateAnnotations. The layer still has the note at its
  // old place, which is why the click goes there.
  pages.click([310, 310])
  expect(pages.layer.annotationPopup).toMatchObject({ annotation: note })
})

test('the end of a highlight follows the pointer over the text', () => {
  const position = { pageIndex: 0, rects: [[0, 700, 30, 710]] } as RectsPosition
  const pages = start([{ lines: ['one two'] }], [annotation('a', { position, text: 'one' })])
  pages.layer.setSelectedAnnotationIDs(['a'])
  // The drag takes hold of the right edge at 30 and ends at 59, which snaps to 60, the end of the
  // sixth letter.
  pages.drag([30, 705], [59, 705])
  expect(pages.callbacks.onUpdateAnnotations).toHaveBeenCalledWith([
    expect.objectContaining({
      id: 'a',
      text: 'one two',
      position: expect.objectContaining({ rects: [[0, 700, 60, 710]] }),
    }),
  ])
})

test('an end that comes back from the next page leaves nothing there', () => {
  const position = {
    pageIndex: 0,
    rects: [[0, 700, 30, 710]],
    nextPageRects: [[0, 700, 30, 710]],
  } as RectsPosition
  const pages = start([{ lines: ['one'] }, { lines: ['two'] }], [annotation('a', { position })])
  pages.layer.setSelectedAnnotationIDs(['a'])
  pages.drag([30, 705], [19, 705], { pageIndex: 1, toPage: 0 })
  const [[[change]]] = pages.callbacks.onUpdateAnnotations.mock.calls as unknown as [[[{ position: object }]]]
  // The change is laid over the old position, as a partial update would be. It must carry
  // nextPageRects as undefined, because if the key were absent, the old rectangles would survive
  // the spread. toEqual ignores keys that are undefined.
  expect({ ...position, ...change.position }).toEqual({ pageIndex: 0, rects: [[0, 700, 20, 710]] })
})

test('areas keep within the page, and slips of the hand make none', () => {
  const pages = start([{}])
  pages.setTool('image')
  // An area of 9 by 40: one side that is too short is enough to reject it, even if the other is
  // long.
  pages.drag([100, 100], [109, 140])
  expect(pages.callbacks.onAddAnnotation).not.toHaveBeenCalled()
  // The pointer leaves the page at the right and at the bottom, so 700 is cut to 600 and -50 to 0.
  pages.drag([500, 100], [700, -50])
  const [area] = pages.callbacks.onAddAnnotation.mock.calls[0] as [AnnotationRecord]
  expect(area.position).toEqual({ pageIndex: 0, rects: [[500, 0, 600, 100]] })
})

test('strokes that follow each other are one drawing, those of another page are not', () => {
  const pages = start([{}, {}])
  pages.setTool('ink')
  pages.drag([100, 100], [120, 100])
  // This stroke starts 10 to the right of where the last one ended, so it is added to that drawing
  // as a second path, by an update instead of a new annotation.
  pages.drag([130, 100], [150, 100])
  expect(pages.callbacks.onAddAnnotation).toHaveBeenCalledOnce()
  expect(pages.callbacks.onUpdateAnnotations.mock.calls[0]?.[0][0].position.paths).toHaveLength(2)
  // The same coordinates as the stroke before, so only the page can be the reason for a new
  // drawing.
  pages.drag([130, 100], [150, 100], { pageIndex: 1 })
  expect(pages.callbacks.onAddAnnotation).toHaveBeenCalledTimes(2)
})

test('the eraser cuts only what lies on the pressed page and may be changed', () => {
  const pages = start([{}, {}], [ink('here', 1), ink('there', 0), { ...ink('locked', 1), readOnly: true }])
  pages.setTool('eraser')
  // All three drawings pass through 15, 0 in their own page's coordinates. One drops out because
  // of its page, another because it is read-only.
  pages.drag([15, 0], [15, 0], { pageIndex: 1 })
  const [[changes]] = pages.callbacks.onUpdateAnnotations.mock.calls as [[AnnotationRecord[]]]
  expect(changes.map(({ id }) => id)).toEqual(['here'])
})

test.each([
  [0, [295, 300, 305, 310]],
  [90, [300, 295, 310, 305]],
] as const)(
  'on a page turned by %i degrees text stands upright and arrows lead where they point',
  (rotation, moved) => {
    const note = annotation('note', {
      type: 'note',
      position: { pageIndex: 0, rects: [[300, 300, 310, 310]] },
    })
    const pages = start([{ rotation }], [note])
    pages.setTool('text')
    pages.click([100, 100])
    const [box] = pages.callbacks.onAddAnnotation.mock.calls[0] as [AnnotationRecord]
    expect(box.position).toMatchObject({ rotation })
    pages.layer.setSelectedAnnotationIDs(['note'])
    // Each press moves the note by 5. Unturned, left lowers x from 300 to 295; on a page turned by
    // 90 degrees the same key lowers y instead.
    pages.press('ArrowLeft')
    const [[{ position }]] = pages.callbacks.onUpdateAnnotations.mock.calls[0] as [
      [{ position: RectsPosition }],
    ]
    expect(position.rects).toEqual([moved])
  },
)

test('changes repaint only when something looks different', () => {
  const a = annotation('a')
  const pages = start([{}], [a])
  // Spied on only after the start, so that the first painting is not counted.
  const render = vi.spyOn(pages.layer, 'render')
  // A new object with the same id is compared by its looks. Tags never count, and text counts only
  // for text boxes, whose text is drawn on the page.
  pages.layer.setAnnotations([{ ...a, tags: ['new'], text: 'other' }])
  expect(render).not.toHaveBeenCalled()
  pages.layer.setAnnotations([{ ...a, color: '#000000' }])
  // Both the old and the new version count as changed, so that the old one is also cleared from
  // its page. Here they share page 0, which is listed once.
  expect(render).toHaveBeenCalledWith([0])
})
