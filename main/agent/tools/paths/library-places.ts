// Finds out whether a path in a library belongs to its lists and documents. No tool may write there.
import { join, normalize, posix, relative } from 'node:path'
import { textOf } from '../../../../base/values'
import { readCachedJson, realPathOf } from '../../../host'
import {
  documentsInTrash,
  type FileIndex,
  isDocumentFolder,
  isKeptByLibrary,
  isSideFileOf,
  placeKey,
  readFileIndexIn,
} from '../../../library'
import { statOf } from './files'

const ROOT = '.'
const NOTE_PICTURES = 'note'
const NO_ENTRIES: unknown[] = []

/** All sets contain the keys that `placeKey` returns. */
interface Places {
  /** Includes the documents in the trash, which the user may want back. */
  documents: Set<string>
  /** The folders that directly contain a document. */
  folders: Set<string>
  /**
   * The folders that were made for a single document, in which its translations and parse results lie too, and the one
   * with the pictures of notes.
   */
  documentFolders: Set<string>
}

export class LibraryPlaces {
  /** Throws when the library's list can't be read, because then no place is known to be free. */
  static async read(library: string): Promise<LibraryPlaces> {
    const index = await readFileIndexIn(library)
    const trash = await readCachedJson(join(library, 'trash.json'), NO_ENTRIES, 'id')
    return new LibraryPlaces(await realPathOf(library), placesOf(index, trash))
  }

  private constructor(
    private readonly realLibrary: string,
    private readonly places: Places,
  ) {}

  /** Returns true when a document has this path, which is relative to the library. */
  isListed = (recordPath: string): boolean => this.places.documents.has(placeKey(recordPath))

  /**
   * Returns true for a list, a document or a side file, and for any path below one, since writing there would turn it
   * into a folder.
   */
  async isReserved(path: string): Promise<boolean> {
    const key = await this.#keyOf(path)
    const { documents, folders } = this.places
    const isListed = (place: string) => documents.has(place) || folders.has(place)
    const isTaken = (place: string) =>
      isKeptByLibrary(place) || documents.has(place) || isSideFileOf(place, isListed)
    if (withParents(key).some(isTaken)) return true
    return this.#liesInDocumentFolder(key) && Boolean((await statOf(path))?.isFile())
  }

  /**
   * Returns true when a new file in this folder could replace a list, a document or a side file, depending on its name.
   */
  async isInUse(folder: string): Promise<boolean> {
    const key = await this.#keyOf(folder)
    return key === ROOT || this.places.folders.has(key) || this.#liesInDocumentFolder(key)
  }

  #liesInDocumentFolder(key: string): boolean {
    return withParents(key).some((place) => this.places.documentFolders.has(place))
  }

  async #keyOf(path: string): Promise<string> {
    return placeKey(relative(this.realLibrary, await realPathOf(path))) || ROOT
  }
}

const withParents = (key: string): string[] => (key === ROOT ? [] : [key, ...withParents(posix.dirname(key))])

const placesOfIndex = new WeakMap<FileIndex, { trash: unknown[]; places: Places }>()

function placesOf(index: FileIndex, trash: unknown[]): Places {
  const known = placesOfIndex.get(index)
  if (known?.trash === trash) return known.places
  const places: Places = {
    documents: new Set(),
    folders: new Set(),
    documentFolders: new Set([NOTE_PICTURES]),
  }
  const documents = [...index, ...documentsInTrash(trash)]
  for (const key of documents.map(({ path }) => placeKey(textOf(path))).filter(Boolean)) {
    const folder = posix.dirname(key)
    places.documents.add(key)
    places.folders.add(folder)
    if (isDocumentFolder(normalize(folder), normalize(key))) places.documentFolders.add(folder)
  }
  placesOfIndex.set(index, { trash, places })
  return places
}
