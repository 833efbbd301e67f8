// Every change of a workspace's data goes through the session: documents, folders, tags, notes, chats and tasks.
//
// The window sends whole lists, and the host writes them into whatever workspace is current when they arrive. Therefore
// a list is sent only while the window shows the workspace that the list was loaded from: not before it has loaded,
// not if loading failed, and not between leaving one workspace and having loaded the next.

import { noop } from 'es-toolkit'
import { observable, runInAction } from 'mobx'
import { CodedError } from '../../base/errors/coded-error'
import { AfterPaint } from './after-paint'
import { isSavedWithOthers, type SaveTogether } from './list-move'
import {
  type Change,
  type ListSource,
  markHandled,
  notLoaded,
  type Save,
  WorkspaceList,
} from './workspace-list'

export type { WorkspaceList }

/** A part of the window that saves or loads data of its own, or runs jobs. All of its functions are optional. */
interface SessionPart {
  /** Saves pending changes at once. */
  flush?(): unknown
  /** Called after the lists of the workspace have been loaded. */
  reload?(): unknown
  /** Ends running work for this workspace, before it is saved for the last time or, if `isDiscarded`, deleted. */
  leave?(isDiscarded: boolean): void
  /** Throws if the part holds text that can't be saved any more. The workspace then stays open until the user has kept it. */
  refuseToLeave?(): void
  /** Whether the part holds changes that could not be saved, or does work that would be lost with the window. */
  isInDanger?(): boolean
  /** Whether long jobs are waiting or running. The user is asked before he ends them by leaving the workspace or the window. */
  hasJobs?(): boolean
  /** Whether jobs go on for a workspace that was left. They end only with the window. */
  hasJobsElsewhere?(): boolean
  cancelJobs?(): void
  /**
   * Ends running work for documents that were moved to the trash or, if `areErased`, deleted for good. Work that the user
   * can still follow and stop goes on for documents in the trash.
   */
  endWorkFor?(fileIds: readonly string[], areErased: boolean): void
}

/** What a move changes in one of its lists. */
export interface MoveStep {
  list: WorkspaceList<unknown>
  apply(records: unknown): unknown
}

export const moveStep = <T>(list: WorkspaceList<T>, apply: (records: T) => T): MoveStep => ({
  list: list as WorkspaceList<unknown>,
  apply,
})

/** `flush` runs again when changes were made while it waited, but not for ever. */
const MAX_FLUSH_ROUNDS = 5
/** Changes that could not be saved are sent again after this time, when a full disk may have room. */
const RETRY_DELAY_MS = 10_000

export class WorkspaceSession {
  readonly #lists = observable.array<WorkspaceList<unknown>>([], { deep: false })
  /** Lists of single documents; they are dropped when the workspace is left. */
  readonly #documentLists = new Set<WorkspaceList<unknown>>()
  readonly #parts = new Set<SessionPart>()
  /** While the lists are loaded or the host rewrites them, changes are shown and kept, but not sent. */
  #isSendingPaused = false
  #activeHostWrites = 0
  /** How many calls of `leave` still wait for their `enter`. A second switch may begin before the first has ended. */
  #pendingSwitches = 0
  #changeCount = 0
  /** The latest load. The results of an earlier one that still runs are ignored. */
  #loading: Promise<void> | undefined
  /**
   * Ends when no list is being read. A load waits for it, so that the host always knows which version the window has. It
   * resolves to nothing, or all lists would stay in memory.
   */
  #reading: Promise<void> | undefined
  /** The workspace from which the lists were loaded. */
  #workspace: string | undefined
  #retryTimer: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly painted: Pick<AfterPaint, 'next' | 'skip'> = new AfterPaint()) {}

  /** Adds a list that the host keeps for each workspace. */
  list<T>(source: ListSource<T>): WorkspaceList<T> {
    const list = new WorkspaceList(source, this.painted)
    runInAction(() => this.#lists.push(list as WorkspaceList<unknown>))
    return list
  }

  /** Adds and loads a list that the host keeps for one document. It is dropped when the workspace is left. */
  async open<T>(source: ListSource<T>): Promise<WorkspaceList<T>> {
    const list = this.list(source)
    this.#documentLists.add(list as WorkspaceList<unknown>)
    try {
      await this.#loading // a load that began earlier does not include this list
      const reading = source.load()
      this.#reading = Promise.allSettled([this.#reading, reading]).then(noop)
      const value = await reading
      if (!this.#documentLists.has(list as WorkspaceList<unknown>)) throw new CodedError('workspaceLeft', {})
      if (!list.isOpen) runInAction(() => list.applyLoad({ status: 'fulfilled', value }))
      return list
    } catch (error) {
      this.#drop([list as WorkspaceList<unknown>])
      throw error
    }
  }

  /** Drops a list that `open` has returned. Changes that are not stored yet are lost. */
  close<T>(list: WorkspaceList<T>) {
    this.#drop([list as WorkspaceList<unknown>])
  }

  /** Returns a function that removes the part. */
  register(part: SessionPart): () => void {
    this.#parts.add(part)
    return () => {
      this.#parts.delete(part)
    }
  }

  /**
   * Shows the change at once and sends the whole list. Resolves when the host has stored it. `apply` may run again on a
   * newly loaded list, so it must find records by their ids and have no side effects. `toBase` is for a change of an
   * older version than the list has: it puts that version back, so that the host keeps what the change replaces.
   */
  change<T>(
    list: WorkspaceList<T>,
    apply: (list: T) => T,
    save: Save<T> = list.source.save,
    toBase?: Change<T>['toBase'],
  ): Promise<void> {
    if (!list.isOpen) {
      const error = notLoaded(list)
      console.warn(error.message)
      return markHandled(Promise.reject(error))
    }
    return this.#applyAndSend(list, apply, save, { toBase })
  }

  /**
   * Moves records between lists. The window shows the result at once, and `save` stores all lists as one step.
   */
  async move(steps: readonly MoveStep[], save: SaveTogether): Promise<void> {
    const lists = steps.map(({ list }) => list)
    let failure: Error | undefined
    const requireLists = () => {
      const closed = lists.find((list) => !list.isOpen)
      if (closed) failure ??= notLoaded(closed)
      if (failure) throw failure
    }
    requireLists()
    const saves = steps.map(({ list, apply }) => {
      // When a reload can't open all of the lists, the move is dropped from each of them.
      const applyIfOpen = (records: unknown) => {
        requireLists()
        return apply(records)
      }
      return this.#applyAndSend(list, applyIfOpen, list.source.save, { move: { lists, save } })
    })
    await Promise.all(saves)
  }

  /**
   * Shows a change that the host has already stored itself. A list that is being saved or loaded meanwhile may lack the
   * change and undo it on the disk. Only in that case the list is sent again, and the promise waits for that.
   */
  adopt<T>(list: WorkspaceList<T>, apply: (list: T) => T): Promise<void> {
    const isBeingLoaded = this.#isSendingPaused && !this.#pendingSwitches
    if (!list.isOpen && !isBeingLoaded) return Promise.resolve() // the next load includes the change
    if (isBeingLoaded || list.isUnsaved || list.pendingSaves.size || isSavedWithOthers(list))
      return this.#applyAndSend(list, apply, list.source.save)
    list.show(apply(list.value))
    return Promise.resolve()
  }

  /**
   * Saves all pending changes, also those that failed before. Rejects when a part fails; lists that fail stay unsaved.
   */
  async flush() {
    this.#resendFailed()
    for (let round = 0, before = -1; round < MAX_FLUSH_ROUNDS && before !== this.#changeCount; round++) {
      before = this.#changeCount
      const flushes = [...this.#parts].map((part) => part.flush?.())
      this.painted.skip() // the window may be closing
      await Promise.all(flushes)
      this.painted.skip()
      await this.#loading // changes are not sent before it ends
      await this.#waitForSaves()
    }
  }

  /**
   * Saves and closes the lists, before another workspace becomes current on the host. Rejects when something could not
   * be saved, and the workspace stays open. `discard` closes the lists without saving, as for a workspace that is
   * deleted. After it has resolved `enter` must follow, also when the host refuses the switch.
   */
  async leave({ discard = false } = {}) {
    this.#refuseWhileHostWrites()
    for (const part of this.#parts) part.leave?.(discard)
    if (!discard && this.#lists.some((list) => list.isOpen || list.isUnsaved)) {
      await this.flush()
      const unsaved = this.#lists.find((list) => list.isUnsaved)
      if (unsaved)
        throw new CodedError(
          'workspaceNotSaved',
          {},
          { message: `"${unsaved.source.name}" could not be saved`, detail: unsaved.failure },
        )
      for (const part of this.#parts) part.refuseToLeave?.()
    }
    this.#refuseWhileHostWrites() // a write may have begun during the flush
    this.#pendingSwitches++
    this.#loading = undefined
    // The next workspace doesn't wait for the drive of this one. If the user returns, the host ignores reads that end late.
    this.#reading = undefined
    this.#closeLists()
  }

  /** Loads the lists of the workspace that is current on the host after `leave`. */
  enter(): Promise<void> {
    this.#pendingSwitches = Math.max(0, this.#pendingSwitches - 1)
    return this.reload()
  }

  /**
   * Loads all lists again, because the host has changed them or one of them failed. A list that cannot be loaded
   * doesn't affect the others. Changes that are not stored yet are applied to the new lists and sent.
   */
  async reload() {
    if (this.#pendingSwitches) return // a workspace is being left; `enter` will load the next one
    const loading: Promise<void> = this.#load(() => loading === this.#loading)
    this.#loading = loading
    await loading
  }

  /**
   * Runs `work` in which the host rewrites the lists of this workspace, as a sync or an import does. Changes made
   * meanwhile are sent after the lists have been reloaded.
   */
  async whileHostWrites<T>(work: () => Promise<T>): Promise<T> {
    await this.flush()
    if (this.#pendingSwitches) throw new CodedError('workspaceLeft', {})
    this.#isSendingPaused = true
    this.#activeHostWrites++
    try {
      await this.#waitForSaves() // changes made since the flush may still wait for the next frame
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

  /** Whether changes that are not saved, or running work, would be lost if the window closed. */
  get isInDanger(): boolean {
    // Unsaved changes that are not sent yet wait for the lists to be loaded, which can take long on a network drive.
    const atRisk = this.#isSendingPaused ? this.#lists : this.failed
    return atRisk.some((list) => list.isUnsaved) || [...this.#parts].some((part) => part.isInDanger?.())
  }

  get hasJobs(): boolean {
    return [...this.#parts].some((part) => part.hasJobs?.())
  }

  /** Whether closing the window would end jobs, of whichever workspace. */
  get hasJobsAnywhere(): boolean {
    return this.hasJobs || [...this.#parts].some((part) => part.hasJobsElsewhere?.())
  }

  cancelJobs() {
    for (const part of this.#parts) part.cancelJobs?.()
  }

  endWorkFor(fileIds: readonly string[], areErased: boolean) {
    if (fileIds.length) for (const part of this.#parts) part.endWorkFor?.(fileIds, areErased)
  }

  #applyAndSend<T>(
    list: WorkspaceList<T>,
    apply: (list: T) => T,
    save: Save<T>,
    more: Pick<Change<T>, 'move' | 'toBase'> = {},
  ) {
    this.#changeCount++
    const saving = new Promise<void>((resolve) => {
      const change: Change<T> = { ...more, apply, save, settle: resolve }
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
    }, RETRY_DELAY_MS)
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
    // No save may run during the load, or it would be unknown whether a loaded list includes its change.
    this.#isSendingPaused = true
    await this.#waitForSaves()
    await this.#reading
    if (!isCurrent()) return this.#loading
    const lists = [...this.#lists]
    const reading = Promise.allSettled(lists.map((list) => list.source.load()))
    this.#reading = reading.then(noop)
    const loads = await reading
    if (!isCurrent()) return this.#loading

    // In one step, so that no screen ever sees the folders of one workspace with the documents of another.
    runInAction(() => {
      this.#checkWorkspace(lists, loads)
      // A move needs all of its lists, so each must know of the others whether they are there.
      for (const [index, list] of lists.entries()) list.isOpen = loads[index]?.status === 'fulfilled'
      for (const [index, list] of lists.entries()) {
        const load = loads[index]
        if (load && this.#lists.includes(list)) list.applyLoad(load)
      }
    })
    this.#isSendingPaused = this.#activeHostWrites > 0
    if (!this.#isSendingPaused) for (const list of lists) list.sendUnsaved()
    await this.#reloadParts()
  }

  /** Closes the lists if the host has switched to another workspace itself: their changes must not be sent there. */
  #checkWorkspace(lists: WorkspaceList<unknown>[], loads: PromiseSettledResult<unknown>[]) {
    for (const [index, load] of loads.entries()) {
      const workspace = load.status === 'fulfilled' && lists[index]?.source.workspaceOf?.(load.value)
      if (!workspace) continue
      if (this.#workspace && workspace !== this.#workspace) this.#closeLists()
      this.#workspace = workspace
    }
  }

  /** A part that fails must stop neither the others nor the load. */
  async #reloadParts() {
    const reloads = await Promise.allSettled([...this.#parts].map(async (part) => part.reload?.()))
    for (const reload of reloads)
      if (reload.status === 'rejected') console.error('Reload failed:', reload.reason)
  }

  /** Resolves when no save is running. */
  async #waitForSaves() {
    const pendingSaves = () => this.#lists.flatMap((list) => [...list.pendingSaves])
    for (let saves = pendingSaves(); saves.length; saves = pendingSaves()) await Promise.allSettled(saves)
  }
}

export const session = new WorkspaceSession()
