// Holds and saves all annotations of one document: those of the PDF itself and those of its translations.
//
// No other module keeps such a list. `manager.ts` decides what may be changed and what is shown. A change is in the
// list at once and is saved soon after, because a tab, a window or a workspace may close at any time.

import { toAnnotationType } from '../../../base/pdf/annotation-kinds'
import type { AnnotationRecord, ShownAnnotation } from '../../../base/pdf/types'
import { mergeAnnotations } from './merge-annotations'

/** The file on the screen: the PDF itself (null) or one of its translations. */
export type ShownFile = { translateId: string; type: 'single' | 'dual' } | null

export interface AnnotationSource {
  /** Resolves to null if no annotations have ever been stored. */
  read(): Promise<unknown>
  /**
   * Writes happen in the order of the calls. What others have stored since the last `read` is merged. `base` is the list
   * that was changed, if a newer one may have been read since then.
   */
  write(list: AnnotationRecord[], base?: AnnotationRecord[]): Promise<unknown>
  /** Resolves to false if the document has been deleted, and its annotations with it. */
  exists(): Promise<boolean>
  /** Called when saving begins to fail. Saving is retried until it succeeds. */
  onSaveFailure(error: unknown): void
}

const SAVE_DELAY_MS = 1000 // Pauses while drawing or typing are shorter.
const MAX_WAIT_MS = 10_000 // Counted from the last write, so that changes are saved even if there is no pause.
const RETRY_MS = 10_000

export class AnnotationStore {
  /** Newest first. Every change replaces the list and the changed records, and leaves the other records as they are. */
  list: AnnotationRecord[] = []
  /** True if no list was stored yet. Only then are the annotations in the PDF itself taken over. */
  isNew = false
  /** Why the stored list could not be read. Such a list is never overwritten. */
  failure: Error | undefined

  #isLoaded = false
  /** The list on the disk, as last read or written. */
  #stored = this.list
  #writing: { list: AnnotationRecord[]; done: Promise<void> } | undefined
  /** How many reads of the list on the disk are under way. */
  #readCount = 0
  /** Whether the host has read changes of the same records, which it must merge with the next write. */
  #hasConflicts = false
  #lastWrite = 0
  #isFailing = false
  #timer: ReturnType<typeof setTimeout> | undefined
  readonly #listeners = new Set<() => void>()

  constructor(
    private readonly fileId: string,
    private readonly source: AnnotationSource,
  ) {}

  /** Reads the stored list. Never rejects: an error is in `failure`. */
  async load() {
    if (this.#isLoaded) return
    try {
      const list = await this.#read()
      this.isNew = !list
      this.failure = undefined
      this.#isLoaded = true
      this.#stored = list ?? []
      this.#show(this.#stored)
    } catch (error) {
      this.failure = error as Error
      console.error('The annotations of a document could not be read:', error)
    }
  }

  /**
   * Returns the annotations of the shown file. Kinds that this version does not know are kept in the list but left out
   * here.
   */
  visible(shown: ShownFile): AnnotationRecord[] {
    return this.list.filter(({ type, translateId, dualView }) => {
      if (!toAnnotationType(type)) return false
      if (!shown) return !translateId
      return translateId === shown.translateId && Boolean(dualView) === (shown.type === 'dual')
    })
  }

  /**
   * Calls the listener after every change, also after one from another computer. Returns a function that removes it.
   */
  listen(listener: () => void): () => void {
    this.#listeners.add(listener)
    return () => {
      this.#listeners.delete(listener)
    }
  }

  /** Adds or replaces records and removes others in one step, so that the file never holds half of a change. */
  apply(records: readonly AnnotationRecord[], removedIds: readonly string[] = []) {
    if (!this.#isLoaded) throw new Error('The annotations are not loaded', { cause: this.failure })
    const removed = new Set(removedIds)
    const changed = new Map(records.map((record) => [record.id, withoutFilterFields(record)]))
    const kept = this.list
      .filter(({ id }) => !removed.has(id))
      .map((record) => {
        const change = changed.get(record.id) ?? record
        changed.delete(record.id)
        return change
      })
    this.#show([...changed.values(), ...kept])
    this.#scheduleSave()
  }

  /**
   * Adds the annotations of the PDF itself. This happens only once for a document, so that deleted ones stay deleted.
   */
  takeOver(records: readonly AnnotationRecord[]) {
    if (!this.isNew || !records.length) return
    this.isNew = false
    this.apply(records)
  }

  remove(ids: readonly string[]) {
    this.apply([], ids)
  }

  /** Removes the tag from the annotations of all files of the document, shown or not. */
  removeTag(tag: string) {
    const tagged = this.list.filter(({ tags }) => tags?.includes(tag))
    if (tagged.length)
      this.apply(tagged.map((record) => ({ ...record, tags: record.tags.filter((id) => id !== tag) })))
  }

  get isUnsaved() {
    return this.list !== this.#stored
  }

  /** True if the last save failed: closing the window now would lose changes. */
  get isInDanger() {
    return this.#isFailing && this.isUnsaved
  }

  /**
   * Saves unsaved changes. The list is sent before this returns, so that it arrives even when the window is closing or
   * an earlier list is still being written.
   */
  flush(): Promise<void> {
    if (!this.isUnsaved) return Promise.resolve()
    if (this.#writing?.list !== this.list) this.#writing = { list: this.list, done: this.#write(this.list) }
    return this.#writing.done
  }

  /** Merges the changes that another computer or program has written to the file. */
  async mergeFromDisk() {
    if (!this.#isLoaded) return
    let stored: AnnotationRecord[]
    let disk: AnnotationRecord[] | undefined
    do {
      await this.#writing?.done.catch(() => {})
      stored = this.#stored
      this.#readCount++
      disk = await this.#read().finally(() => this.#readCount--)
    } while (this.#writing || stored !== this.#stored) // A write in the meantime makes what was read outdated.
    // A missing file does not mean that the annotations were deleted, so ours are kept.
    const { merged, known, hasConflicts } = disk
      ? mergeAnnotations({ disk, stored, own: this.list })
      : { merged: this.list, known: [], hasConflicts: false }
    this.#hasConflicts = hasConflicts
    if (!hasSameRecords(merged, this.list)) this.#show(merged)
    this.#stored = hasSameRecords(known, this.list) ? this.list : known
    if (this.isUnsaved) this.#scheduleSave()
  }

  #show(list: AnnotationRecord[]) {
    this.list = list
    for (const listener of [...this.#listeners]) listener()
  }

  async #read(): Promise<AnnotationRecord[] | undefined> {
    const stored = await this.source.read()
    if (stored === null) return undefined
    if (!Array.isArray(stored)) throw new TypeError('The stored annotations are no list')
    return (stored as AnnotationRecord[]).map((record) => ({
      ...withoutFilterFields(record),
      type: toAnnotationType(record.type) ?? record.type,
      fileId: this.fileId,
    }))
  }

  /** Saves at once if the last write was long ago, else in the next pause. */
  #scheduleSave() {
    const maxWait = this.#lastWrite + MAX_WAIT_MS - Date.now()
    this.#saveIn(Math.max(0, Math.min(SAVE_DELAY_MS, maxWait))) // Timers take a delay far below 0 as a long one.
  }

  #saveIn(delay: number) {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => {
      this.#save().catch((error) => console.error('The annotations of a document are not saved:', error))
    }, delay)
  }

  async #save() {
    await this.#writing?.done.catch(() => {})
    try {
      await this.mergeFromDisk()
    } catch (error) {
      this.#fail(error) // Another program may be writing the file at this moment.
      throw error
    }
    await this.flush()
  }

  async #write(list: AnnotationRecord[]) {
    // The first write during a read tells the host what was changed. The host remembers it for those that follow.
    const base = this.#hasConflicts || (this.#readCount && !this.#writing) ? this.#stored : undefined
    this.#hasConflicts = false
    clearTimeout(this.#timer)
    this.#lastWrite = Date.now()
    try {
      await this.source.write(list, base)
      this.#isFailing = false
    } catch (error) {
      const isNeeded = await this.source.exists().catch(() => true)
      if (isNeeded) {
        this.#fail(error)
        throw error
      }
    } finally {
      if (this.#writing?.list === list) this.#writing = undefined
    }
    this.#stored = list
  }

  #fail(error: unknown) {
    this.#saveIn(RETRY_MS)
    if (!this.#isFailing) this.source.onSaveFailure(error)
    this.#isFailing = true
  }
}

/** Removes the fields that the filter adds for the screen, which are not stored. */
function withoutFilterFields(record: AnnotationRecord): AnnotationRecord {
  const { _hidden, _score, ...stored } = record as ShownAnnotation
  return stored
}

const hasSameRecords = (one: AnnotationRecord[], other: AnnotationRecord[]) =>
  one.length === other.length && one.every((record, index) => record === other[index])
