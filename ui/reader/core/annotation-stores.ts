import type { LibraryFileRecord } from '../../common/types'
import type { WorkspaceSession } from '../../library'
import { type AnnotationSource, AnnotationStore } from './annotation-store'

/** Holds the stores of the open documents, and those of closed ones until their last change is saved. */
export class AnnotationStores {
  readonly #opened = new Map<string, { store: AnnotationStore; users: number }>()

  constructor(session: Pick<WorkspaceSession, 'register'>) {
    const all = <T>(work: (store: AnnotationStore) => Promise<T>) =>
      Promise.all([...this.#opened.values()].map(({ store }) => work(store)))
    session.register({
      flush: () => all((store) => store.flush()),
      reload: () => all((store) => store.mergeFromDisk()),
      isInDanger: () => this.areInDanger,
    })
  }

  /** Returns the existing store if the document was just closed and is still being saved. */
  async open(file: LibraryFileRecord, source: AnnotationSource): Promise<AnnotationStore> {
    const key = keyOf(file)
    const opened = this.#opened.get(key) ?? { store: new AnnotationStore(file.fileId, source), users: 0 }
    this.#opened.set(key, opened)
    opened.users++
    await opened.store.load()
    return opened.store
  }

  get areInDanger() {
    return [...this.#opened.values()].some(({ store }) => store.isInDanger)
  }

  /** Saves the last changes. If that fails, the store stays in the map and keeps trying. */
  async close(file: LibraryFileRecord) {
    const opened = this.#opened.get(keyOf(file))
    if (!opened) return
    opened.users--
    await opened.store.flush().catch(() => {})
    if (!opened.users && !opened.store.isUnsaved) this.#opened.delete(keyOf(file))
  }
}

const keyOf = ({ workspaceId, path }: LibraryFileRecord) => `${workspaceId}:${path}`
