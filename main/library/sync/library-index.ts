// `file.json`, `folder.json` and `trash.json` are merged together, because documents and folders move between them.
import { join, posix } from 'node:path'
import { placeKey } from '../disk/document-places'
import { requireInLibrary } from '../disk/library-presence'
import {
  documentItem,
  documentsOf,
  entryItem,
  type Index,
  placesOf,
  settlePlaces,
} from './merge/trash-places'
import { MergedFile } from './merged-file'
import type { RemoteFolder } from './remote-folder'

/** The names of the lists, in the order in which they are written. */
export const INDEX_NAMES = ['trash.json', 'folder.json', 'file.json']

/**
 * The ledger's entry that tells for each document and folder whether it is listed or in the trash. No file can have
 * this path.
 */
const PLACES = '/places'

export class LibraryIndex {
  readonly #lists: Record<keyof Index, MergedFile>
  #knownAtStart = new Set<string>()
  #documentPaths = new Set<string>()
  /** Every folder in which a listed document lies. Undefined when a list can't be read. */
  #documentFolders: Set<string> | undefined

  constructor(private readonly root: RemoteFolder) {
    this.#lists = {
      trash: new MergedFile(root, 'trash.json'),
      folders: new MergedFile(root, 'folder.json'),
      files: new MergedFile(root, 'file.json'),
    }
  }

  /** Must be called before the walk. The walk then reaches all documents that the lists name at this moment. */
  async fetch() {
    const { library } = this.root.run
    for (const name of INDEX_NAMES) await requireInLibrary(library, join(library, name))
    for (const list of this.#all) {
      await list.fetch()
      await list.readLocal()
    }
    const documents = [this.#local, this.#remote].flatMap(documentsOf)
    this.#knownAtStart = new Set(documents.map(documentItem))
    const paths = documents.map(({ path }) => String(path).replaceAll('\\', '/'))
    this.#documentPaths = new Set(paths.map((path) => posix.join('/', path)))
    const areListsKnown =
      !this.#all.some((list) => list.isDamaged) && Boolean(this.#local.files ?? this.#remote.files)
    this.#documentFolders = areListsKnown ? new Set(paths.flatMap(foldersAbove)) : undefined
  }

  /** Returns whether the lists of both sides name no document in this folder, not even one in the trash. */
  isUnlisted(folder: string): boolean {
    return this.#documentFolders !== undefined && !this.#documentFolders.has(placeKey(folder))
  }

  /**
   * Returns whether a JSON file is a document. Imported ones are also recognised by their path `md/<id>/<id>.json`,
   * because they may arrive before the list that names them.
   */
  isDocument(path: string): boolean {
    return this.#documentPaths.has(`/${path}`) || /^(md|json)\/([^/]+)\/\2\.json$/.test(path)
  }

  async hasNothingToSync(): Promise<boolean> {
    return (await Promise.all(this.#all.map((list) => list.hasNothingToSync()))).every(Boolean)
  }

  async readLocal() {
    for (const list of this.#all) await list.readLocal()
  }

  async merge() {
    const base = this.root.run.ledger.baseOf(PLACES, placesOf(this.#local), placesOf(this.#remote))
    const filters = settlePlaces(this.#local, this.#remote, base)
    const { trash, folders, files } = this.#lists
    await trash.merge(filters.trash)
    await folders.merge(filters.folders)
    await files.merge(filters.files)
  }

  get changesLocalFile(): boolean {
    return this.#all.some((list) => list.changesLocalFile)
  }

  async storeLocally() {
    await this.#notePlaces(this.#local, this.#remote)
    if (!this.changesLocalFile) return
    await MergedFile.storeTogether(this.#all, async () => {
      await this.merge()
      await this.#notePlaces(this.#local, this.#remote)
    })
    await this.#notePlaces(this.#localResult, this.#remote)
  }

  async upload() {
    const { trash, folders, files } = this.#lists
    // A document that was imported during the walk may not be on the server yet, so the next sync uploads its record.
    const lateArrivals = new Set(
      documentsOf(this.#local)
        .map(documentItem)
        .filter((item) => !this.#knownAtStart.has(item)),
    )
    const uploaded = {
      trash: await trash.upload((list) => list.filter((entry) => !lateArrivals.has(entryItem(entry)))),
      folders: await folders.upload(),
      files: await files.upload((list) => list.filter((record) => !lateArrivals.has(documentItem(record)))),
    }
    await this.#notePlaces(this.#localResult, uploaded)
  }

  #notePlaces(local: Index, remote: Index) {
    return this.root.run.ledger.note(PLACES, placesOf(local), placesOf(remote))
  }

  get #all(): MergedFile[] {
    return Object.values(this.#lists)
  }

  get #local(): Index {
    return this.#contents((list) => list.localContent)
  }

  get #remote(): Index {
    return this.#contents((list) => list.remoteContent)
  }

  get #localResult(): Index {
    return this.root.run.pulls ? this.#contents((list) => list.resultContent) : this.#local
  }

  #contents(contentOf: (list: MergedFile) => unknown): Index {
    const { trash, folders, files } = this.#lists
    return { trash: contentOf(trash), folders: contentOf(folders), files: contentOf(files) }
  }
}

function foldersAbove(path: string): string[] {
  const folders = placeKey(path).split('/').slice(0, -1)
  return folders.map((_, index) => folders.slice(0, index + 1).join('/'))
}
