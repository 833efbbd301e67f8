import { host } from '../common/host'
import type { DataStore, WorkspaceStore } from '../library'

interface Stores {
  dataStore: Pick<DataStore, 'areNotesOpen' | 'noteData'>
  workspaceStore: Pick<WorkspaceStore, 'curWorkspace'>
}

/** Pictures that were taken out of a note. Undoing brings them back, so their files stay as long as the editor does. */
export class RemovedPictures {
  readonly #paths = new Set<string>()
  readonly #workspaceId: string | undefined

  constructor(private readonly stores: Stores) {
    this.#workspaceId = stores.workspaceStore.curWorkspace?.workspaceId
  }

  add = (path: string) => {
    this.#paths.add(path)
  }

  /**
   * None, when the notes of their workspace are gone: only those can tell which pictures are still shown. `lastText` is
   * what the editor held in the end, which is among the notes only if it is one.
   */
  async deleteUnused(lastText?: unknown) {
    const { dataStore, workspaceStore } = this.stores
    if (!dataStore.areNotesOpen || workspaceStore.curWorkspace?.workspaceId !== this.#workspaceId) return
    const texts = [lastText ?? null, ...dataStore.noteData.map(({ content }) => content)]
    const isShown = (path: string) =>
      texts.some((text) => JSON.stringify(text).includes(JSON.stringify(path)))
    const unused = [...this.#paths].filter((path) => !isShown(path))
    await Promise.all(unused.map((path) => host.file.deleteNoteImg(path, this.#workspaceId)))
  }
}
