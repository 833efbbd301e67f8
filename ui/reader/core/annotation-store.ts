// All annotations of one document: those of the PDF itself and those of its translations. The one copy that counts.
//
// The manager (`manager.ts`) decides what may be changed and how it is shown; nobody else keeps a list. Every change is
// here at once, and soon on the disk: a tab, a window or a workspace may close right after it.

import { toAnnotationType } from '../../../base/pdf/annotation-kinds'
import type { AnnotationRecord, ShownAnnotation } from '../../../base/pdf/types'
import { mergeAnnotations } from './merge-annotations'

/** The file on the screen: the PDF itself (null) or one of its translations. */
export type ShownFile = { translateId: string; type: 'single' | 'dual' } | null

export interface AnnotationSource {
  /** Null when none have ever been stored. */
  read(): Promise<unknown>
  /** Writes are done in the order of the calls. */
  write(list: AnnotationRecord[]): Promise<unknown>
  /** False when the document has gone, and its annotations with it. */
  exists(): Promise<boolean>
  /** Called when saving begins to fail. It is tried again until it succeeds. */
  onSaveFailure(error: unknown): void
}

const QUIET_MS = 1000 // who draws or types goes on within a second
const LONGEST_WAIT_MS = 10_000 // since the last write, however busy the user is
const RETRY_MS = 10_000

export class AnnotationStore {
  /** Newest first. Replaced with every change, as each changed record is. */
  list: AnnotationRecord[] = []
  /** There was no stored list: what lies in the PDF itself may be taken over. */
  isNew = false
  /** Why the stored list could not be read. It is then never written over. */
  failure: Error | undefined

  #isLoaded = false
  /** As it is on the disk, as far as we know. */
  #stored = this.list
  #writing: { list: AnnotationRecord[]; done: Promise<void> } | undefined
  #lastWrite = 0
  #isFailing = false
  #timer: ReturnType<typeof setTimeout> | undefined
  readonly #listeners = new Set<() => void>()

  constructor(
    private readonly fileId: string,
    private readonly source: AnnotationSource,
  ) {}

  /** Reads the stored list. Does not fail: see `failure`. */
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
   * Returns the annotations of the shown file. Those whose kind only another version knows stay in the list, undrawn.
   */
  visible(shown: ShownFile): AnnotationRecord[] {
    return this.list.filter(({ type, translateId, dualView }) => {
      if (!toAnnotationType(type)) return false
      if (!shown) return !translateId
      return translateId === shown.translateId && Boolean(dualView) === (shown.type === 'dual')
    })
  }

  /** Called after every change, also after one from another computer. Returns its disposer. */
  listen(listener: () => void): () => void {
    this.#listeners.add(listener)
    return () => {
      this.#listeners.delete(listener)
    }
  }

  /** Takes in new and changed records and takes others out, in one step: the disk never holds half of a change. */
  apply(records: readonly AnnotationRecord[], removedIds: readonly string[] = []) {
    if (!this.#isLoaded) throw new Error('The annotations are not loaded', { cause: this.failure })
    const removed = new Set(removedIds)
    const changed = new Map(records.map((record) => [record.id, withoutMarks(record)]))
    const kept = this.list
      .filter(({ id }) => !removed.has(id))
      .map((record) => {
        const change = changed.get(record.id) ?? record
        changed.delete(record.id)
        return change
      })
    this.#show([...changed.values(), ...kept])
    this.#plan()
  }

  /** Once for a document: what the user deletes of them stays deleted. */
  takeOver(records: readonly AnnotationRecord[]) {
    if (!this.isNew || !records.length) return
    this.isNew = false
    this.apply(records)
  }

  remove(ids: readonly string[]) {
    this.apply([], ids)
  }

  /** Takes it off the annotations of all files of the document, shown or not. */
  removeTag(tag: string) {
    const tagged = this.list.filter(({ tags }) => tags?.includes(tag))
    if (tagged.length)
      this.apply(tagged.map((record) => ({ ...record, tags: record.tags.filter((id) => id !== tag) })))
  }

  get isUnsaved() {
    return this.list !== this.#stored
  }

  /** What waits could not be saved, and would be lost with the window. */
  get isInDanger() {
    return this.#isFailing && this.isUnsaved
  }

  /**
   * Saves what waits. The list is sent before this returns, so that it arrives even when the window is closing, and also
   * while an earlier one is still being written.
   */
  flush(): Promise<void> {
    if (!this.isUnsaved) return Promise.resolve()
    if (this.#writing?.list !== this.list) this.#writing = { list: this.list, done: this.#write(this.list) }
    return this.#writing.done
  }

  /** Takes in by id what another computer or program has written. */
  async mergeFromDisk() {
    if (!this.#isLoaded) return
    let stored: AnnotationRecord[]
    let disk: AnnotationRecord[] | undefined
    do {
      await this.#writing?.done.catch(() => {})
      stored = this.#stored
      disk = await this.#read()
    } while (this.#writing || stored !== this.#stored) // written meanwhile: what was read may be older
    // A file that has gone says nothing about its annotations. Ours are then all that there is.
    const { merged, known } = disk
      ? mergeAnnotations({ disk, stored, own: this.list })
      : { merged: this.list, known: [] }
    if (!hasSameRecords(merged, this.list)) this.#show(merged)
    this.#stored = hasSameRecords(known, this.list) ? this.list : known
    if (this.isUnsaved) this.#plan()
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
      ...withoutMarks(record),
      type: toAnnotationType(record.type) ?? record.type,
      fileId: this.fileId,
    }))
  }

  /** At once when the last write was long ago, else in the next pause. */
  #plan() {
    const longestWait = this.#lastWrite + LONGEST_WAIT_MS - Date.now()
    this.#saveIn(Math.max(0, Math.min(QUIET_MS, longestWait))) // a timer takes what is far below 0 for a month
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
      this.#fail(error) // somebody may be writing it just now
      throw error
    }
    await this.flush()
  }

  async #write(list: AnnotationRecord[]) {
    clearTimeout(this.#timer)
    this.#lastWrite = Date.now()
    try {
      await this.source.write(list)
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

/** What the filter made of a record is nobody's business but the screen's. */
function withoutMarks(record: AnnotationRecord): AnnotationRecord {
  const { _hidden, _score, ...stored } = record as ShownAnnotation
  return stored
}

const hasSameRecords = (one: AnnotationRecord[], other: AnnotationRecord[]) =>
  one.length === other.length && one.every((record, index) => record === other[index])
