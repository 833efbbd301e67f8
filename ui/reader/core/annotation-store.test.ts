/*
 * Runs AnnotationStore against an in-memory disk and a fake clock, to fix when it saves, how it
 * merges with a file that others write too, and what it does when reading or writing fails. A test
 * changes the store with apply or remove, lets time pass or calls flush, and then compares the
 * store's list with the disk's content or with the lists that were sent. Setting the content
 * directly plays the part of another program or computer. The last test goes through
 * AnnotationStores, which hands out the stores of open documents.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AnnotationRecord } from '../../../base/pdf/types'
import type { LibraryFileRecord } from '../../common/types'
import { AnnotationStore } from './annotation-store'
import { AnnotationStores } from './annotation-stores'
import { annotation } from './testing'

/** An annotation source in memory. Its writes take and fail as `writes` says. */
class Disk {
  /**
   * Null stands for a file that does not exist. Other values are what a read would return, damaged
   * content included.
   */
  content: unknown = null
  isGone = false
  failures: unknown[] = []
  sent: AnnotationRecord[][] = []
  /** How the next writes end; without an entry they succeed at once. */
  writes: (() => Promise<void>)[] = []

  /**
   * Cloned here and in write, as a real file shares no objects with the list in memory.
   */
  read = async () => structuredClone(this.content)
  exists = async () => !this.isGone
  onSaveFailure = (error: unknown) => this.failures.push(error)
  write(list: AnnotationRecord[], _base?: AnnotationRecord[]) {
    // Recorded at the call, before the write has ended or failed, so sent counts attempts and not
    // successes.
    this.sent.push(list)
    const end = this.writes.shift()
    // Writes end in the order in which they were sent: a held one keeps back those after it, and
    // the content is replaced only when its own ending succeeds.
    const done = this.#last.then(async () => {
      await end?.()
      this.content = structuredClone(list)
    })
    // The queue goes on after a failed write, while the caller still gets the rejection through
    // done.
    this.#last = done.catch(() => {})
    return done
  }
  #last = Promise.resolve()

  holdNextWrite() {
    let finish = () => {}
    const held = new Promise<void>((resolve) => {
      // The promise runs this function at once, so finish is already the real one when it is
      // returned.
      finish = resolve
    })
    this.writes.push(() => held)
    return finish
  }

  get ids() {
    return (this.content as AnnotationRecord[]).map(({ id }) => id)
  }
}

let disk: Disk
let store: AnnotationStore

beforeEach(async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockReturnValue()
  disk = new Disk()
  store = new AnnotationStore('doc', disk)
  await store.load()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('the first change is saved at once, more of them in a pause, and after ten seconds in any case', async () => {
  store.apply([annotation('A')])
  await vi.advanceTimersByTimeAsync(0)
  expect(disk.ids).toEqual(['A'])

  // The 24 changes come 400 ms apart, from 400 to 9600 ms after the save of A, so there is never a
  // pause of a second. The save at 10000 ms, just 400 ms after the last change, must therefore
  // come from the ten second limit.
  for (let i = 0; i < 24; i++) {
    await vi.advanceTimersByTimeAsync(400)
    store.apply([annotation('B', { text: String(i) })])
  }
  expect(disk.sent).toHaveLength(1)
  await vi.advanceTimersByTimeAsync(400)
  expect(disk.ids).toEqual(['B', 'A'])

  store.remove(['A'])
  // One millisecond short of the pause nothing may have been written; the next one completes the
  // second.
  await vi.advanceTimersByTimeAsync(999)
  expect(disk.ids).toEqual(['B', 'A'])
  await vi.advanceTimersByTimeAsync(1)
  expect(disk.ids).toEqual(['B'])
})

test('a closing window gets the newest list out, even while an older one is on its way', async () => {
  // Keeps the first write open, so the second flush has to send its list without waiting for it.
  const finish = disk.holdNextWrite()
  store.apply([annotation('A')])
  const first = store.flush()
  store.apply([annotation('B')])
  const last = store.flush()
  expect(disk.sent.map((list) => list.length)).toEqual([1, 2]) // The second write began before the first had ended.
  finish()
  await Promise.all([first, last])
  expect(store.isUnsaved).toBe(false)
  // A minute without a third write shows that no timer was left behind by the two flushes.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(disk.sent).toHaveLength(2)
})

test('annotations that are sent while the file is read name the list that was changed, once', async () => {
  store.apply([annotation('A')])
  await store.flush()
  const write = vi.spyOn(disk, 'write')
  let answer = (_content: unknown) => {}
  // Holds back one read, so that changes and flushes can happen in the middle of a merge.
  vi.spyOn(disk, 'read').mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  const reading = store.mergeFromDisk()
  // Lets the merge get as far as the held read before B is added.
  await vi.advanceTimersByTimeAsync(0)
  store.apply([annotation('B')])
  const first = store.flush()
  store.apply([annotation('C')])
  const second = store.flush()
  answer([annotation('A')])
  await Promise.all([first, second, reading])
  // The base is the list as it was before the unsaved changes. The first write names [A]; the
  // second follows it directly and names none.
  expect(write.mock.calls.map(([, base]) => base?.map(({ id }) => id))).toEqual([['A'], undefined])
})

test('the host merges an annotation that was changed here and elsewhere: the next write names its earlier version', async () => {
  disk.content = [annotation('A'), annotation('B')]
  const opened = new AnnotationStore('doc', disk)
  await opened.load()
  const write = vi.spyOn(disk, 'write')
  opened.apply([annotation('A', { text: 'ours' })])
  disk.content = [annotation('A', { text: 'theirs' }), annotation('B', { text: 'theirs' })]
  await opened.mergeFromDisk()
  await opened.flush()
  opened.remove(['B'])
  await opened.flush()
  // A missing base also becomes an empty list here, which is what the expectation for the second
  // write shows.
  const texts = (list: AnnotationRecord[] = []) => list.map(({ text }) => text)
  // In the base of the first write, A still has its text from before our change, while B already
  // has the version that the merge took from the file.
  expect(write.mock.calls.map(([list, base]) => [texts(list), texts(base)])).toEqual([
    [
      ['ours', 'theirs'],
      ['', 'theirs'],
    ],
    [['ours'], []],
  ])
})

test('a full disk is reported once, and gets the annotations when it has room again', async () => {
  const full = async () => Promise.reject(new Error('ENOSPC'))
  // Three attempts fail: the save right after the change, the flush, and one repeat by the store
  // itself. The next finds room within the twenty seconds. Only the flush rejects, and
  // onSaveFailure is called once for the whole series.
  disk.writes.push(full, full, full)
  store.apply([annotation('A')])
  await vi.advanceTimersByTimeAsync(0)
  await expect(store.flush()).rejects.toThrow('ENOSPC')
  expect(disk.failures).toHaveLength(1)
  expect(store.isInDanger).toBe(true)
  await vi.advanceTimersByTimeAsync(20_000)
  expect(disk.ids).toEqual(['A'])
  expect(store.isInDanger).toBe(false)
  expect(disk.failures).toHaveLength(1)
})

test('annotations of a deleted document are not saved again', async () => {
  disk.writes.push(async () => Promise.reject(new Error('ENOENT')))
  disk.isGone = true
  store.apply([annotation('A')])
  // A write that fails because the document no longer exists ends quietly: flush resolves, nothing
  // is reported and no repeat follows within the minute.
  await store.flush()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(disk.sent).toHaveLength(1)
  expect(disk.failures).toEqual([])
})

test('marks of the PDF itself are taken over once: deleted ones stay deleted', async () => {
  store.takeOver([annotation('A')])
  store.remove(['A'])
  await store.flush()
  // The second store shares only the disk with the first, so the stored content has to tell it
  // that the marks were taken over before, although no annotation is left.
  const reopened = new AnnotationStore('doc', disk)
  await reopened.load()
  reopened.takeOver([annotation('A')])
  expect(reopened.list).toEqual([])
})

test('a list that could not be read is never written over', async () => {
  disk.content = { damaged: true }
  const other = new AnnotationStore('doc', disk)
  expect(() => other.apply([annotation('A')])).toThrow('not loaded')
  // Loading does not reject on damaged content. It records the failure, and the store goes on
  // refusing changes as it did before it was loaded.
  await other.load()
  expect(() => other.apply([annotation('A')])).toThrow('not loaded')
  expect([other.failure?.message, other.isNew]).toEqual(['The stored annotations are no list', false])
  await other.flush()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(disk.content).toEqual({ damaged: true })
})

test('each file of the document has its own annotations, and what the filter hid comes back', async () => {
  disk.content = [
    { ...annotation('hidden'), _hidden: true, _score: 3 },
    annotation('single', { translateId: 'en', dualView: false }),
    annotation('dual', { translateId: 'en', dualView: true }),
    annotation('other', { translateId: 'ja', dualView: true }),
  ]
  const opened = new AnnotationStore('doc', disk)
  await opened.load()
  const shown = [null, { translateId: 'en', type: 'single' }, { translateId: 'en', type: 'dual' }] as const
  // Without a translation, the annotations that have no translateId are shown. Otherwise both
  // translateId and dualView have to match, so the Japanese one appears in none of the three
  // views.
  expect(shown.map((file) => opened.visible(file).map(({ id }) => id))).toEqual([
    ['hidden'],
    ['single'],
    ['dual'],
  ])
  // The fields _hidden and _score are dropped on loading; the lines below check that _hidden is
  // not written to the file either.
  expect(opened.list[0]).toEqual(annotation('hidden'))

  opened.apply([{ ...annotation('hidden'), _hidden: true } as AnnotationRecord])
  await opened.flush()
  expect(disk.content).toContainEqual(annotation('hidden'))
})

test('a synchronisation brings changes of another computer, and loses none of ours', async () => {
  // The ids name what happens to each annotation, and all six are known to both sides at the
  // start.
  const stored = ['same', 'deletedHere', 'deletedThere', 'changedHere', 'changedThere', 'both'].map((id) =>
    annotation(id),
  )
  disk.content = stored
  const opened = new AnnotationStore('doc', disk)
  await opened.load()
  const [same] = opened.list
  const now = '2026-02-02'
  opened.apply(
    [
      annotation('new'),
      annotation('changedHere', { text: 'ours', dateModified: now }),
      annotation('both', { text: 'ours', dateModified: now }),
    ],
    ['deletedHere'],
  )
  // The other side's file still has deletedHere, which must not come back. It lacks deletedThere,
  // which was not changed here and so has to go. For both, our text is expected to win.
  disk.content = [
    annotation('fromThere'),
    ...stored.filter(({ id }) => id !== 'deletedThere' && !['changedThere', 'both'].includes(id)),
    annotation('changedThere', { text: 'theirs' }),
    annotation('both', { text: 'theirs' }),
  ]
  await opened.mergeFromDisk()

  const texts = (list: AnnotationRecord[]) => Object.fromEntries(list.map(({ id, text }) => [id, text]))
  const expected = {
    new: '',
    fromThere: '',
    same: '',
    changedHere: 'ours',
    changedThere: 'theirs',
    both: 'ours',
  }
  expect(texts(opened.list)).toEqual(expected)
  expect(opened.list).toContain(same) // The screen draws only changed objects again.
  await vi.advanceTimersByTimeAsync(1000)
  expect(texts(disk.content as AnnotationRecord[])).toEqual(expected)

  const writes = disk.sent.length
  await opened.mergeFromDisk()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(disk.sent).toHaveLength(writes) // The list and the file are equal now.
})

test('each save first takes in what another program has written, and brings back nothing deleted', async () => {
  store.apply([annotation('ours'), annotation('deleted', { image: undefined })])
  await vi.advanceTimersByTimeAsync(1000)
  // Another program adds an annotation without the store being told. No merge is called here, so
  // the save itself has to read the file first.
  disk.content = [annotation('theirs'), ...(disk.content as AnnotationRecord[])]
  store.remove(['deleted'])
  await vi.advanceTimersByTimeAsync(10_000)
  // The file still contained the deleted annotation when the save read it, and it must not be
  // taken for a new one.
  expect(disk.ids).toEqual(['theirs', 'ours'])
  expect(store.list).toHaveLength(2)
})

test.each([
  ['has gone', null],
  ['is half written', 'half'],
])('no annotation is lost when the file %s', async (_, content) => {
  store.apply([annotation('A')])
  await vi.advanceTimersByTimeAsync(0)
  disk.content = content
  // The merge may reject on half written content. What matters here is that the store keeps its
  // own list.
  await store.mergeFromDisk().catch(() => {})
  store.apply([annotation('B')])
  await vi.advanceTimersByTimeAsync(1000)
  // The other program finishes its file late. Until then the store must neither lose A and B nor
  // give up saving; a file that has gone is simply written anew.
  if (content) disk.content = [annotation('A')]
  await vi.advanceTimersByTimeAsync(10_000)
  expect(disk.ids).toEqual(['B', 'A'])
})

test('a document opened again while its closed tab still saves goes on with the newest list', async () => {
  let leaveWorkspace: (() => unknown) | undefined
  // Stands in for the workspace: it keeps the flush that the stores register, so that the test can
  // call it as if the workspace were being left.
  const register = ({ flush }: { flush?(): unknown }) => {
    leaveWorkspace = flush
    return () => {}
  }
  const stores = new AnnotationStores({ register })
  const file = { fileId: 'doc', path: '/pdf/doc/doc.pdf', workspaceId: 'w' } as LibraryFileRecord
  const finish = disk.holdNextWrite()

  const first = await stores.open(file, disk)
  first.apply([annotation('A')])
  const closing = stores.close(file)
  expect(disk.sent).toHaveLength(1)
  // The held write has not reached the disk, so reading the file now would give an empty list. A
  // can only come from what is still in memory.
  const second = await stores.open(file, disk)
  expect(second.list).toHaveLength(1)
  finish()
  await closing

  second.apply([annotation('B')])
  await leaveWorkspace?.()
  expect(disk.ids).toEqual(['B', 'A'])
  await stores.close(file)
  // Once the closed document has nothing left to save, its store is let go, and opening it again
  // makes a new one.
  expect(await stores.open(file, disk)).not.toBe(second)
})
