// The places in a library that belong to its lists and documents, and that no tool may write to.
import { normalize, posix, relative } from 'node:path'
import {
  type FileIndex,
  isDocumentFolder,
  libraryLists,
  placeKey,
  readFileIndexIn,
  sideFileNames,
} from '../../../library'
import { realPathOf, statOf } from './real-path'

const ROOT = '.'
const listKeys = new Set(Object.keys(libraryLists).map(placeKey))
const sideFileKeys = sideFileNames.map(placeKey)

/** All by `placeKey`. */
interface Places {
  documents: Set<string>
  /** Those in which a document lies directly. */
  folders: Set<string>
  /** Those that were made for one document, with all its translations and parse results. */
  documentFolders: Set<string>
}

export class LibraryPlaces {
  /** Throws when the library's list cannot be read: nothing is known to be free then. */
  static async read(library: string): Promise<LibraryPlaces> {
    return new LibraryPlaces(await realPathOf(library), placesOf(await readFileIndexIn(library)))
  }

  private constructor(
    private readonly realLibrary: string,
    private readonly places: Places,
  ) {}

  /** Takes the library-relative path of a record. */
  isListed = (recordPath: string): boolean => this.places.documents.has(placeKey(recordPath))

  /** Whether this is a list, a document or a side file. What lies below such a name would make a folder of it. */
  async isReserved(path: string): Promise<boolean> {
    const key = await this.#keyOf(path)
    const isTaken = (place: string) =>
      listKeys.has(place) || this.places.documents.has(place) || this.#isSideFile(place)
    if (withParents(key).some(isTaken)) return true
    return this.#liesInDocumentFolder(key) && Boolean((await statOf(path))?.isFile())
  }

  /** Whether a file of any name in this folder might replace a list, a document or what is kept beside one. */
  async isInUse(folder: string): Promise<boolean> {
    const key = await this.#keyOf(folder)
    return key === ROOT || this.places.folders.has(key) || this.#liesInDocumentFolder(key)
  }

  #liesInDocumentFolder(key: string): boolean {
    return withParents(key).some((place) => this.places.documentFolders.has(place))
  }

  #isSideFile(key: string): boolean {
    const folder = posix.dirname(key)
    if (this.places.folders.has(folder) && sideFileKeys.includes(posix.basename(key))) return true
    const isSideFileOfRootDocument = (name: string) =>
      key.endsWith(`.${name}`) && this.places.documents.has(key.slice(0, -name.length - 1))
    return folder === ROOT && sideFileKeys.some(isSideFileOfRootDocument)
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
