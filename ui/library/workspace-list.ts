// One list of the current workspace: what screens show of it, and what the host has not stored yet.

import { makeObservable, observableRef, runInAction } from 'mobx'
import { CodedError } from '../../base/errors/coded-error'
import { toError } from '../../base/values'
import type { AfterPaint } from './after-paint'

export interface ListSource<T> {
  /** For messages in the log. */
  name: string
  /** Shown until the list has loaded, and when another workspace's list cannot be loaded. */
  initial: T
  load(): Promise<T>
  save: Save<T>
  /** For the one list that tells which workspace the host has answered for. */
  workspaceOf?(list: T): string | undefined
}

export type Save<T> = (list: T) => Promise<unknown>

export interface Change<T> {
  apply(list: T): T
  save: Save<T>
  /** Called with the answer to its first sending, also when that had to wait. */
  settle(sending: Promise<void>): void
  /** Called when the host has stored it, however many tries that took. */
  onStored?(): void
}

/** What screens read: `value`, observable and replaced whole. Changed only through the session. */
export class WorkspaceList<T> {
  value: T
  /** Why the list could not be loaded, or the last change not be saved. */
  failure: Error | undefined = undefined
  /** Loaded from the workspace that the window shows. */
  isOpen = false
  readonly pendingSaves = new Set<Promise<void>>()
  /** Changes that the host has not stored, oldest first. */
  #unsaved: Change<T>[] = []
  #isOfLeftWorkspace = false
  /** Which workspace's list this is: what waits to be sent must not go out for another one. */
  #generation = 0
  /** Changes that follow each other quickly go out together. */
  #nextSave: Promise<unknown> | undefined
  /** Each adds records that have left the list on the screen but must stay on the disk for now. */
  readonly #retained = new Set<(list: T) => T>()
  /** Without what is changed while the list is being loaded. */
  #unsent: T

  constructor(
    readonly source: ListSource<T>,
    private readonly painted: Pick<AfterPaint, 'next'>,
  ) {
    this.value = source.initial
    this.#unsent = source.initial
    makeObservable(this, { value: observableRef, failure: observableRef, isOpen: observableRef })
  }

  get isUnsaved() {
    return this.#unsaved.length > 0
  }

  show(value: T) {
    runInAction(() => {
      this.value = value
    })
  }

  apply(change: Change<T>) {
    if (this.isOpen) this.show(change.apply(this.value))
    this.#unsaved.push(change)
  }

  send(change: Change<T>) {
    const sending = this.#send(change).finally(() => this.pendingSaves.delete(sending))
    this.pendingSaves.add(sending)
    change.settle(markHandled(sending))
  }

  /** Every list that is sent passes through `addBack`, until the returned function is called. */
  retain(addBack: (list: T) => T): () => void {
    this.#retained.add(addBack)
    return () => this.#retained.delete(addBack)
  }

  sendUnsaved() {
    if (this.isOpen) for (const change of [...this.#unsaved]) this.send(change)
  }

  applyLoad(load: PromiseSettledResult<T>) {
    this.isOpen = load.status === 'fulfilled'
    if (load.status === 'fulfilled') {
      this.failure = undefined
      this.value = this.#replayUnsaved(load.value)
    } else {
      this.failure = toError(load.reason)
      if (this.#isOfLeftWorkspace) this.value = this.source.initial
      this.#settleUnsaved(this.failure)
      console.error(`"${this.source.name}" could not be loaded:`, load.reason)
    }
    this.#isOfLeftWorkspace = false
  }

  /** The fresh list with the changes that the host lacks. One that no longer makes sense there is given up. */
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
    this.#retained.clear()
    this.#settleUnsaved(
      new CodedError(
        'workspaceLeft',
        {},
        { message: `The workspace was left before "${this.source.name}" was saved` },
      ),
    )
    this.#unsaved = []
  }

  /** Nobody shall wait for ever for a change that was held back. One that was sent has its own answer. */
  #settleUnsaved(failure: Error) {
    for (const change of this.#unsaved) change.settle(markHandled(Promise.reject(failure)))
  }

  async #send(change: Change<T>) {
    try {
      await this.#save(change.save)
    } catch (error) {
      // Not a loss when a newer list has been stored meanwhile.
      if (this.#unsaved.includes(change)) this.#fail(toError(error))
      throw error
    }
    // The list carried all changes up to this one.
    const stored = this.#unsaved.splice(0, this.#unsaved.indexOf(change) + 1)
    if (!this.isUnsaved) this.#fail(undefined)
    for (const { onStored } of stored) onStored?.()
  }

  #save(save: Save<T>): Promise<unknown> {
    this.#unsent = this.value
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
    if (save === this.source.save) this.#nextSave = undefined
    await save([...this.#retained].reduce((list, addBack) => addBack(list), this.#unsent))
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

/** For work that needs a list which could not be loaded. */
export const notLoaded = ({ source, failure }: { source: { name: string }; failure?: Error }) =>
  new CodedError('workspaceNotLoaded', {}, { message: `"${source.name}" is not loaded`, detail: failure })
