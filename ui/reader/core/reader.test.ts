// @vitest-environment jsdom
import { autorun } from 'mobx'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type {
  AnnotationRecord,
  NewAnnotation,
  RectsPosition,
  ViewerApplication,
} from '../../../base/pdf/types'
import { customEvents, eventBus } from '../../common/events'
import type { LibraryFileRecord } from '../../common/types'
import { AnnotationStore } from './annotation-store'
import { createAnnotationContextMenu, createColorContextMenu, createViewContextMenu } from './menus'
import { nextSelection } from './next-selection'
import { Reader, type ReaderOptions } from './reader'
import { annotation } from './testing'
import { createUICallbacks } from './ui-callbacks'
import type { PDFView, PDFViewOptions } from './view'
import { createViewReports } from './view-reports'

/**
 * Several tests add this same object more than once. The copies share position and `sortIndex`, so
 * only the id that each addition returns tells them apart.
 */
const note: NewAnnotation = {
  type: 'note',
  color: '#C41E3A',
  sortIndex: '00000|000000|00000',
  position: { pageIndex: 0, rects: [[0, 0, 10, 10]] },
}

/** The views that the Reader has created, newest last, with the calls of their methods. */
let views: { options: PDFViewOptions; calls: [string, unknown][] }[]
/**
 * Each saved list, the newest at the end. It stays empty until the store writes, which is how a
 * test proves that nothing was saved.
 */
let written: AnnotationRecord[][]
let keys: { shift: boolean; mod: boolean; pointerDown: boolean }
/** Resolves `initializedPromise` of the newest view. */
let initialize: () => void

/**
 * Looks up the newest view at each call, so after `reload` or `suspend` it gives a different one.
 * A test that needs the callbacks of an earlier view has to take them out before that.
 */
const view = () => views.at(-1) as (typeof views)[number]
/**
 * Collects the first argument of each call of one method, from the newest view only. The value is
 * wrapped because `flatMap` removes one level: a single `setAnnotations([])` gives `[[]]`, while
 * no call at all gives `[]`.
 */
const callsOf = (name: string) => view().calls.flatMap(([method, value]) => (method === name ? [value] : []))

/**
 * Stands in for the real view. It keeps the options, through which a test plays the part of the
 * page, and records what the Reader calls.
 */
function createView(options: PDFViewOptions): PDFView {
  const made = { options, calls: [] as [string, unknown][] }
  views.push(made)
  // The executor runs at once, so `initialize` is ready when this function returns. Each new view
  // overwrites it, and the promise of an earlier view can then no longer be resolved.
  const initializedPromise = new Promise<void>((resolve) => {
    initialize = resolve
  })
  // A property that the target lacks is answered with a function that records its name and first
  // argument and returns undefined. This holds for `then` too, so awaiting the view itself would
  // never finish.
  return new Proxy({ initializedPromise } as PDFView, {
    get: (target, name: keyof PDFView) =>
      target[name] ?? ((value: unknown) => void made.calls.push([String(name), value])),
  })
}

/**
 * Builds a Reader on a real `AnnotationStore` whose file is the `written` array. `options` are
 * spread last, so a test can replace any of the defaults.
 */
async function readerOf(list: AnnotationRecord[], options: Partial<ReaderOptions> = {}) {
  const store = new AnnotationStore('doc', {
    // Reading again gives the last saved list, as a file would. The list of the test counts only
    // until the first save.
    read: async () => written.at(-1) ?? list,
    write: async (newest) => written.push(newest),
    exists: async () => true,
    onSaveFailure() {},
  })
  // The store is loaded before the Reader is made, because the tests expect the first view to have
  // the annotations in its options already.
  await store.load()
  return new Reader({
    parts: {
      createViewReports,
      createView,
      // The spread copies the values of `keys` when this is called. Changing the variable later
      // does not reach a keyboard that has been made.
      createKeyboard: () => ({ ...keys, destroy() {}, handleViewKeyDown() {}, handleViewKeyUp() {} }),
      createFocus: () => ({ restoreFocus() {}, tabToGroup() {}, closeFindPopupIfEmpty() {}, destroy() {} }),
      // Returns the position unchanged, so the rectangles in a test are those that the Reader
      // works with.
      measureText: ({ position }) => position as RectsPosition,
      // A fixed answer that no page text in these tests equals, so it shows that the text came
      // from recognition.
      recognizeText: async () => 'read in the picture',
    },
    root: document.body,
    container: document.body,
    realPath: '',
    readData: async () => null,
    store,
    curFile: { fileId: 'doc', name: 'Book' } as LibraryFileRecord,
    ...options,
  })
}

// The variables are shared by the whole module, so they are emptied here; otherwise `view()` and
// `written.at(-1)` could return something from the test before. With fake timers, delayed work
// runs only when a test advances the time.
beforeEach(() => {
  vi.useFakeTimers()
  views = []
  written = []
  keys = { shift: false, mod: false, pointerDown: false }
})
afterEach(() => vi.useRealTimers())

test('screens and pages get only the changes that concern them', async () => {
  const reader = await readerOf([annotation('A')])
  expect(view().options.annotations).toHaveLength(1)
  const drawn: string[] = []
  // `autorun` runs once immediately, which records 'thumbnails', and again only when a field it
  // read changes. The change of tool in between must therefore add no entry.
  const stop = autorun(() => drawn.push(reader.state.sidebarView))
  reader.setTool({ type: 'ink', color: '#000000' })
  reader.update({ sidebarView: 'outline' })
  stop()
  expect(drawn).toEqual(['thumbnails', 'outline'])
  // The call above gave no size. The Reader completes the tool before it passes it on.
  expect(callsOf('setTool')).toEqual([{ type: 'ink', color: '#000000', size: 2 }])
  expect(callsOf('setAnnotations')).toEqual([])

  // The filter takes the annotation off the pages with one call that passes an empty list, but
  // `state.annotations` still holds it.
  reader.manager.setFilter({ query: 'nowhere' })
  expect(callsOf('setAnnotations')).toEqual([[]])
  expect(reader.state.annotations).toHaveLength(1)
})

// An expanded button alone does not keep the focus from the document. One that also has
// `aria-haspopup` does, and so does the open search.
test.each([
  ['nothing', '', () => {}, true],
  ['a folder', '<button aria-expanded="true">', () => {}, true],
  ['a panel', '<button aria-haspopup="dialog" aria-expanded="true">', () => {}, false],
  ['the search', '', (reader: Reader) => reader.toggleFindPopup({ open: true }), false],
])(
  'a document that has loaded takes the keys, unless the user is elsewhere: opened %s',
  async (_, html, open, takesKeys) => {
    const reader = await readerOf([])
    document.body.innerHTML = html
    // Registered before the first assertion, so the markup is removed even if the test fails and
    // cannot influence the focus in the next one.
    onTestFinished(() => document.body.replaceChildren())
    open(reader)
    initialize()
    // Advancing by zero passes no time but lets the callbacks of the resolved promise run, where
    // the focus is given.
    await vi.advanceTimersByTimeAsync(0)
    expect(callsOf('focus')).toHaveLength(takesKeys ? 1 : 0)
  },
)

test('each tool remembers its colour, and a read-only document takes no drawing tool', async () => {
  const reader = await readerOf([])
  reader.setTool({ type: 'highlight', color: '#228B22' })
  // The pointer comes in between so that the colour has to come from what was remembered for the
  // highlighter, not from the current tool.
  reader.setTool({ type: 'pointer' })
  reader.toggleTool('highlight')
  expect(reader.state.tool).toEqual({ type: 'highlight', color: '#228B22' })
  expect(view().options.tools.highlight.color).toBe('#228B22')
  // Toggling the tool that is already active returns to the pointer.
  reader.toggleTool('highlight')
  expect(reader.toolType).toBe('pointer')
  reader.setReadOnly(true)
  reader.setTool({ type: 'ink' })
  expect(reader.toolType).toBe('pointer')
})

test('a deleted tag leaves the annotations of all files of the document, each on its own', async () => {
  const reader = await readerOf([
    annotation('original', { tags: ['old', 'kept'] }),
    annotation('translated', { tags: ['old'], translateId: 'T' }),
    annotation('untagged', { translateId: 'T', dualView: true }),
  ])
  const { store } = reader.options
  // The tag is removed through the store, not the Reader, so the shown list has to follow the
  // store.
  store.removeTag('old')
  const tagsOf = (list: AnnotationRecord[]) => Object.fromEntries(list.map(({ id, tags }) => [id, tags]))
  // Only the annotation without a `translateId` is in the state, because the original is shown.
  // The two of the translation can be checked only in what is written.
  expect(tagsOf(reader.state.annotations)).toEqual({ original: ['kept'] })
  await store.flush()
  // An annotation that loses its last tag keeps an empty list, and one without tags comes through
  // unchanged.
  expect(tagsOf(written.at(-1) ?? [])).toEqual({ original: ['kept'], translated: [], untagged: [] })
})

test('a note made on the page is selected, and the pointer comes back', async () => {
  const reader = await readerOf([])
  reader.setTool({ type: 'note' })
  // The second argument asks for the new annotation to be selected.
  const added = view().options.onAddAnnotation(note, true)
  expect([reader.state.selectedAnnotationIDs, reader.toolType]).toEqual([[added?.id], 'pointer'])
  expect(reader.enableAnnotationDeletionFromComment).toBe(true)
})

test('a drawing that is made while the last one is being saved stays on the page, and a deleted one away', async () => {
  const reader = await readerOf([])
  const { onAddAnnotation } = view().options
  const [first, second] = [onAddAnnotation(note), onAddAnnotation(note)]
  // Lets pending promises and timers that are due now run before the deletion, without passing the
  // time of a longer delay.
  await vi.advanceTimersByTimeAsync(0)
  await reader.deleteAnnotations([first?.id ?? ''])
  const third = onAddAnnotation(note)
  await vi.advanceTimersByTimeAsync(60_000)
  // The newest comes first in the saved list. The state is compared with sorted ids, so its order
  // is not part of this test.
  const expected = [third?.id, second?.id]
  expect(reader.state.annotations.map(({ id }) => id).toSorted()).toEqual(expected.toSorted())
  expect(written.at(-1)?.map(({ id }) => id)).toEqual(expected)
})

test('a picture is stored before its text is read, and keeps no other text waiting', async () => {
  // Does nothing until `recognizeText` is called and puts its own `resolve` here. The test then
  // decides when the recognition ends.
  let answer = (_text: string) => {}
  const reader = await readerOf([annotation('area', { type: 'image' })])
  // Replaced after the Reader was made, which works only as long as the Reader looks the function
  // up in `options.parts` at each use.
  reader.options.parts.recognizeText = () =>
    new Promise((resolve) => {
      answer = resolve
    })
  view().options.onUpdateAnnotations([{ id: 'area', image: 'data:old' }])
  await vi.advanceTimersByTimeAsync(0)
  // The recognition is still open here, so the picture must have been saved without waiting for
  // it.
  expect(written.at(-1)).toMatchObject([{ image: 'data:old', text: '' }])
  answer('words')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(written.at(-1)).toMatchObject([{ image: 'data:old', text: 'words', dateModified: '2026-01-01' }])
})

test('the text of an area is that of the page, and recognised only where the page has none', async () => {
  const reader = await readerOf([
    annotation('area', { type: 'image', position: { pageIndex: 0, rects: [[0, 0, 10, 10]] } }),
  ])
  // Puts all characters of `text` in one rectangle from `left` to `left + 5`, reports a new
  // picture for the area and returns the text that was saved. The picture's string contains both
  // arguments, so no call repeats the one before.
  const textAt = async (left: number, text: string) => {
    const chars = [...text].map((c) => ({ c, rect: [left, 1, left + 5, 9] }))
    const pdfDocument = { getPageData: async () => ({ chars }) }
    reader.update({ application: { pdfDocument } as unknown as ViewerApplication })
    view().options.onUpdateAnnotations([{ id: 'area', image: `data:${text}${left}` }])
    await vi.advanceTimersByTimeAsync(60_000)
    return written.at(-1)?.[0]?.text
  }
  // The area reaches from 0 to 10. Characters at 2 to 7 lie inside and are used, while those at 20
  // to 25 lie outside, so the picture is read.
  expect(await textAt(2, 'Текст')).toBe('Текст')
  expect(await textAt(20, 'elsewhere')).toBe('read in the picture')
  // These characters are inside the area, but they are private use code points, which have no
  // agreed meaning. The page counts as having no text there.
  expect(await textAt(2, '\ue001\ue002')).toBe('read in the picture')
})

test('a translation shows its own annotations; what is made there stays there', async () => {
  const reader = await readerOf([annotation('A'), annotation('T', { translateId: 'en', dualView: true })])
  // Added while the original is shown, so it gets no `translateId` and must be missing from the
  // translation below.
  view().options.onAddAnnotation(note)
  reader.reload(async () => null, { translateId: 'en', type: 'dual' })
  expect(views).toHaveLength(2)
  const isFirstDestroyed = () => views[0]?.calls.some(([method]) => method === 'destroy')
  expect(isFirstDestroyed()).toBe(false) // Its pages stay visible until the new ones are drawn.
  // The new view reports that its pages are visible. Only then may the Reader destroy the one
  // before.
  view().options.onPagesDrawn()
  expect(isFirstDestroyed()).toBe(true)
  expect(view().options.annotations.map(({ id }) => id)).toEqual(['T'])
  view().options.onAddAnnotation(note)
  reader.reload(async () => null)
  // The original has 'A' and the first note. The second note was made in the translation and stays
  // there.
  expect(view().options.annotations).toHaveLength(2)
  await reader.options.store.flush()
  // New annotations go to the front: the note of the translation, the note of the original, then
  // 'A' and 'T' as they were read.
  expect(written.at(-1)?.map(({ translateId }) => translateId)).toEqual(['en', undefined, undefined, 'en'])
})

test('a switch keeps the passage, and only the place and layout of the original are stored', async () => {
  const onChangeViewState = vi.fn()
  const reader = await readerOf([], { onChangeViewState })
  const layout = { scale: 150, left: 20, scrollMode: 0, spreadMode: 0 }
  // Side by side, each page of the original takes two places, so index 99 becomes 2 × 99 = 198.
  // `top` is kept, while scale, `left` and spread give way to the layout for two pages.
  view().options.onChangeViewState({ ...layout, pageIndex: 99, top: 400 })
  reader.reload(async () => null, { translateId: 'en', type: 'dual' })
  const sideBySide = { scale: 'page-width', scrollMode: 0, spreadMode: 1 }
  expect(view().options.viewState).toEqual({ ...sideBySide, pageIndex: 198, top: 400 })

  // Going back halves the index and drops the remainder: 201 becomes 100. The new `top` is taken
  // over, but `left: -5` belongs to the layout side by side, and the original gets its own 20
  // again.
  view().options.onChangeViewState({ ...sideBySide, pageIndex: 201, top: 70, left: -5 })
  reader.reload(async () => null, { translateId: 'en', type: 'single' })
  expect(view().options.viewState).toEqual({ ...layout, pageIndex: 100, top: 70 })
  // What is stored combines the layout of the original with the new place, even though the user
  // moved in the translation.
  expect(onChangeViewState).toHaveBeenLastCalledWith({ ...layout, pageIndex: 100, top: 70 })
})

test('a hidden reader is suspended once no job needs its view, and goes on with the same file and place', async () => {
  const reader = await readerOf([annotation('T', { translateId: 'en', dualView: true })])
  const readTranslation = async () => null
  reader.reload(readTranslation, { translateId: 'en', type: 'dual' })
  reader.update({ currentReadingMode: 'bilingual' })
  reader.setSelectedAnnotations(['T'], true)
  const viewState = { pageIndex: 8, scale: 150, top: 70, spreadMode: 1 }
  view().options.onChangeViewState(viewState)
  // A reader that is shown refuses to be suspended, and so does a hidden one until the promise
  // given to `keepLoadedFor` has settled.
  expect(reader.suspend()).toBe(false)
  reader.setShown(false)
  const job = reader.keepLoadedFor(Promise.resolve())
  expect(reader.suspend()).toBe(false)
  await job

  expect(reader.suspend()).toBe(true)
  const areDestroyed = views.map(({ calls }) => calls.some(([method]) => method === 'destroy'))
  // `onPagesDrawn` was never called, so the view of the original was still waiting beside that of
  // the translation. Suspending destroys both and makes a third, which holds the file, place and
  // selection for later.
  expect(areDestroyed).toEqual([true, true, false])
  expect(view().options).toMatchObject({
    isShown: false,
    readData: readTranslation,
    viewState,
    hasModeSwitch: true,
    annotations: [{ id: 'T' }],
    selectedAnnotationIDs: ['T'],
  })
})

test('after the tab is closed nothing late is written over the list of the next opening', async () => {
  const reader = await readerOf([annotation('A')])
  // Taken out before the Reader is destroyed, because a view can still call them when a job of its
  // own ends late.
  const { onUpdateAnnotations, onChangeViewState } = view().options
  const onChangeState = vi.fn()
  reader.options.onChangeViewState = onChangeState
  onChangeViewState({ pageIndex: 3, scale: 100 })
  reader.destroy()
  expect(view().calls.at(-1)?.[0]).toBe('destroy')
  onUpdateAnnotations([{ id: 'A', text: 'late' }])
  await vi.advanceTimersByTimeAsync(60_000)
  expect(written).toEqual([])
  // The place was reported before the closing, so it is passed on exactly once. The late change of
  // text, in contrast, must cause no save at all.
  expect(onChangeState.mock.calls).toEqual([[{ pageIndex: 3, scale: 100 }]]) // The last place is still stored.
})

test('several are deleted only after a question, and a refusal is reported', async () => {
  // Answers each question with no, so whatever disappears in this test was deleted without a
  // question.
  const onConfirm = vi.fn(async () => false)
  const onRefusal = vi.fn()
  const reader = await readerOf(
    [
      annotation('A'),
      annotation('B'),
      annotation('R', { readOnly: true }),
      annotation('foreign', { isExternal: true }),
    ],
    { onConfirm, onRefusal },
  )
  await reader.deleteAnnotations(['A', 'B'])
  expect(reader.state.annotations).toHaveLength(4)
  await reader.deleteAnnotations(['A'])
  // Two annotations raised the question, with their number and `false` because neither has
  // comments. The single one went without a question, which leaves three of four.
  expect([reader.state.annotations.length, onConfirm.mock.calls]).toEqual([3, [[2, false]]])
  createUICallbacks(reader).onUpdateAnnotations([{ id: 'R', color: '#000000' }])
  expect(onRefusal).toHaveBeenCalledOnce()
  // Deleting an external annotation is refused just as changing a read-only one is, so the count
  // rises from one to two.
  await reader.deleteAnnotations(['foreign'])
  expect(onRefusal).toHaveBeenCalledTimes(2)
})

test('comments are deleted only after a question, whichever way their annotation is deleted', async () => {
  const onConfirm = vi.fn(async () => false)
  const comments = [{ id: '1', text: 'Mine', dateCreated: '', modified: '', authorName: '' }]
  const reader = await readerOf([annotation('A', { comments }), annotation('B'), annotation('C')], {
    onConfirm,
  })
  const erase = view().options.onDeleteAnnotations
  // The refusal keeps 'A' in place, so each way can be tried on the same annotation. `call` is
  // needed because `reader.deleteAnnotations` is taken off its object here and would lose `this`.
  for (const remove of [reader.deleteAnnotations, createUICallbacks(reader).onDeleteAnnotations, erase])
    await remove.call(reader, ['A'])
  expect(onConfirm.mock.calls).toEqual([
    [1, true],
    [1, true],
    [1, true],
  ])
  // Not awaited: without comments the eraser has to delete at once, and the number of questions
  // stays at three.
  erase(['B', 'C'])
  expect(reader.state.annotations.map(({ id }) => id)).toEqual(['A'])
  expect(onConfirm).toHaveBeenCalledTimes(3)
})

test('an empty text box goes when the selection moves away, unless it has comments', async () => {
  // Two text boxes, of which only 'note' has a comment.
  const boxes = ['box', 'note'].map((id) =>
    annotation(id, { type: 'text', comment: id === 'note' ? 'Mine' : '' }),
  )
  const reader = await readerOf([annotation('A'), ...boxes])
  reader.setSelectedAnnotations(['box'], true)
  // Selecting the empty box does not remove it, since the user may be about to type. It goes when
  // 'A' is selected instead.
  expect(reader.state.annotations).toHaveLength(3)
  reader.setSelectedAnnotations(['A'])
  expect(reader.state.annotations.map(({ id }) => id).toSorted()).toEqual(['A', 'note'])
})

test('a converted highlight stays selected', async () => {
  const reader = await readerOf([annotation('A')])
  reader.setSelectedAnnotations(['A'], true)
  reader.convertAnnotations(['A'], 'underline')
  // The expected id is read from the list after the conversion, so the test holds whether or not
  // the converted annotation gets a new id.
  expect(reader.state.selectedAnnotationIDs).toEqual([reader.state.annotations[0]?.id])
})

/**
 * The order in which the annotations are listed. Ranges chosen with shift follow it.
 */
const all = ['A', 'B', 'C', 'D', 'E']
// What was selected stays at the front and the rest of the range follows in list order. Within A
// and E, choosing C adds C and D but not B, so the range runs to the last one selected.
// `undefined` means that there is no new selection, unlike `[]`, which would be an empty one.
test.each([
  ['shift, before', { selected: ['C'], ids: ['A'], shift: true }, ['C', 'A', 'B']],
  ['shift, after', { selected: ['C'], ids: ['E'], shift: true }, ['C', 'D', 'E']],
  ['shift, within', { selected: ['A', 'E'], ids: ['C'], shift: true }, ['A', 'E', 'C', 'D']],
  ['mod takes away', { selected: ['A', 'B'], ids: ['A'], mod: true }, ['B']],
  ['mod adds', { selected: ['A'], ids: ['C'], mod: true }, ['A', 'C']],
  ['plain', { selected: ['A', 'B'], ids: ['C'] }, ['C']],
  ['missed the page while choosing', { selected: ['A'], ids: [], shift: true, fromView: true }, undefined],
  ['a shortcut moves the focus', { selected: ['A'], ids: ['B'], mod: true, isFromFocus: true }, undefined],
])('selection: %s', (_, request, expected) => {
  const plain = { shift: false, mod: false, fromView: false, isFromFocus: false, pointerDown: false }
  expect(nextSelection({ ...plain, all, ...request })).toEqual(expected)
})

test('selected annotations are copied as quotations, selected text as it is', async () => {
  const quoted = annotation('A', { text: ' abc ', comment: 'x' })
  const reader = await readerOf([
    quoted,
    annotation('B', { text: 'def', comment: 'one\ntwo' }),
    annotation('C'),
  ])
  const copied: string[] = []
  const transfer = {
    clearData() {},
    setDragImage() {},
    // Ignores the format and keeps the text, so each drag has to add exactly one entry to
    // `copied`.
    setData: (_: string, text: string) => copied.push(text),
  } as unknown as DataTransfer
  const { onSetDataTransferAnnotations } = view().options
  onSetDataTransferAnnotations(transfer, quoted)
  // The last argument marks selected text, which is copied without quotation marks.
  onSetDataTransferAnnotations(transfer, { ...note, text: 'abc' }, true)
  reader.update({ selectedAnnotationIDs: ['A', 'B', 'C'] })
  onSetDataTransferAnnotations(transfer, quoted)
  onSetDataTransferAnnotations(transfer, annotation('C', { text: '' }))
  // The first drag has no selection and copies only its annotation, trimmed. The last two copy the
  // whole selection, whichever of its members is dragged. A comment of one line follows the
  // quotation after a space, one of several lines begins on a new line, and 'C' adds nothing.
  expect(copied).toEqual(['“abc” x', 'abc', '“abc” x\n\n“def”\none\ntwo', '“abc” x\n\n“def”\none\ntwo'])
})

test('after the password the search waits to be asked again, since the new view knows nothing of it', async () => {
  const reader = await readerOf([])
  reader.update({
    primaryViewFindState: { ...reader.state.primaryViewFindState, query: 'word', active: true },
  })
  reader.enterPassword('secret')
  // The password leads to a new view. It receives the query so that the field stays filled, but
  // `active` is false because that view has not searched yet.
  expect(view().options).toMatchObject({ password: 'secret', findState: { query: 'word', active: false } })
})

test('a find that was bound to one page begins anew', async () => {
  const reader = await readerOf([])
  const onCancel = vi.fn()
  eventBus.on(customEvents.cancelSelected, onCancel)
  const bound = { ...reader.state.primaryViewFindState, query: 'word', pageIndex: 3 }
  reader.update({ primaryViewFindState: bound })
  reader.toggleFindPopup({ open: true })
  expect(reader.state.primaryViewFindState).toMatchObject({ popupOpen: true, query: '' })
  // The key itself has to be gone; `pageIndex: undefined` would fail here.
  expect(reader.state.primaryViewFindState).not.toHaveProperty('pageIndex')
  expect(onCancel).toHaveBeenCalledWith(false)
})

test('menus offer what fits', async () => {
  const reader = await readerOf(
    [
      annotation('H'),
      annotation('U', { type: 'underline' }),
      annotation('I', { type: 'ink', position: { pageIndex: 0, width: 2, paths: [] } }),
    ],
    { onOcr() {} },
  )
  // Makes the menus comparable: a group of more than nine items becomes its length, and other
  // items become their label, or their size if they have none.
  const labels = (ids: string[]) =>
    createAnnotationContextMenu(reader, { x: 1, y: 2, ids }).itemGroups.map((group) =>
      group.length > 9 ? group.length : group.map(({ label, size }) => label ?? size),
    )
  // The middle group depends on the types. 'H' and 'U' together get two entries, 'H' alone gets
  // one, and none is left once the drawing 'I' is included. Alone, 'I' has an item with its line
  // width of 2 instead.
  expect([labels(['H', 'U']), labels(['H']), labels(['H', 'I']), labels(['I'])]).toEqual([
    [10, ['sivu870', 'sivu871'], ['sivu18']],
    [10, ['sivu871'], ['sivu18']],
    [10, ['sivu18']],
    [11, [2], ['sivu18']],
  ])

  reader.setTool({ type: 'ink' })
  expect(createColorContextMenu(reader, { x: 0, y: 0 }).itemGroups.map((group) => group.length)).toEqual([
    11, 1, 1,
  ])
  reader.setReadOnly(true)
  const viewMenu = createViewContextMenu(reader, { x: 0, y: 0, pageIndex: 0 })
  expect(viewMenu.itemGroups[0]).toMatchObject([{ label: 'sivu861', disabled: true }])
})

test('listeners may add to a menu while it is made, not later', async () => {
  const reader = await readerOf([])
  // Does nothing at first. The listener stores the function from the event here, so that it can be
  // tried again after the menu is finished.
  let append: (...items: object[]) => void = () => {}
  const listen = ((event: CustomEvent) => {
    append = event.detail.append
    append({ label: 'mine', onCommand() {} })
  }) as EventListener
  window.addEventListener('customEvent', listen)
  const menu = createViewContextMenu(reader, { x: 0, y: 0, pageIndex: 0 })
  window.removeEventListener('customEvent', listen)
  // The event is dispatched while the menu is being made, so the item is already in the returned
  // menu, in a group at the end.
  expect(menu.itemGroups.at(-1)).toMatchObject([{ label: 'mine' }])
  expect(() => append({})).toThrow('synchronously')
})

test('a name entered while the document is open stands with what is added from then on', async () => {
  const reader = await readerOf([])
  const before = reader.addAnnotation(note)
  reader.setAuthorName('Ada')
  // `before` is compared after the name has changed, which shows that the new name is not applied
  // to earlier annotations.
  expect([before, reader.addAnnotation(note)]).toMatchObject([{ authorName: '' }, { authorName: 'Ada' }])
  expect(reader.state.authorName).toBe('Ada') // The screens use it as the author of new comments.
})

test('a comment that is still being typed is deleted only after a question', async () => {
  const onConfirm = vi.fn(async () => false)
  // Names `reader` before it is declared, which works because the function runs only during the
  // deletion below.
  const onSaveDrafts = () => reader.updateAnnotations([{ id: 'A', comment: 'Being typed' }])
  const reader = await readerOf([annotation('A')], { onConfirm, onSaveDrafts })
  await reader.deleteAnnotations(['A'])
  // The annotation had no comment when the deletion began. The `true` shows that the draft was
  // saved before the Reader looked for comments.
  expect(onConfirm).toHaveBeenCalledWith(1, true)
  expect(reader.state.annotations).toHaveLength(1)
})
