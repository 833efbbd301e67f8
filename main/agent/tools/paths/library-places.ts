// Finds out whether a path in a library belongs to its lists and documents. No tool may write there.
import { normalize, posix, relative } from 'node:path'
import { realPathOf } from '../../../host'
import {
  type FileIndex,
  isDocumentFolder,
  isKeptByLibrary,
  isSideFileOf,
  placeKey,
  readFileIndexIn,
} from '../../../library'
import { statOf } from './files'

const ROOT = '.'

/** All sets contain the keys that `placeKey` returns. */
interface Places {
  documents: Set<string>
  /** The folders that directly contain a document. */
  folders: Set<string>
  /** The folders that were made for a single document. They also contain its translations and parse results. */
  documentFolders: Set<string>
}

export class LibraryPlaces {
  /** Throws when the library's list can't be read, because then no place is known to be free. */
  static async read(library: string): Promise<LibraryPlaces> {
    return new LibraryPlaces(await realPathOf(library), placesOf(await readFileIndexIn(library)))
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

const placesOfIndex = new WeakMap<FileIndex, Places>()

function placesOf(index: FileIndex): Places {
  const known = placesOfIndex.get(index)
  if (known) return known
  const places: Places = { documents: new Set(), folders: new Set(), documentFolders: new Set() }
  for (const key of index.map(({ path }) => placeKey(path)).filter(Boolean)) {
    const folder = posix.dirname(key)
    places.documents.add(key)
    places.folders.add(folder)
    if (isDocumentFolder(normalize(folder), normalize(key))) places.documentFolders.add(folder)
  }
  placesOfIndex.set(index, places)
  return places
}
