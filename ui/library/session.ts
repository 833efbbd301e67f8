// The only way in which the window changes what belongs to a workspace: documents, folders, tags, notes, chats, tasks.
//
// The window sends whole lists, and the host writes them into whatever workspace is current when they arrive. Therefore
// a list goes out only while the window shows the workspace that the list was loaded from: not before it has loaded,
// not if loading failed, and not between leaving one workspace and having loaded the next.

import { observable, runInAction } from 'mobx'
import { CodedError } from '../../base/errors/coded-error'
import { AfterPaint } from './after-paint'
import type { Addition, Removal } from './list-move'
import {
  type Change,
  type ListSource,
  markHandled,
  notLoaded,
  type Save,
  WorkspaceList,
} from './workspace-list'

export type { WorkspaceList }

/** What has timers, editors or loads of its own. It may do without either. */
interface SessionPart {
  /** Hands over at once what waits to be saved. */
  flush?(): unknown
  /** Called when the lists of the workspace are there. */
  reload?(): unknown
  /** Ends what works for this workspace, before it is saved for the last time. */
  leave?(): void
  /** Whether it holds something that could not be saved. */
  isInDanger?(): boolean
  /** Whether long work waits or runs, about which the user is asked before going to another workspace. */
  hasJobs?(): boolean
  cancelJobs?(): void
}

/** Rounds of `flush`; an editor may save while others are being waited for, but not for ever. */
const FLUSH_ROUNDS = 5
/** Changes that could not be saved are sent again: the disk may have room by then. */
const RETRY_MS = 10_000

export class WorkspaceSession {
  readonly #lists = observable.array<WorkspaceList<unknown>>([], { deep: false })
  /** Lists of single documents; they are dropped when the workspace is left. */
  readonly #documentLists = new Set<WorkspaceList<unknown>>()
  readonly #parts = new Set<SessionPart>()
  /** Changes are shown and kept, but not sent: the lists are being loaded, or the host rewrites them. */
  #isSendingPaused = false
  #activeHostWrites = 0
  /** Workspaces that were left without one being entered yet; a second switch may overtake the first. */
  #pendingSwitches = 0
  #changeCount = 0
  /** The load that counts; an earlier one that is still under way is forgotten. */
  #loading: Promise<void> | undefined
  /** The workspace from which the lists were loaded. */
  #workspace: string | undefined
  #retryTimer: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly painted: Pick<AfterPaint, 'next' | 'skip'> = new AfterPaint()) {}

  /** A list that the host keeps for each workspace. */
  list<T>(source: ListSource<T>): WorkspaceList<T> {
    const list = new WorkspaceList(source, this.painted)
    runInAction(() => this.#lists.push(list as WorkspaceList<unknown>))
    return list
  }

  /** A list that the host keeps for one document of the workspace, loaded now. It is gone when the workspace is left. */
  async open<T>(source: ListSource<T>): Promise<WorkspaceList<T>> {
    const list = this.list(source)
    this.#documentLists.add(list as WorkspaceList<unknown>)
    try {
      await this.#loading // which may have begun without this list
      const value = await source.load()
      if (!this.#documentLists.has(list as WorkspaceList<unknown>)) throw new CodedError('workspaceLeft', {})
      if (!list.isOpen) runInAction(() => list.applyLoad({ status: 'fulfilled', value }))
      return list
    } catch (error) {
      this.#drop([list as WorkspaceList<unknown>])
      throw error
    }
  }

  /** Forgets a list that `open` has returned. What it has not stored is lost. */
  close<T>(list: WorkspaceList<T>) {
    this.#drop([list as WorkspaceList<unknown>])
  }

  /** Returns a function that takes the part out again. */
  register(part: SessionPart): () => void {
    this.#parts.add(part)
    return () => {
      this.#parts.delete(part)
    }
  }

  /**
   * Shows the change at once and sends the whole list. Resolves when the host has stored it. `apply` may run again on
   * a freshly loaded list, so it finds records by their ids and changes nothing outside.
   */
  change<T>(list: WorkspaceList<T>, apply: (list: T) => T, save: Save<T> = list.source.save): Promise<void> {
    if (!list.isOpen) {
      const error = notLoaded(list)
      console.warn(error.message)
      return markHandled(Promise.reject(error))
    }
    return this.#applyAndSend(list, apply, save)
  }

  /**
   * Moves records between lists. All of it shows at once, but on the disk the records stay in the lists that they leave
   * until the receiving ones are stored: a crash in between leaves them in both, never in neither.
   */
  async move(additions: [Addition, ...Addition[]], removals: Removal[]): Promise<void> {
    const closed = [...additions, ...removals].find(({ list }) => !list.isOpen)?.list
    if (closed) throw notLoaded(closed)
    const releases = removals.map(({ list, apply, addBack }) => {
      list.apply({ apply, save: list.source.save, settle() {} })
      return list.retain(addBack)
    })
    let removing: Promise<void>[] = []
    let unstoredCount = additions.length
    const onStored = () => {
      if (--unstoredCount) return
      for (const release of releases) release()
      // Once more: a list that was loaded meanwhile has them again.
      removing = removals.map(({ list, apply }) => this.change(list, apply))
    }
    await Promise.all(
      additions.map(({ list, apply }) => this.#applyAndSend(list, apply, list.source.save, onStored)),
    )
    await Promise.all(removing)
  }

  /**
   * Shows what the host has already stored by itself. A list that was on its way meanwhile lacks it and would take it
   * off the disk again, and so may a list that is being loaded; only then it is sent once more, and the
   * promise waits for that.
   */
  adopt<T>(list: WorkspaceList<T>, apply: (list: T) => T): Promise<void> {
    const isBeingLoaded = this.#isSendingPaused && !this.#pendingSwitches
    if (!list.isOpen && !isBeingLoaded) return Promise.resolve() // the next load finds it on the disk
    if (isBeingLoaded || list.isUnsaved || list.pendingSaves.size)
      return this.#applyAndSend(list, apply, list.source.save)
    list.show(apply(list.value))
    return Promise.resolve()
  }

  /** Saves everything that waits for it. What has failed is tried again. Throws when a part fails; lists that fail stay unsaved. */
  async flush() {
    this.#resendFailed()
    for (let round = 0, before = -1; round < FLUSH_ROUNDS && before !== this.#changeCount; round++) {
      before = this.#changeCount
      const flushes = [...this.#parts].map((part) => part.flush?.())
      this.painted.skip() // the window may be closing
      await Promise.all(flushes)
      this.painted.skip()
      await this.#loading // changes wait for it
      await this.#waitForSaves()
    }
  }

  /**
   * Before another workspace becomes current on the host. Fails when something could not be saved, and the workspace
   * stays open; with `discard` that is lost, as when the workspace itself is deleted. Else `enter` must follow, also
   * when the host refused.
   */
  async leave({ discard = false } = {}) {
    this.#refuseWhileHostWrites()
    for (const part of this.#parts) part.leave?.()
    if (!discard && this.#lists.some((list) => list.isOpen || list.isUnsaved)) {
      await this.flush()
      const unsaved = this.#lists.find((list) => list.isUnsaved)
      if (unsaved)
        throw new CodedError(
          'workspaceNotSaved',
          {},
          { message: `"${unsaved.source.name}" could not be saved`, detail: unsaved.failure },
        )
    }
    this.#refuseWhileHostWrites() // which may have begun meanwhile
    this.#pendingSwitches++
    this.#loading = undefined
    this.#closeLists()
  }

  /** At the start, and after `leave`: loads the lists of the workspace that is now current on the host. */
  enter(): Promise<void> {
    this.#pendingSwitches = Math.max(0, this.#pendingSwitches - 1)
    return this.reload()
  }

  /**
   * Loads all lists anew, each on its own, because the host has changed them or one of them failed. Changes that the
   * host has not stored yet are then made on the fresh lists and sent.
   */
  async reload() {
    if (this.#pendingSwitches) return // a workspace is being left; `enter` loads what comes next
    const loading: Promise<void> = this.#load(() => loading === this.#loading)
    this.#loading = loading
    await loading
  }

  /** While the host itself rewrites the lists of this workspace: a sync, an import. Ends with `reload`. */
  async whileHostWrites<T>(work: () => Promise<T>): Promise<T> {
    await this.flush()
    if (this.#pendingSwitches) throw new CodedError('workspaceLeft', {})
    this.#isSendingPaused = true
    this.#activeHostWrites++
    try {
      await this.#waitForSaves() // what was changed since still waits for the screen
      return await work()
    } finally {
      this.#activeHostWrites--
      await this.reload()
    }
  }

  /** Lists that could not be loaded or saved. `reload` tries both again. */
  get failed(): readonly WorkspaceList<unknown>[] {
    return this.#lists.filter((list) => list.failure)
  }

  /** Whether something could not be saved, and would be lost with the window. */
  get isInDanger(): boolean {
    return this.failed.some((list) => list.isUnsaved) || [...this.#parts].some((part) => part.isInDanger?.())
  }

  get hasJobs(): boolean {
    return [...this.#parts].some((part) => part.hasJobs?.())
  }

  cancelJobs() {
    for (const part of this.#parts) part.cancelJobs?.()
  }

  #applyAndSend<T>(list: WorkspaceList<T>, apply: (list: T) => T, save: Save<T>, onStored?: () => void) {
    this.#changeCount++
    const saving = new Promise<void>((resolve) => {
      const change: Change<T> = { apply, save, settle: resolve, onStored }
      list.apply(change)
      if (!this.#isSendingPaused) list.send(change)
    })
    saving.catch(() => this.#retryLater())
    return saving
  }

  #retryLater() {
    this.#retryTimer ??= setTimeout(() => {
      this.#retryTimer = undefined
      if (!this.#lists.some((list) => list.isUnsaved)) return
      this.#resendFailed()
      this.#retryLater()
    }, RETRY_MS)
  }

  #resendFailed() {
    if (this.#isSendingPaused) return
    for (const list of this.failed) if (!list.pendingSaves.size) list.sendUnsaved()
  }

  #closeLists() {
    this.#workspace = undefined
    for (const list of this.#lists) list.close()
    this.#drop([...this.#documentLists])
  }

  #drop(lists: WorkspaceList<unknown>[]) {
    runInAction(() => {
      for (const list of lists) {
        this.#lists.remove(list)
        this.#documentLists.delete(list)
      }
    })
  }

  #refuseWhileHostWrites() {
    if (this.#activeHostWrites)
      throw new CodedError(
        'libraryBusy',
        {},
        { message: 'The workspace is being synchronised and cannot be left now' },
      )
  }

  async #load(isCurrent: () => boolean) {
    // A fresh list must either hold a change or not; so nothing is under way while it is read.
    this.#isSendingPaused = true
    await this.#waitForSaves()
    const lists = [...this.#lists]
    const loads = await Promise.allSettled(lists.map((list) => list.source.load()))
    if (!isCurrent()) return this.#loading

    // In one step, so that no screen ever sees the folders of one workspace with the documents of another.
    runInAction(() => {
      this.#noteWorkspace(lists, loads)
      for (const [index, list] of lists.entries()) {
        const load = loads[index]
        if (load && this.#lists.includes(list)) list.applyLoad(load)
      }
    })
    this.#isSendingPaused = this.#activeHostWrites > 0
    if (!this.#isSendingPaused) for (const list of lists) list.sendUnsaved()
    await this.#reloadParts()
  }

  /** When the host has made another workspace current by itself, the changes of the earlier one must not go there. */
  #noteWorkspace(lists: WorkspaceList<unknown>[], loads: PromiseSettledResult<unknown>[]) {
    for (const [index, load] of loads.entries()) {
      const workspace = load.status === 'fulfilled' && lists[index]?.source.workspaceOf?.(load.value)
      if (!workspace) continue
      if (this.#workspace && workspace !== this.#workspace) this.#closeLists()
      this.#workspace = workspace
    }
  }

  /** One part that fails must keep neither the others nor the window from going on. */
  async #reloadParts() {
    const reloads = await Promise.allSettled([...this.#parts].map(async (part) => part.reload?.()))
    for (const reload of reloads)
      if (reload.status === 'rejected') console.error('Reload failed:', reload.reason)
  }

  /** Until no list is on its way to the host. */
  async #waitForSaves() {
    const pendingSaves = () => this.#lists.flatMap((list) => [...list.pendingSaves])
    for (let saves = pendingSaves(); saves.length; saves = pendingSaves()) await Promise.allSettled(saves)
  }
}

export const session = new WorkspaceSession()
