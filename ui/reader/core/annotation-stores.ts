import type { LibraryFileRecord } from '../../common/types'
import type { WorkspaceSession } from '../../library'
import { type AnnotationSource, AnnotationStore } from './annotation-store'

/** The stores of the open documents, and of closed ones until their last change is on the disk. */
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

  /** A document that is opened again right after its tab was closed goes on with what is still being saved. */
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

  /** Saves what waits. A store that cannot do so stays, and tries again. */
  async close(file: LibraryFileRecord) {
    const opened = this.#opened.get(keyOf(file))
    if (!opened) return
    opened.users--
    await opened.store.flush().catch(() => {})
    if (!opened.users && !opened.store.isUnsaved) this.#opened.delete(keyOf(file))
  }
}

const keyOf = ({ workspaceId, path }: LibraryFileRecord) => `${workspaceId}:${path}`
