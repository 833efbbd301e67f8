// The one road by which the window changes what belongs to a workspace: documents, folders, tags, notes, chats, tasks.
//
// The window sends whole lists, and the host writes them into whatever workspace is current when they arrive. Therefore
// a list goes out only while the window shows the workspace that the list was loaded from: not before it has loaded,
// not if loading failed, and not between leaving one workspace and having loaded the next.
import { makeObservable, observableRef, runInAction } from 'mobx'

interface ListSource<T> {
  /** For messages in the log. */
  name: string
  /** Shown until the list has loaded, and when another workspace's list cannot be loaded. */
  initial: T
  load(): Promise<T>
  save: Save<T>
}

type Save<T> = (list: T) => Promise<unknown>

/** What has timers, editors or loads of its own. It may do without either. */
interface SessionPart {
  /** Hands over at once what waits to be saved. */
  flush?(): unknown
  /** Called when the lists of the workspace are there. */
  reload?(): unknown
}

interface Change<T> {
  apply(list: T): T
  save: Save<T>
  /** Called with the answer to its first sending, also when that had to wait. */
  settle(sending: Promise<void>): void
}

/** Rounds of `flush`; an editor may save while others are being waited for, but not for ever. */
const FLUSH_ROUNDS = 5

export class WorkspaceSession {
  readonly #lists: WorkspaceList<unknown>[] = []
  readonly #parts = new Set<SessionPart>()
  /** Changes are shown and kept, but not sent: the lists are being loaded, or the host rewrites them. */
  #isHeld = false
  #hostWrites = 0
  #changeCount = 0
  /** The load that counts; an earlier one that is still under way is forgotten. */
  #loading: Promise<void> | undefined

  /** A list that the host keeps for each workspace. */
  list<T>(source: ListSource<T>): WorkspaceList<T> {
    const list = new WorkspaceList(source)
    this.#lists.push(list as WorkspaceList<unknown>)
    return list
  }

  /** Answers a function that takes the part out again. */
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
      const refusal = new Error(`"${list.source.name}" is not loaded and cannot be changed`)
      console.warn(refusal.message)
      return heard(Promise.reject(refusal))
    }
    this.#changeCount++
    return heard(
      new Promise((resolve) => {
        const change: Change<T> = { apply, save, settle: resolve }
        list.apply(change)
        if (!this.#isHeld) list.send(change)
      }),
    )
  }

  /**
   * Shows what the host has already stored by itself. A list that was on its way meanwhile lacks it and would take it
   * off the disk again; only then the list is sent once more.
   */
  adopt<T>(list: WorkspaceList<T>, apply: (list: T) => T) {
    if (this.#isHeld || list.isUnsaved) this.change(list, apply)
    else if (list.isOpen) list.show(apply(list.value))
  }

  /** Saves everything that waits for it. Fails when a part fails; lists that fail stay unsaved. */
  async flush() {
    for (let round = 0, before = -1; round < FLUSH_ROUNDS && before !== this.#changeCount; round++) {
      before = this.#changeCount
      await Promise.all([...this.#parts].map((part) => part.flush?.()))
      await this.#answers()
    }
  }

  /**
   * Before another workspace becomes current on the host. Fails when something could not be saved, and the workspace
   * stays open; with `discard` that is lost, as when the workspace itself is deleted. Always followed by `enter`.
   */
  async leave({ discard = false } = {}) {
    if (this.#hostWrites) throw new Error('The workspace is being synchronised and cannot be left now')
    if (!discard && this.#lists.some((list) => list.isOpen)) {
      await this.#loading
      await this.flush()
      const unsaved = this.#lists.find((list) => list.isUnsaved)
      if (unsaved) throw new Error(`"${unsaved.source.name}" could not be saved`, { cause: unsaved.failure })
    }
    this.#loading = undefined
    for (const list of this.#lists) list.close()
  }

  /**
   * Loads all lists anew, each on its own: at the start, in another workspace, and whenever the host has changed the
   * lists. In the same workspace, changes that the host had not stored yet are applied to the fresh lists and sent.
   */
  enter(): Promise<void> {
    const loading: Promise<void> = this.#load(() => loading === this.#loading)
    this.#loading = loading
    return loading
  }

  /** While the host itself rewrites the lists of this workspace: a sync, an import. Ends with `enter`. */
  async whileHostWrites<T>(work: () => Promise<T>): Promise<T> {
    await this.flush()
    this.#isHeld = true
    this.#hostWrites++
    try {
      return await work()
    } finally {
      this.#hostWrites--
      await this.enter()
    }
  }

  /** Lists that could not be loaded or saved. `enter` tries both again. */
  get failed(): readonly WorkspaceList<unknown>[] {
    return this.#lists.filter((list) => list.failure)
  }

  async #load(isCurrent: () => boolean) {
    // A fresh list must either hold a change or not; so nothing is under way while it is read.
    this.#isHeld = true
    await this.#answers()
    const lists = [...this.#lists]
    const loads = await Promise.allSettled(lists.map((list) => list.source.load()))
    if (!isCurrent()) return this.#loading

    // In one step, so that no screen ever sees the folders of one workspace with the documents of another.
    runInAction(() => {
      for (const [index, load] of loads.entries()) lists[index]?.take(load)
    })
    this.#isHeld = this.#hostWrites > 0
    if (!this.#isHeld) for (const list of lists) list.sendUnsaved()
    await this.#reloadParts()
  }

  /** One part that fails must keep neither the others nor the window from going on. */
  async #reloadParts() {
    const reloads = await Promise.allSettled([...this.#parts].map(async (part) => part.reload?.()))
    for (const reload of reloads)
      if (reload.status === 'rejected') console.error('Reload failed:', reload.reason)
  }

  async #answers() {
    await Promise.allSettled(this.#lists.flatMap((list) => [...list.underWay]))
  }
}

/** What screens read: `value`, observable and replaced whole. Changed only through the session. */
export class WorkspaceList<T> {
  value: T
  /** Why the list could not be loaded, or the last change not be saved. */
  failure: Error | undefined = undefined
  /** Loaded from the workspace that the window shows. */
  isOpen = false
  readonly underWay = new Set<Promise<void>>()
  /** Changes that the host has not stored, oldest first. */
  #unsaved: Change<T>[] = []
  #isOfLeftWorkspace = false

  constructor(readonly source: ListSource<T>) {
    this.value = source.initial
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
    this.show(change.apply(this.value))
    this.#unsaved.push(change)
  }

  send(change: Change<T>) {
    const sending = this.#send(change).finally(() => this.underWay.delete(sending))
    this.underWay.add(sending)
    change.settle(heard(sending))
  }

  sendUnsaved() {
    if (this.isOpen) for (const change of [...this.#unsaved]) this.send(change)
  }

  take(load: PromiseSettledResult<T>) {
    this.isOpen = load.status === 'fulfilled'
    if (load.status === 'fulfilled') {
      this.failure = undefined
      this.value = this.#unsaved.reduce((list, change) => change.apply(list), load.value)
    } else {
      this.failure = toError(load.reason)
      if (this.#isOfLeftWorkspace) this.value = this.source.initial
      console.error(`"${this.source.name}" could not be loaded:`, load.reason)
    }
    this.#isOfLeftWorkspace = false
  }

  close() {
    runInAction(() => {
      this.isOpen = false
      this.failure = undefined
    })
    this.#isOfLeftWorkspace = true
    for (const change of this.#unsaved.splice(0)) {
      change.settle(
        heard(Promise.reject(new Error(`The workspace was left before "${this.source.name}" was saved`))),
      )
    }
  }

  async #send(change: Change<T>) {
    try {
      await change.save(this.value)
    } catch (error) {
      // Not a loss when a newer list has been stored meanwhile.
      if (this.#unsaved.includes(change)) this.#fail(toError(error))
      throw error
    }
    // The list carried all changes up to this one.
    this.#unsaved.splice(0, this.#unsaved.indexOf(change) + 1)
    if (!this.isUnsaved) this.#fail(undefined)
  }

  #fail(failure: Error | undefined) {
    runInAction(() => {
      this.failure = failure
    })
    if (failure) console.error(`"${this.source.name}" could not be saved:`, failure)
  }
}

/** Whoever waits for the promise hears of its failure; for all others `failed` tells. */
function heard<T>(promise: Promise<T>): Promise<T> {
  promise.catch(() => {})
  return promise
}

const toError = (reason: unknown) => (reason instanceof Error ? reason : new Error(String(reason)))

export const session = new WorkspaceSession()
