// One list of the current workspace, as screens show it, with the changes that the host has not stored yet.

import { makeObservable, observableRef, runInAction } from 'mobx'
import { CodedError } from '../../base/errors/coded-error'
import { toError } from '../../base/values'
import type { AfterPaint } from './after-paint'
import { type ListMove, saveLinkedLists } from './list-move'

export interface ListSource<T> {
  /** Used in log messages. */
  name: string
  /** Shown until the list has loaded, and when it cannot be loaded after a switch of the workspace. */
  initial: T
  load(): Promise<T>
  save: Save<T>
  /** Returns the workspace from which the host has loaded its lists. Only the list of workspaces contains it. */
  workspaceOf?(list: T): string | undefined
}

/**
 * `base` is the version on which the changes were made, if the list has been loaded again since then. Lists with texts
 * pass it to the host, which then merges them. Otherwise an older text would silently replace the one that was loaded.
 */
export type Save<T> = (list: T, base?: T) => Promise<unknown>

export interface Change<T> {
  apply(list: T): T
  save: Save<T>
  /** Puts the version into the list on which this change was made, if the list has a newer one. */
  toBase?(list: T): T
  /** Called with the promise of the first attempt to save, which may begin later. Further calls have no effect. */
  settle(saving: Promise<void>): void
  /** The move that this change is a part of. */
  move?: ListMove
}

/** Screens read `value`, which is observable and always replaced as a whole. Only the session changes it. */
export class WorkspaceList<T> {
  value: T
  /** Why the list could not be loaded, or the last change not be saved. */
  failure: Error | undefined = undefined
  /** Whether the list was loaded from the workspace that the window shows. */
  isOpen = false
  readonly pendingSaves = new Set<Promise<void>>()
  /** Changes that the host has not stored, oldest first. */
  #unsaved: Change<T>[] = []
  #isOfLeftWorkspace = false
  /** Grows when the workspace is left, so that a save that still waits is not sent for another workspace. */
  #generation = 0
  /** The save that waits for the next frame. Changes that are made until then are sent together. */
  #nextSave: Promise<unknown> | undefined
  /** The value to send next. Changes that are made while the list is being loaded are not part of it. */
  valueToSend: T
  /** The newest change in `valueToSend`. Undefined when nothing was sent since the list was loaded. */
  lastSent: Change<T> | undefined
  /** The stored version on which the unsaved changes were made. Undefined until the list is loaded. */
  #base: T | undefined
  /** Whether the host has read a newer version than `#base`, which the next save must therefore name. */
  #isBaseOutdated = false

  constructor(
    readonly source: ListSource<T>,
    private readonly painted: Pick<AfterPaint, 'next'>,
  ) {
    this.value = source.initial
    this.valueToSend = source.initial
    makeObservable(this, { value: observableRef, failure: observableRef, isOpen: observableRef })
  }

  get isUnsaved() {
    return this.#unsaved.length > 0
  }

  /** The moves in `valueToSend` that are not stored, oldest first. */
  get sentMoves(): ListMove[] {
    const sent = this.lastSent ? this.#unsaved.slice(0, this.#unsaved.indexOf(this.lastSent) + 1) : []
    return sent.flatMap(({ move }) => move ?? [])
  }

  show(value: T) {
    runInAction(() => {
      this.value = value
    })
  }

  apply(change: Change<T>) {
    if (this.isOpen) {
      if (!this.isUnsaved) {
        this.#base = this.value
        this.#isBaseOutdated = false
      }
      if (change.toBase && this.#base) {
        this.#base = change.toBase(this.#base)
        this.#isBaseOutdated = true
      }
      this.show(change.apply(this.value))
    }
    this.#unsaved.push(change)
  }

  send(change: Change<T>) {
    const sending = this.#send(change).finally(() => this.pendingSaves.delete(sending))
    this.pendingSaves.add(sending)
    change.settle(markHandled(sending))
  }

  sendUnsaved() {
    if (this.isOpen) for (const change of [...this.#unsaved]) this.send(change)
  }

  applyLoad(load: PromiseSettledResult<T>) {
    this.isOpen = load.status === 'fulfilled'
    this.lastSent = undefined
    if (load.status === 'fulfilled') {
      this.failure = undefined
      this.value = this.#replayUnsaved(load.value)
      this.#isBaseOutdated = this.isUnsaved && this.#base !== undefined
      if (!this.#isBaseOutdated) this.#base = load.value
    } else {
      this.failure = toError(load.reason)
      if (this.#isOfLeftWorkspace) this.value = this.source.initial
      this.#settleUnsaved(this.failure)
      console.error(`"${this.source.name}" could not be loaded:`, load.reason)
    }
    this.#isOfLeftWorkspace = false
  }

  /** Applies the unsaved changes to a newly loaded list. A change that no longer fits is dropped. */
  #replayUnsaved(list: T): T {
    let changed = list
    this.#unsaved = this.#unsaved.filter((change) => {
      try {
        changed = change.apply(changed)
        return true
      } catch (error) {
        console.error(`A change of "${this.source.name}" does not fit the list any more:`, error)
        change.settle(markHandled(Promise.reject(toError(error))))
        return false
      }
    })
    return changed
  }

  close() {
    runInAction(() => {
      this.isOpen = false
      this.failure = undefined
    })
    this.#isOfLeftWorkspace = true
    this.#generation++
    this.#nextSave = undefined
    this.lastSent = undefined
    this.#base = undefined
    this.#isBaseOutdated = false
    this.#settleUnsaved(
      new CodedError(
        'workspaceLeft',
        {},
        { message: `The workspace was left before "${this.source.name}" was saved` },
      ),
    )
    this.#unsaved = []
  }

  /** Rejects the promises of changes that were never sent. Those that were sent are settled already. */
  #settleUnsaved(failure: Error) {
    for (const change of this.#unsaved) change.settle(markHandled(Promise.reject(failure)))
  }

  async #send(change: Change<T>) {
    try {
      await this.#save(change.save)
    } catch (error) {
      // If a newer list has been stored meanwhile, it included this change.
      if (this.#unsaved.includes(change)) this.#fail(toError(error))
      throw error
    }
    this.markStored(change)
  }

  /** The stored list included all changes up to this one. */
  markStored(change: Change<T> | undefined) {
    if (change) this.#unsaved.splice(0, this.#unsaved.indexOf(change) + 1)
    if (!this.isUnsaved) this.#fail(undefined)
  }

  #save(save: Save<T>): Promise<unknown> {
    this.valueToSend = this.value
    this.lastSent = this.#unsaved.at(-1)
    if (save !== this.source.save) return this.#saveAfterPaint(save)
    this.#nextSave ??= this.#saveAfterPaint(save)
    return this.#nextSave
  }

  async #saveAfterPaint(save: Save<T>) {
    const generation = this.#generation
    await this.painted.next()
    if (generation !== this.#generation) {
      const message = `The workspace was left before "${this.source.name}" was sent`
      throw new CodedError('workspaceLeft', {}, { message })
    }
    const isWholeSave = save === this.source.save
    if (isWholeSave) this.#nextSave = undefined
    const isStored = await saveLinkedLists(this)
    if (!isStored || !isWholeSave) await this.#saveWithBase(save, this.valueToSend)
  }

  async #saveWithBase(save: Save<T>, list: T) {
    const base = this.#isBaseOutdated ? this.#base : undefined
    this.#isBaseOutdated = false // The host remembers it for the saves that follow before this one has ended.
    try {
      await save(list, base)
      if (!this.#isBaseOutdated) this.#base = list
    } catch (error) {
      if (base && this.#base === base) this.#isBaseOutdated = true // The host may not have received it.
      throw error
    }
  }

  #fail(failure: Error | undefined) {
    runInAction(() => {
      this.failure = failure
    })
    if (failure) console.error(`"${this.source.name}" could not be saved:`, failure)
  }
}

/** Prevents an unhandled rejection: callers that don't await the promise learn of the failure from `session.failed`. */
export function markHandled<T>(promise: Promise<T>): Promise<T> {
  promise.catch(() => {})
  return promise
}

/** The error for work that needs a list which is not loaded. */
export const notLoaded = ({ source, failure }: { source: { name: string }; failure?: Error }) =>
  new CodedError('workspaceNotLoaded', {}, { message: `"${source.name}" is not loaded`, detail: failure })
