/*
 * Tests the annotation manager together with a real store, whose disk is replaced by the array
 * `saved`. Changes show up in the manager and in `store.list` at once, while `saved` receives a
 * complete list with each write, which the tests force with `store.flush()`. `managerOf` replaces
 * both shared variables, so a test has to call it before it looks at either.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { AnnotationRecord, NewAnnotation, Rect, RectsPosition } from '../../../base/pdf/types'
import { hasUsablePosition } from '../../../base/pdf/usable-position'
import { customEvents, eventBus } from '../../common/events'
import type { LibraryFileRecord } from '../../common/types'
import { AnnotationStore } from './annotation-store'
import { fewestErrors } from './approximate-match'
import { AnnotationManager } from './manager'
import { annotation } from './testing'

const file = { fileId: 'doc', name: 'Book' } as LibraryFileRecord
const rects: Rect[] = [[0, 0, 10, 10]]
/**
 * Has no id, dates or author, because the manager adds those.
 */
const highlight: NewAnnotation = {
  type: 'highlight',
  color: '#C41E3A',
  sortIndex: '00001|000000|00000',
  position: { pageIndex: 1, rects },
}
/**
 * The extra fields come last, so they can also replace the position that is built here.
 */
const ink = (id: string, width: number, path: number[], fields: Partial<AnnotationRecord> = {}) =>
  annotation(id, { type: 'ink', position: { pageIndex: 0, width, paths: [path] }, ...fields })

let saved: AnnotationRecord[][]
let store: AnnotationStore

async function managerOf(
  list: AnnotationRecord[],
  options: { authorName?: string; readOnly?: boolean } = {},
) {
  saved = []
  store = new AnnotationStore('doc', {
    // Reading returns what was written last, or the given list as long as nothing was written.
    read: async () => saved.at(-1) ?? list,
    write: async (newest) => saved.push(newest),
    exists: async () => true,
    onSaveFailure() {},
  })
  await store.load()
  return new AnnotationManager({
    store,
    curFile: file,
    readOnly: false,
    authorName: '',
    shown: null,
    onRender() {},
    onChangeFilter() {},
    // The measured box is as wide as the text has characters and 1 high, so a test can predict it:
    // "four" gives [0, 0, 4, 1].
    measureText: ({ text, position }) => ({ ...position, rects: [[0, 0, text.length, 1]] }) as RectsPosition,
    ...options,
  })
}

const ids = (list: readonly AnnotationRecord[]) => list.map(({ id }) => id)

beforeEach(() => {
  // The clock stands still at this date, so tests can compare exact times. Vitest runs the
  // returned function after each test.
  vi.useFakeTimers({ now: new Date('2026-05-05') })
  return () => vi.useRealTimers()
})

test('a new annotation belongs to the file that is shown now, whatever is shown when it is saved', async () => {
  const manager = await managerOf([annotation('A', { sortIndex: '00002' })], { authorName: 'Ada' })
  // The first coordinate has more digits than are stored: 0.12345 becomes 0.123.
  const position = { pageIndex: 1, rects: [[0.12345, 0, 1, 1]] as Rect[] }
  const added = manager.addAnnotation({ ...highlight, position })
  expect(added).toMatchObject({
    id: expect.stringMatching(/^[2-9A-NP-Z]{8}$/),
    fileId: 'doc',
    text: '',
    tags: [],
    authorName: 'Ada',
    isAuthorNameAuthoritative: true,
    dateCreated: '2026-05-05T00:00:00.000Z',
    position: { pageIndex: 1, rects: [[0.123, 0, 1, 1]] },
  })
  // The list follows the sort keys, so the new annotation with "00001…" comes before "00002".
  expect(ids(manager.annotations)).toEqual([added?.id, 'A'])

  // Neither annotation so far belongs to this translation, so the list is empty although the store
  // still holds both.
  manager.show({ translateId: 'en', type: 'dual' })
  expect(manager.annotations).toEqual([])
  const translated = manager.addAnnotation(highlight)
  expect(translated?.id && manager.get(translated.id)).toMatchObject({ translateId: 'en', dualView: true })
  manager.show(null)
  expect(ids(manager.annotations)).toEqual([added?.id, 'A'])
  await store.flush()
  // All three are written, including the one that belongs to the translation and is not shown at
  // this moment.
  expect(saved.at(-1)).toHaveLength(3)
})

test('text for the translation window and the note is passed on, not stored', async () => {
  const manager = await managerOf([])
  const emitted: unknown[] = []
  // Both events go into one array, which also shows their order.
  eventBus.on(customEvents.selectedText, (payload) => emitted.push(payload))
  eventBus.on(customEvents.insertContent, (payload) => emitted.push(payload))
  const text = { ...highlight, type: 'translate', event: 'press' } as const

  manager.addAnnotation(text)
  manager.show({ translateId: 'en', type: 'dual' })
  manager.addAnnotation(text)
  manager.addAnnotation({ ...text, position: { pageIndex: 2, rects } })
  manager.show({ translateId: 'en', type: 'single' })
  manager.addAnnotation({ ...text, from: 'note' })
  // `toMatchObject` ignores additional fields, so those that must be absent are checked separately
  // below.
  expect(emitted).toMatchObject([
    { fileId: 'doc', event: 'press' },
    { translateId: 'en', dualView: true },
    { translateId: 'en', dualView: true, position: { pageIndex: 2 } },
    { from: 'note', fileName: 'Book', translateId: 'en', dualView: false },
  ])
  expect(emitted[0]).not.toHaveProperty('translateId')
  expect(emitted[3]).not.toHaveProperty('event')
  expect(store.list).toEqual([])
})

/**
 * Carries a comment by its own author, so tests can tell adding an answer from changing what Ada
 * wrote.
 */
const hers = annotation('hers', {
  authorName: 'Ada',
  comments: [{ id: '1', text: 'Why?', authorName: 'Ada' }],
})
const answer = { id: '2', text: 'Because', authorName: 'Bob' }

// The last column is a part of the expected error, or undefined if the change is allowed. The
// reader is Bob and the annotation is Ada's. A list with only his answer would drop her comment
// and is refused; her comment followed by his answer is accepted.
test.each([
  ['a colour of another author', { color: '#000000' }, 'created by another author'],
  ['a position without its sort key', { position: { rects } }, "'sortIndex' has to be provided"],
  ['a comment that changes those of others', { comments: [answer] }, 'comments created by another author'],
  ['an answer to a comment', { comments: [...(hers.comments ?? []), answer] }, undefined],
  ['a picture drawn by the reader', { image: 'data:' }, undefined],
])('%s', async (_, change, refusal) => {
  const manager = await managerOf([hers, annotation('mine')], { authorName: 'Bob' })
  // The permitted change comes first on purpose: if the manager applied changes one after the
  // other, "mine" would already be altered when the second is refused.
  const update = () =>
    manager.updateAnnotations([
      { id: 'mine', text: 'new' },
      { id: 'hers', ...change },
    ])
  if (refusal) expect(update).toThrow(refusal)
  else update()
  expect(manager.get('mine')?.text).toBe(refusal ? '' : 'new') // Either all changes are made or none.
  if (!refusal) expect(manager.get('hers')).toMatchObject(change)
})

test('what a change does to the rest of the record', async () => {
  const manager = await managerOf([
    annotation('A', { image: 'old', position: { pageIndex: 0, rects, nextPageRects: rects } }),
    annotation('box', { type: 'text' }),
    annotation('fixed', { readOnly: true }),
  ])
  // The new position names no page, so the old page index has to survive, while the rectangles on
  // the next page and the outdated picture must go. The unknown id at the end must cause no error.
  manager.updateAnnotations([
    { id: 'A', position: { rects }, sortIndex: '1' },
    { id: 'box', text: 'four' },
    { id: 'fixed', image: 'new' },
    { id: 'deleted meanwhile', image: 'new' },
  ])
  expect(manager.get('A')).toMatchObject({
    position: { pageIndex: 0, rects },
    dateModified: '2026-05-05T00:00:00.000Z',
  })
  expect(manager.get('A')?.position).not.toHaveProperty('nextPageRects')
  expect(manager.get('A')).not.toHaveProperty('image')
  // The new text has four characters, so the box was measured again.
  expect(manager.get('box')?.position).toMatchObject({ rects: [[0, 0, 4, 1]] })
  // An exact comparison: the picture may be stored even in a read-only annotation, and nothing
  // else changes, not even the date of modification.
  expect(manager.get('fixed')).toEqual({ ...annotation('fixed', { readOnly: true }), image: 'new' })
  expect(() => manager.updateAnnotations([{ id: 'fixed', color: '#000000' }])).toThrow('read-only annotation')
})

test('nothing is deleted when one of them may not be', async () => {
  const manager = await managerOf([annotation('A'), annotation('foreign', { isExternal: true }), hers], {
    authorName: 'Bob',
  })
  // "A" alone could be deleted, but stays when it is named together with a protected one. An empty
  // selection deletes nothing and also returns false.
  for (const some of [['A', 'foreign'], ['A', 'hers'], []])
    expect(manager.deleteAnnotations(some)).toBe(false)
  expect(manager.deleteAnnotations(['A'])).toBe(true)
  expect(ids(manager.annotations)).toEqual(['foreign', 'hers'])
  manager.setReadOnly(true)
  // A read-only manager refuses through its return values here, not with an error.
  expect([manager.deleteAnnotations(['foreign']), manager.addAnnotation(highlight)]).toEqual([
    false,
    undefined,
  ])
})

test('a converted annotation replaces the old one in the same write, or nothing happens', async () => {
  const manager = await managerOf(
    [
      annotation('A'),
      annotation('U', { type: 'underline' }),
      hers,
      ink('I', 1, [0, 0]),
      ink('her ink', 1, [0, 0], { authorName: hers.authorName }),
    ],
    {
      authorName: 'Bob',
    },
  )
  expect(() => manager.convertAnnotations(['A', 'hers'], 'underline')).toThrow('another author')
  expect(() => manager.convertAnnotations(['A', 'I'], 'underline')).toThrow('Only highlight ↔ underline')
  expect(() => manager.mergeAnnotations(['I', 'her ink'])).toThrow('another author')
  // The three refused calls have left nothing to save, not even for the annotations that could
  // have been changed.
  expect(store.isUnsaved).toBe(false)

  const [converted] = manager.convertAnnotations(['A', 'U'], 'underline')
  await store.flush()
  expect(saved).toHaveLength(1)
  // "A" was replaced by an annotation with a new id in the same place. "U" already had the wanted
  // type and keeps its id.
  expect(saved[0]?.map(({ id, type }) => [id, type])).toEqual([
    [converted?.id, 'underline'],
    ['U', 'underline'],
    ['hers', 'highlight'],
    ['I', 'ink'],
    ['her ink', 'ink'],
  ])
})

test('drawings become one, with everything that was said about them', async () => {
  // A and B can be merged. C differs from them in colour and D in its page, which serves the
  // refusals below.
  const manager = await managerOf([
    ink('A', 1, [0, 0, 1, 1], {
      sortIndex: '2',
      tags: ['x', 'y'],
      comment: 'first',
      dateCreated: '2026-03-03',
    }),
    ink('B', 5, [2, 2, 3, 3, 4, 4], { sortIndex: '1', tags: ['y', 'z'], comments: [answer] }),
    ink('C', 5, [0, 0], { color: '#000000' }),
    ink('D', 5, [0, 0], { position: { pageIndex: 1, width: 1, paths: [] } }),
  ])
  for (const [others, refusal] of [
    [['A'], 'At least two'],
    [['A', 'C'], 'same color'],
    [['A', 'D'], 'same page'],
  ] as const) {
    expect(() => manager.mergeAnnotations([...others])).toThrow(refusal)
  }
  const merged = manager.mergeAnnotations(['A', 'B'])
  // The result takes the smaller sort key, the earlier creation date, the greater width and each
  // tag once. The paths follow one another, and the plain comment of A becomes an entry before the
  // answer from B.
  expect(merged).toMatchObject({
    sortIndex: '1',
    dateCreated: '2026-01-01',
    tags: ['x', 'y', 'z'],
    position: {
      pageIndex: 0,
      width: 5,
      paths: [
        [0, 0, 1, 1],
        [2, 2, 3, 3, 4, 4],
      ],
    },
    comments: [{ text: 'first' }, answer],
  })
  // The merged drawing stands where A was, and both originals are gone.
  expect(ids(store.list)).toEqual([merged.id, 'C', 'D'])

  // Written out with commas, 20,000 times 0.5 takes about 80,000 characters for each path, which
  // is beyond the limit. The drawings are put directly into the store, so that the merge is the
  // first call to the manager that meets them.
  const long = Array.from({ length: 20_000 }, () => 0.5)
  store.apply([ink('long', 1, long), ink('longer', 1, long)])
  expect(() => manager.mergeAnnotations(['long', 'longer'])).toThrow("'position' exceeds 65000")
})

test('the filter hides and ranks on the screen only', async () => {
  const manager = await managerOf([
    annotation('exact', { text: 'The luminiferous ether' }),
    annotation('close', { comment: 'luminferous' }),
    annotation('discussed', { comments: [{ text: 'Which ether?' }, { text: 'The luminferous one' }] }),
    annotation('none', { text: 'light', tags: ['physics'] }),
  ])
  // Hidden annotations remain in the manager's list with a mark, so they have to be filtered out
  // here.
  const shown = () =>
    manager.annotations.filter(({ _hidden }) => !_hidden).map(({ id, _score }) => [id, _score])
  manager.setFilter({ query: 'Luminiferous' })
  // Upper and lower case make no difference. The exact word scores 1; "luminferous" lacks one
  // letter and scores 0, whether it stands in a comment or in the discussion.
  expect(shown()).toEqual([
    ['exact', 1],
    ['close', 0],
    ['discussed', 0],
  ])
  manager.updateAnnotations([{ id: 'none', text: 'dark' }])
  manager.setFilter({ query: '', tags: ['physics'] })
  // Without a query there is nothing to rank, so the score is undefined.
  expect(shown()).toEqual([['none', undefined]])
  manager.setFilter({ tags: [] })
  expect(manager.annotations).toHaveLength(4)
  manager.updateAnnotations([{ id: 'none', text: '⼈⺠' }]) // Earlier versions stored such radicals.
  manager.setFilter({ query: '人民' })
  // The query consists of other characters than the stored radicals, yet still finds them.
  expect(shown()).toEqual([['none', 0]])
  expect(JSON.stringify(store.list)).not.toMatch('_hidden|_score')
})

// Columns are text, pattern, permitted errors and result. The pattern may match anywhere in the
// text, and a replaced, missing or additional letter is one error each: "mitten", "kiten" and
// "kitxten" are each one away from "kitten". The result is undefined if more errors are needed
// than permitted, as for "abcde" in an empty text.
test.each([
  ['a kitten sat', 'sitting', 1, undefined],
  ['a kitten sat', 'mitten', 1, 1],
  ['a kitten sat', 'kiten', 1, 1],
  ['a kitten sat', 'kitxten', 1, 1],
  ['abcdefghij', 'xbcdefghix', 2, 2],
  ['', 'abcde', 1, undefined],
  ['a', 'ab', 5, 1],
])('errors in %j for %j, at most %d: %s', (text, pattern, most, errors) => {
  expect(fewestErrors(text, pattern, most)).toBe(errors)
})

test('what another version has stored is kept: without a usable position in the list, of an unknown kind only on the disk', async () => {
  const unplaced = annotation('A', { position: undefined })
  // The cast lets the test use a kind that the types do not know.
  const unknown = annotation('B', { type: 'stamp' as 'image' })
  const manager = await managerOf([unplaced, unknown])
  expect(ids(manager.annotations)).toEqual(['A'])
  // The second argument is only the message shown if this check fails.
  expect(hasUsablePosition(unknown), 'a link to it').toBe(false)
  manager.updateAnnotations([{ id: 'A', tags: ['t'] }])
  await store.flush()
  // The write caused by the change to A also contains the unknown record unchanged; leaving it out
  // would delete it from the disk.
  expect(saved.at(-1)).toEqual([{ ...unplaced, tags: ['t'], dateModified: expect.any(String) }, unknown])
})
