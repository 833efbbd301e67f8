import { host } from '../common/host'
import type { DataStore, WorkspaceStore } from '../library'

interface Stores {
  dataStore: Pick<DataStore, 'areNotesOpen' | 'noteData'>
  workspaceStore: Pick<WorkspaceStore, 'curWorkspace'>
}

/** Pictures that the user has copied or cut. Their files are kept, because he may still paste them into another text. */
export const picturesOnClipboard = new Set<string>()

/** Copied or cut pictures by their paths, whose files were deleted together with their note. */
export const picturesOfDeletedNotes = new Map<string, File>()

/** Must be called before a note is deleted. Never throws, since the note must go also when a picture can't be read. */
export async function keepPicturesOnClipboard(noteId: string) {
  for (const path of picturesOnClipboard) {
    const [folder, name = ''] = path.split(/[\\/]/).slice(-2)
    if (folder !== noteId) continue
    try {
      const bytes = await host.file.readFileUint8(path)
      if (bytes) picturesOfDeletedNotes.set(path, new File([new Uint8Array(bytes)], name))
    } catch (error) {
      console.error('A picture on the clipboard was not kept:', error)
    }
  }
}

/** Pictures that were removed from a note. Undo can restore them, so their files are kept while the editor is open. */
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
   * Deletes the pictures that no note uses. Deletes none when the notes of their workspace are no longer loaded.
   * `lastText` is the last text of the editor, which is not among the notes if it belongs to a file.
   */
  async deleteUnused(lastText?: unknown) {
    const { dataStore, workspaceStore } = this.stores
    if (!dataStore.areNotesOpen || workspaceStore.curWorkspace?.workspaceId !== this.#workspaceId) return
    const texts = [lastText ?? null, ...dataStore.noteData.map(({ content }) => content)]
    const isShown = (path: string) =>
      texts.some((text) => JSON.stringify(text).includes(JSON.stringify(path)))
    const unused = [...this.#paths].filter((path) => !picturesOnClipboard.has(path) && !isShown(path))
    await Promise.all(unused.map((path) => host.file.deleteNoteImg(path, this.#workspaceId)))
  }
}
