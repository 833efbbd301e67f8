/*
 * Tests `WorkspaceSession` against a disk in memory, comparing the lists in the window with the
 * stored ones after reloads, switches, failed saves and writes of the host. Each test starts in
 * workspace A with the lists `files` and `tags` loaded. A change passes through the session to the
 * `save` of its list, which writes to the workspace that is current at that moment. Tests put a
 * name into `broken` to make its list fail, and raise `delay` to make operations overlap. The last
 * group covers moves, which store two lists in one save.
 */
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import type { SaveTogether } from './list-move'
import { moveStep, type WorkspaceList, WorkspaceSession } from './session'
import type { ListSource } from './workspace-list'

/** Like the host, it writes a list into the workspace that is current when the list arrives. */
class Disk {
  current = 'A'
  readonly lists: Record<string, Record<string, string[]>> = {
    A: { files: ['a1', 'a2'], tags: ['red'] },
    B: { files: ['b1'], tags: [] },
  }
  readonly broken = new Set<string>()
  /** How long reading and writing take, in turns of the event loop. */
  delay = 1

  async load(name: string) {
    // The list is taken before the delay, so a slow load returns what was stored when it began.
    const list = this.lists[this.current]?.[name] ?? []
    await this.#work(name)
    return [...list]
  }

  async save(name: string, list: string[]) {
    // The workspace is looked up before the delay, so a save that began before a switch still ends
    // in the old workspace.
    const lists = this.lists[this.current] as Record<string, string[]>
    await this.#work(name)
    lists[name] = [...list]
  }

  async #work(name: string) {
    for (let turn = 0; turn < this.delay; turn++) await new Promise(setImmediate)
    // Checked after the delay, for reading and writing alike. What counts is whether the list is
    // broken when the work ends.
    if (this.broken.has(name)) throw new Error(`${name} is broken`)
  }
}

const add = (record: string) => (list: string[]) => [record, ...list.filter((other) => other !== record)]
const without = (record: string) => (list: string[]) => list.filter((other) => other !== record)

let disk: Disk
let session: WorkspaceSession
let files: WorkspaceList<string[]>
let tags: WorkspaceList<string[]>

beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
  disk = new Disk()
  session = new WorkspaceSession()
  const list = (name: string) =>
    session.list<string[]>({
      name,
      initial: [],
      load: () => disk.load(name),
      save: (list) => disk.save(name, list),
    })
  files = list('files')
  tags = list('tags')
  await session.enter()
})

/**
 * The order matters: `leave` may still save into the old workspace, so the disk changes only after
 * it, and `enter` then loads from the new one. If `leave` is rejected, the disk stays where it
 * was.
 */
async function switchTo(workspace: string) {
  await session.leave()
  disk.current = workspace
  await session.enter()
}

test('a change is visible at once, and each list that is sent includes all earlier changes', async () => {
  const first = session.change(files, add('a3'))
  const second = session.change(files, without('a1'))
  // Read before either save has finished. The second change already builds on the first.
  expect(files.value).toEqual(['a3', 'a2'])
  await Promise.all([first, second])
  expect(disk.lists.A?.files).toEqual(['a3', 'a2'])
})

test('a list that did not load is never written; the others are, and a reload opens it', async () => {
  disk.broken.add('files')
  await switchTo('B')
  // The list shows its initial value while it is closed. Saving from that state would wipe out b1.
  expect([files.value, session.failed]).toEqual([[], [files]])
  await expect(session.change(files, add('b2'))).rejects.toThrow('not loaded')
  await session.change(tags, add('blue'))
  expect(disk.lists.B).toEqual({ files: ['b1'], tags: ['blue'] })

  disk.broken.clear()
  await session.reload()
  expect([files.value, session.failed]).toEqual([['b1'], []])
})

test('an editor saves before its workspace is left, and cannot write into the next one', async () => {
  let text = 'typed'
  const save = () => session.change(files, add(text))
  // With an empty text the flush returns the empty string instead of a promise, as there is
  // nothing to save. After a save the text is emptied, so it is not sent again.
  const close = session.register({ flush: () => text && save().then(() => (text = '')) })
  await session.leave()
  disk.current = 'B'
  // Typed after the old workspace was left and before the next one is entered. No list is open
  // then, so the save is rejected instead of landing in B.
  text = 'late'
  await expect(save()).rejects.toThrow()
  close()
  await session.enter()
  expect(disk.lists).toMatchObject({ A: { files: ['typed', 'a1', 'a2'] }, B: { files: ['b1'] } })
  expect(files.value).toEqual(['b1'])
})

test('a change made during a reload is neither lost nor applied twice', async () => {
  disk.delay = 3
  session.change(files, add('sent before'))
  const loading = session.reload()
  // Appends without looking for an older copy, unlike `add`. If the change were applied twice, the
  // record would show up twice.
  const change = session.change(files, (list) => [...list, 'meanwhile'])
  expect(files.value).toEqual(['sent before', 'a1', 'a2', 'meanwhile'])
  await loading
  await change
  expect(files.value).toEqual(['sent before', 'a1', 'a2', 'meanwhile'])
  expect(disk.lists.A?.files).toEqual(files.value)
})

test('text that is typed during a reload counts as in danger when the window closes, until it is saved', async () => {
  let text = ''
  session.register({ flush: () => text && session.change(files, add(text)).then(() => (text = '')) })
  const loading = session.reload()
  // A reload alone puts nothing in danger. Only unsaved text or changes do.
  expect(session.isInDanger).toBe(false)
  text = 'typed'
  const saving = session.flush()
  expect(session.isInDanger).toBe(true)
  await Promise.all([loading, saving])
  expect([session.isInDanger, disk.lists.A?.files]).toEqual([false, ['typed', 'a1', 'a2']])
})

test('changes wait while the host rewrites the lists, and are then applied to the new lists', async () => {
  const sync = session.whileHostWrites(async () => {
    // Not awaited, because it can only be saved after the host has finished. Awaiting it in here
    // would block both.
    session.change(files, add('mine'))
    await expect(session.leave()).rejects.toThrow('synchronised')
    expect(disk.lists.A?.files).toEqual(['a1', 'a2'])
    disk.lists.A = { files: ['a1', 'from elsewhere'], tags: ['green'] }
    return 'done'
  })
  expect(await sync).toBe('done')
  await session.flush()
  // The change is applied again to what the host wrote: "mine" is put in front of the new list,
  // and a2, which the host removed, does not come back.
  expect(disk.lists.A).toEqual({ files: ['mine', 'a1', 'from elsewhere'], tags: ['green'] })
  expect(files.value).toEqual(['mine', 'a1', 'from elsewhere'])
})

test('after a reload with unsaved changes, the next save names the version on which they were made, once', async () => {
  const bases: (string[] | undefined)[] = []
  const texts = session.list<string[]>({
    name: 'texts',
    initial: [],
    load: () => disk.load('texts'),
    save: (list, base) => {
      // Noted before the save can fail, so failed attempts are in the list too.
      bases.push(base)
      return disk.save('texts', list)
    },
  })
  const lists = disk.lists.A as Record<string, string[]>
  lists.texts = ['old']
  // The list was registered after the workspace was entered, so it has not been loaded yet.
  await session.reload()
  await session.change(texts, add('stored'))

  disk.broken.add('texts')
  await expect(session.change(texts, add('typed'))).rejects.toThrow('broken')
  disk.broken.clear()
  lists.texts = ['from elsewhere', 'stored', 'old']
  await session.reload()
  await session.flush()
  await session.change(texts, add('later'))
  expect(lists.texts).toEqual(['later', 'typed', 'from elsewhere', 'stored', 'old'])
  // The four saves are "stored", "typed" failing, "typed" again and "later". Only the third
  // follows a reload with an unsaved change, so it names the list on which "typed" was made. The
  // save after it names none.
  expect(bases).toEqual([undefined, undefined, ['stored', 'old'], undefined])
})

test('a change that no longer fits the new list is dropped, and the others are kept', async () => {
  const sync = session.whileHostWrites(async () => {
    const lost = session.change(files, (list) => {
      // Passes on the old list and throws when the change is applied again to the new one, which
      // has no a2.
      if (!list.includes('a2')) throw new Error('a2 is gone')
      return list
    })
    session.change(files, add('a3'))
    disk.lists.A = { files: ['a1'], tags: [] }
    // Wrapped in an object, because an async function waits for a promise that it returns. The
    // sync would then wait for a change that is itself waiting for the sync.
    return { lost }
  })
  await expect((await sync).lost).rejects.toThrow('a2 is gone')
  await session.flush()
  expect(disk.lists.A?.files).toEqual(['a3', 'a1'])
})

test('a record that the host has stored itself is not lost when a list is saved at the same time', async () => {
  const save = vi.spyOn(disk, 'save')
  // The host has already stored this record, so the window only takes it over and sends nothing.
  session.adopt(files, add('stored while idle'))
  expect(save).not.toHaveBeenCalled()

  session.change(files, without('a1'))
  // The list being saved was made without this record and could overwrite it on the disk. Once
  // `adopt` has resolved, the stored list contains both the record and the change.
  await session.adopt(files, add('stored by the agent'))
  expect(disk.lists.A?.files).toEqual(['stored by the agent', 'stored while idle', 'a2'])
})

test('lists of an earlier switch that load late do not replace those of the latest one', async () => {
  await session.leave()
  disk.current = 'B'
  disk.delay = 5
  const late = session.enter()
  await session.leave()
  disk.current = 'A'
  disk.delay = 1
  await session.enter()
  // The first switch may finish only now, but its lists must not replace those of A.
  await late
  expect(files.value).toEqual(['a1', 'a2'])
})

// Each row starts a load and then asks for another while the first one hangs. `session.list`
// returns an object, so `&&` goes on to the reload or the switch.
test.each<[string, (source: ListSource<number>) => Promise<unknown>, () => Promise<unknown>]>([
  ['reload', (source) => session.list(source) && session.reload(), () => session.reload()],
  ['switch', (source) => session.list(source) && switchTo('B'), () => session.reload()],
  ['open document', (source) => session.open(source), () => session.reload()],
])('no list is read again before an earlier %s has read it', async (_, begin, loadAgain) => {
  // The host takes the version that it has read last for the one that the window has.
  let running = 0
  // The highest number of loads that were under way at the same time. It has to stay at 1.
  let mostRunning = 0
  let finish = () => {}
  const slowDrive = new Promise<void>((resolve) => {
    finish = resolve
  })
  const load = async () => {
    mostRunning = Math.max(mostRunning, ++running)
    await slowDrive
    return --running
  }
  const first = begin({ name: 'numbers', initial: 0, load, save: vi.fn() })
  await vi.waitFor(() => expect(running).toBe(1))
  const second = loadAgain()
  // Gives a second load ten turns to begin too early, while the first one is still held up.
  for (let turn = 0; turn < 10; turn++) await new Promise(setImmediate)
  finish()
  await Promise.all([first, second])
  expect(mostRunning).toBe(1)
})

test('another workspace opens while the drive of the one before does not answer', async () => {
  // This promise is never settled, like a drive that has gone away. The switch to B therefore must
  // not be awaited.
  const load = vi.spyOn(disk, 'load').mockReturnValue(new Promise(() => {}))
  void switchTo('B')
  // The hanging load has to have begun before the mock is removed, or the switch would use the
  // working disk.
  await vi.waitFor(() => expect(load).toHaveBeenCalled())
  load.mockRestore()
  await switchTo('A')
  expect(files.value).toEqual(['a1', 'a2'])
})

test('a workspace stays open while a change cannot be saved, and a retry saves it', async () => {
  disk.broken.add('files')
  await expect(session.change(files, add('a3'))).rejects.toThrow('files is broken')
  expect(session.failed).toEqual([files])
  // Leaving would lose a3, so it is refused as long as the save fails.
  await expect(session.leave()).rejects.toThrow('could not be saved')

  disk.broken.clear()
  await session.reload()
  await switchTo('B')
  expect(disk.lists.A?.files).toEqual(['a3', 'a1', 'a2'])
})

test('a workspace that is deleted is left without saving', async () => {
  disk.broken.add('files')
  const lost = session.change(files, add('a3'))
  await session.leave({ discard: true })
  // The dropped change is rejected, so its caller does not wait forever.
  await expect(lost).rejects.toThrow('was left')
  disk.current = 'B'
  disk.broken.clear()
  await session.enter()
  expect([files.value, disk.lists.B?.files]).toEqual([['b1'], ['b1']])
})

test('parts are reloaded after the lists, and one that fails does not stop the others', async () => {
  const seen: string[][] = []
  session.register({ reload: () => Promise.reject(new Error('no tasks')) })
  // Notes what the part sees while it is reloaded. The value b1 shows that the lists of B were in
  // place by then.
  session.register({ reload: () => seen.push(files.value) })
  await switchTo('B')
  expect(seen).toEqual([['b1']])
})

test('the list of a document is loaded on demand, reloaded with the others and dropped with the workspace', async () => {
  const open = () =>
    session.open<string[]>({
      name: 'chats',
      initial: [],
      load: () => disk.load('chats'),
      save: (list) => disk.save('chats', list),
    })
  disk.broken.add('chats')
  await expect(open()).rejects.toThrow('chats is broken')
  // A document list that cannot be opened is reported to its caller only, and does not count among
  // the failed lists of the session.
  expect(session.failed).toEqual([])
  disk.broken.clear()

  const chats = await open()
  await session.change(chats, add('first'))
  Object.assign(disk.lists.A ?? {}, { chats: ['synced'] })
  await session.reload()
  expect(chats.value).toEqual(['synced'])

  // The expectation is attached before the switch, because the promise is rejected during it and
  // would otherwise count as unhandled.
  const late = expect(open()).rejects.toThrow('left')
  await switchTo('B')
  await late
  await expect(session.change(chats, add('lost'))).rejects.toThrow('not loaded')
  expect([disk.lists.A?.chats, disk.lists.B?.chats]).toEqual([['synced'], undefined])
})

test('the list of a document that was closed is released from memory', async () => {
  setFlagsFromString('--expose-gc')
  // The flag takes effect only for contexts created after it is set, so the function comes from a
  // new one.
  const collectGarbage = runInNewContext('gc')
  const loaded: WeakRef<string[]>[] = []
  const load = async () => {
    const list = ['note']
    // A weak reference does not keep the list alive, so it shows whether anything else still does.
    loaded.push(new WeakRef(list))
    return list
  }
  const source = { name: 'annotations', initial: [], load, save: async () => {} }
  for (let count = 0; count < 3; count++) session.close(await session.open<string[]>(source))
  const countKept = () => {
    collectGarbage()
    return loaded.filter((list) => list.deref()).length
  }
  // Polled, because a collection need not free a list at the first attempt.
  await expect.poll(countKept).toBe(0)
})

test('a failed change is sent again by a flush, and counts as in danger until then', async () => {
  disk.broken.add('files')
  await session.change(files, add('a3')).catch(() => {})
  // The flush resolves even though the save fails again. The failure shows only in `isInDanger`.
  await session.flush()
  expect(session.isInDanger).toBe(true)
  disk.broken.clear()
  await session.flush()
  expect([session.isInDanger, disk.lists.A?.files]).toEqual([false, ['a3', 'a1', 'a2']])
})

test('a failed change is sent again after a while', async () => {
  // Only `setTimeout` is replaced. The disk waits with `setImmediate`, which has to go on working.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  disk.broken.add('files')
  await session.change(files, add('a3')).catch(() => {})
  disk.broken.clear()
  vi.runOnlyPendingTimers()
  // Running the timer only starts the save. Its promise is found in `pendingSaves`.
  await Promise.all(files.pendingSaves)
  expect(disk.lists.A?.files).toEqual(['a3', 'a1', 'a2'])
})

test('changes are not sent to another workspace to which the host has switched itself', async () => {
  session.list({
    name: 'current',
    initial: '',
    // The value of this list is the name of the workspace itself, and `workspaceOf` returns it
    // unchanged. From it the session learns where the host is.
    load: async () => disk.current,
    save: vi.fn(),
    workspaceOf: String,
  })
  await session.reload()
  disk.broken.add('files')
  await session.change(files, add('a3')).catch(() => {})
  disk.broken.clear()
  // The host switches without `leave` or `enter`. The unsaved a3 belongs to A, so the reload has
  // to drop it instead of sending it to B.
  disk.current = 'B'
  await session.reload()
  await session.flush()
  expect([files.value, disk.lists.B?.files]).toEqual([['b1'], ['b1']])
})

describe('moves between lists', () => {
  let trash: WorkspaceList<string[]>
  /** Like the host, it stores both lists or none. */
  const saveTogether = vi.fn<SaveTogether>(async (values) => {
    await Promise.resolve()
    if (disk.broken.has('move')) throw new Error('The disk is full')
    // Any list other than the trash is stored as `files`, which suffices because the moves here
    // use only these two.
    for (const [list, value] of values) await disk.save(list === trash ? 'trash' : 'files', value as string[])
  })
  const move = (record: string, from: WorkspaceList<string[]>, to: WorkspaceList<string[]>) =>
    session.move([moveStep(to, add(record)), moveStep(from, without(record))], saveTogether)

  beforeEach(async () => {
    // The mock is shared by the tests of this group, and one of them counts its calls.
    saveTogether.mockClear()
    trash = session.list<string[]>({
      name: 'trash',
      initial: [],
      load: () => disk.load('trash'),
      save: (list) => disk.save('trash', list),
    })
    // The trash was registered after the workspace had been entered, and only a loaded list
    // accepts changes.
    await session.reload()
  })

  test('a move is one save', async () => {
    await move('a1', files, trash)
    expect(disk.lists.A).toMatchObject({ files: ['a2'], trash: ['a1'] })
    expect(saveTogether).toHaveBeenCalledTimes(1)
  })

  test('a record that is moved back before the first move could be stored stays where it was put last', async () => {
    disk.broken.add('move')
    // All three are made before the first has failed, so each builds on the one before: a1 goes to
    // the trash and comes back, then a2 goes.
    const moves = [move('a1', files, trash), move('a1', trash, files), move('a2', files, trash)]
    expect((await Promise.allSettled(moves)).map(({ status }) => status)).toEqual(Array(3).fill('rejected'))
    disk.broken.clear()
    await session.flush()
    expect(disk.lists.A).toMatchObject({ files: ['a1'], trash: ['a2'] })
    // Reads both lists again, to show that the window did not merely look right.
    await session.reload()
    expect([files.value, trash.value]).toEqual([['a1'], ['a2']])
  })

  test('while a move is not stored, no other change stores one of its lists alone', async () => {
    disk.broken.add('move')
    await move('a1', files, trash).catch(() => {})
    await session.change(files, add('a3')).catch(() => {})
    await session.change(trash, add('b')).catch(() => {})
    // Storing `files` alone would remove a1 from the disk before the trash has it. The disk has no
    // `trash` entry at all, so nothing was written.
    expect(disk.lists.A).toEqual({ files: ['a1', 'a2'], tags: ['red'] })
    disk.broken.clear()
    // The next change also sends everything that waited: the move, a3 and b.
    await session.change(files, add('a4'))
    expect(disk.lists.A).toMatchObject({ files: ['a4', 'a3', 'a2'], trash: ['b', 'a1'] })
    expect(session.failed).toEqual([])
  })

  test('a record that the host has stored itself is not lost when its list is saved with another one', async () => {
    disk.delay = 2
    const moving = move('a1', files, trash)
    // One turn lets the move begin, and the delay of 2 keeps it unfinished while the next change
    // is made.
    await new Promise(setImmediate)
    const changing = session.change(files, add('a3'))
    await moving
    await session.adopt(trash, add('stored by the host'))
    await changing
    expect(disk.lists.A?.trash).toEqual(['stored by the host', 'a1'])
  })

  test('a move that was made during a reload is applied to the new lists', async () => {
    const reloading = session.reload()
    const moving = move('a1', files, trash)
    const change = session.change(files, add('a3'))
    await Promise.all([reloading, moving, change])
    expect(disk.lists.A).toMatchObject({ files: ['a3', 'a2'], trash: ['a1'] })
  })

  test('an unsaved move is dropped from both lists when one of them can no longer be loaded', async () => {
    disk.broken.add('move')
    await move('a1', files, trash).catch(() => {})
    disk.broken.add('trash')
    await session.reload()
    // The move is undone in the list that did load. Half a move would leave a1 in neither list.
    expect(files.value).toEqual(['a1', 'a2'])
    disk.broken.clear()
    await session.reload()
    await session.flush()
    // The dropped move does not come back once both lists can be loaded and saved again.
    expect([files.value, trash.value, disk.lists.A?.files]).toEqual([['a1', 'a2'], [], ['a1', 'a2']])
  })
})
