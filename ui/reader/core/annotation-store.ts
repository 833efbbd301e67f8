// All annotations of one document: those of the PDF itself and those of its translations. The one copy that counts.
//
// The manager (`manager.ts`) decides what may be changed and keeps what is shown; it changes the list only here. The
// reading page opens the store with the document and closes it with the tab.
import type { AnnotationRecord } from './types'

/** The file on the screen: the PDF itself (null) or one of its translations. */
export type ShownFile = { translateId: string; type: 'single' | 'dual' } | null

export interface AnnotationStore {
  readonly list: readonly AnnotationRecord[]
  /** The stored list could not be read; it is never written over. */
  readonly isReadOnly: boolean
  /** Reads the stored list. */
  load(): Promise<void>
  /** Those that belong to the shown file. */
  visible(shown: ShownFile): AnnotationRecord[]
  /** New and changed records, and ids that go with them, as one change: at once here, soon on the disk. */
  apply(records: readonly AnnotationRecord[], removedIds?: readonly string[]): void
  remove(ids: readonly string[]): void
  /** Writes now what waits, and resolves when it is stored. */
  flush(): Promise<void>
  /** After a synchronisation: takes in by id what another computer has sent. */
  mergeFromDisk(): Promise<void>
}
