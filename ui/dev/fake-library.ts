// The host's library in memory. Like the real host, it writes each list into the workspace that is current when the list
// arrives, and deletes documents only on request.
import { toSentError } from '../../base/errors/coded-error'
import type {
  Classify,
  FolderRecord,
  LibraryFileRecord,
  NoteData,
  OpenRecord,
  Tag,
  TrashEntry,
  WorkspaceRecord,
} from '../common/types'
import type { Answers } from './fake-host'

/**
 * The lists of one workspace. Requests replace a list as a whole, while wikis are set and deleted
 * one by one. `saveLibraryIndex` assigns by name, so the field names must match those in its
 * request.
 */
interface Shelf {
  files: LibraryFileRecord[]
  folders: FolderRecord[]
  trash: TrashEntry[]
  notes: NoteData[]
  tags: Tag[]
  arxiv: OpenRecord[]
  mindMaps: [string, unknown][]
  summaries: [string, unknown][]
  wikis: Map<string, OpenRecord>
}

/**
 * Each entry of `workspaces` needs a shelf under the same id, so `#addWorkspace` and
 * `deleteWorkspace` change both. Most requests work on the current workspace, and they throw when
 * none is marked as current.
 */
export class FakeLibrary {
  workspaces: WorkspaceRecord[] = []
  readonly shelves = new Map<string, Shelf>()
  /** Paths of the documents on the disk. */
  readonly disk = new Set<string>()
  /** Stored parts by "<workspace><document path>:<name>". Lists in a library's root have no path. */
  readonly parts = new Map<string, unknown>()

  /**
   * Without ids there is one workspace, `first`. The first one added becomes the current one.
   */
  constructor(...workspaceIds: string[]) {
    for (const workspaceId of workspaceIds.length ? workspaceIds : ['first']) this.#addWorkspace(workspaceId)
  }

  /**
   * Without an id this is the shelf of the current workspace. An unknown id throws, and the
   * request fails with that error.
   */
  shelf(workspaceId?: string): Shelf {
    const shelf = this.shelves.get(workspaceId ?? this.#current().workspaceId)
    if (!shelf) throw new Error(`There is no workspace "${workspaceId}"`)
    return shelf
  }

  addFiles(workspaceId: string, ...files: (Partial<LibraryFileRecord> & { fileId: string })[]) {
    // Given fields come last and override the defaults. With only `fileId: 'a'` the record is a
    // PDF at `/pdf/a/a.pdf`, and for the workspace `first` the disk then holds
    // `first/pdf/a/a.pdf`.
    const records = files.map((file) => ({ ...toRecord(file.fileId, '.pdf'), workspaceId, ...file }))
    for (const { path } of records) this.disk.add(`${workspaceId}${path}`)
    const shelf = this.shelf(workspaceId)
    shelf.files = [...shelf.files, ...records]
  }

  readonly answers: Answers = {
    'workspace.getWorkspace': () => this.workspaces,
    'workspace.getCurrentWorkspace': () => this.#current(),
    'workspace.takeStartFallback': () => undefined,
    'workspace.takeListRepair': () => undefined,
    'workspace.saveWorkspace': (workspace) => {
      const isKnown = this.workspaces.some(({ workspaceId }) => workspaceId === workspace.workspaceId)
      // A new workspace is added first so that it gets a shelf; the loop below then puts the given
      // record in place of the generated one.
      if (!isKnown) this.#addWorkspace(workspace.workspaceId)
      this.workspaces = this.workspaces.map((one) => {
        if (one.workspaceId === workspace.workspaceId) return workspace
        // Saving a workspace as current takes the mark from the others, so that two are never
        // current after a switch.
        return workspace.isCurrent ? { ...one, isCurrent: false } : one
      })
      return { success: true, workspaceData: this.workspaces }
    },
    'workspace.deleteWorkspace': ({ workspaceId }) => {
      this.workspaces = this.workspaces.filter((one) => one.workspaceId !== workspaceId)
      this.shelves.delete(workspaceId)
      const [next] = this.workspaces
      // The library never stays empty: deleting the last workspace creates `default`, which
      // becomes current because the list is empty at that moment. If only the current one was
      // deleted, the first remaining one takes over.
      if (!next) this.#addWorkspace('default')
      else if (!this.workspaces.some(({ isCurrent }) => isCurrent)) next.isCurrent = true
      return this.workspaces
    },
    'workspace.importWorkspace': () => ({ success: false }),
    'workspace.exportWorkspace': () => ({ success: false }),

    'workspace.getFolderData': (workspace) => this.shelf(workspace?.workspaceId).folders,
    'workspace.saveFolderData': (list) => {
      this.shelf().folders = list
      return true
    },
    'workspace.saveFolder': (parentId) => {
      const { workspaceId, path: worspacePath } = this.#current()
      const shelf = this.shelf()
      // Without a known parent the folder goes to the top, at level 0. Under a parent of level 0
      // it gets level 1.
      const parent = shelf.folders.find(({ folderId }) => folderId === parentId)
      const folder = {
        folderId: crypto.randomUUID(),
        pid: parent?.folderId ?? '',
        name: '',
        level: parent ? parent.level + 1 : 0,
        worspacePath,
        workspaceId,
        cTime: Date.now(),
      }
      shelf.folders = [folder, ...shelf.folders]
      return folder
    },
    'workspace.deleteFolder': (folderId) => {
      const shelf = this.shelf()
      const ids = new Set([folderId])
      // A Set also visits ids that are added during the loop, so this reaches folders at any
      // depth. With b inside a and c inside b, deleting a collects a, b and c, whatever their
      // order in the list.
      for (const id of ids) for (const one of shelf.folders) if (one.pid === id) ids.add(one.folderId)
      const erased = shelf.files.filter((file) => ids.has(file.folderId ?? ''))
      shelf.files = shelf.files.filter((file) => !erased.includes(file))
      shelf.folders = shelf.folders.filter((folder) => !ids.has(folder.folderId))
      // The documents of deleted folders leave the disk at once and do not pass through the trash.
      this.#erase(erased)
      return { succuss: true, folderData: shelf.folders, ids: [...ids] }
    },

    'file.getLibraryIndex': async () => {
      const { answers } = this
      // Turns a failed read into an error in the place of that list, so that the other lists still
      // arrive. The reads go through `answers` at the time of the request, so a handler replaced
      // on that object also affects the index.
      const listOrError = async <T>(read: () => T | undefined) => {
        try {
          return (await read()) ?? []
        } catch (error) {
          return toSentError(error)
        }
      }
      return {
        files: await listOrError(() => answers['file.getData']?.()),
        folders: await listOrError(() => answers['workspace.getFolderData']?.()),
        trash: await listOrError(() => answers['file.getTrash']?.()),
      }
    },
    'file.saveLibraryIndex': (lists) => {
      Object.assign(this.shelf(), lists)
      return []
    },
    'file.getData': (workspaceId) => this.shelf(workspaceId).files,
    'file.updateData': (list, path) => {
      // With a path, the list goes to the workspace at that path, even if another one is current
      // by now.
      const workspace = path ? this.workspaces.find((one) => one.path === path) : this.#current()
      this.shelf(workspace?.workspaceId).files = list
    },
    'file.getTrash': () => this.shelf().trash,
    'file.saveTrash': (list, erased = []) => {
      this.shelf().trash = list
      // Saving the trash alone deletes nothing; only the documents named in `erased` leave the
      // disk.
      this.#erase(erased)
      return true
    },
    'file.getNoteData': () => this.shelf().notes,
    'file.updateNoteData': (list) => void Object.assign(this.shelf(), { notes: list }),
    'file.getTags': () => this.shelf().tags,
    'file.saveTags': (list) => void Object.assign(this.shelf(), { tags: list }),
    'file.getArxivPapers': () => this.shelf().arxiv,
    'file.updateArxivPapers': (list) => void Object.assign(this.shelf(), { arxiv: list }),
    'file.getMindMapData': () => this.shelf().mindMaps,
    'file.saveMindMapData': (list) => void Object.assign(this.shelf(), { mindMaps: list }),
    'file.getSummaryData': () => this.shelf().summaries,
    'file.saveSummaryData': (list) => void Object.assign(this.shelf(), { summaries: list }),
    'file.getWikiData': () => [...this.shelf().wikis.values()],
    'file.saveWikiDataItem': (wiki) => void this.shelf().wikis.set(wiki.wikiId as string, wiki),
    'file.deleteWikiDataItem': (wikiId) => void this.shelf().wikis.delete(wikiId),
    'file.updateAnnotations': () => undefined,

    // `FakeChats` replaces these answers with a storage for chats.
    'conversation.migrateLegacyChatList': () => ({ migrated: false, globalCount: 0, fileCount: 0 }),
    'conversation.getGlobalConversations': () => [],
    'conversation.getFileConversations': () => [],
    'file.readFile': () => null,

    'file.fileExist': ({ path, workspaceId }) => this.disk.has(`${workspaceId}${path}`),
    'file.pathExist': (path) => this.workspaces.some((workspace) => workspace.path === path),
    'file.unZipFolder': () => [],
    'file.readFileUint8': () => new TextEncoder().encode('# Title'),
    'file.cancelImport': () => undefined,
    'app.actionTrack': () => undefined,
    'file.saveFileCover': () => '',
    'file.saveFileData': (target, parts, workspaceId) => {
      // Accepts one part or a list of them. The extension becomes part of the name, so a part
      // saved as `x` with `json` must be read as `x.json`.
      for (const { fileName, ext, contents } of [parts].flat())
        this.parts.set(this.#partKey(target, ext ? `${fileName}.${ext}` : fileName, workspaceId), contents)
    },
    'file.addTranslates': (pairs, { path, workspaceId }) => {
      const key = this.#partKey(path, 'translates', workspaceId)
      const stored = (this.parts.get(key) ?? []) as typeof pairs
      // Merges by key, and a new value replaces the stored one in its old position: a=1, b=2
      // merged with b=3, c=4 gives a=1, b=3, c=4.
      this.parts.set(key, [...new Map([...stored, ...pairs])])
    },
    'file.readFileData': (target, names, workspaceId) =>
      Object.fromEntries(
        [names]
          .flat()
          .map((name) => [name, this.parts.get(this.#partKey(target, name, workspaceId)) ?? null]),
      ),
    'file.saveFile': (source, fileId, options) => {
      // Cuts at slashes and backslashes, so paths of both kinds work. `C:\docs\Report.PDF` with
      // the id `x` gives the path `/pdf/x/x.pdf` and the name `Report`.
      const name = source.replace(/^.*[\\/]/, '')
      const [ext = ''] = /\.[^.]+$/.exec(name) ?? []
      const record = toRecord(fileId, ext.toLowerCase())
      const workspaceId = options?.workspaceId ?? this.#current().workspaceId
      this.disk.add(`${workspaceId}${record.path}`)
      // Without an extension the length is 0, and `slice(0, 0)` would leave no name, so
      // `undefined` keeps all of it. The record is only returned; it is not added to the shelf's
      // files.
      return { metadata: { ...record, name: name.slice(0, -ext.length || undefined) } }
    },
  }

  /**
   * A target with a slash is a document's path and becomes part of the key, as in
   * `first/pdf/a/a.pdf:translates`. Any other target stands for the library's root, as in
   * `first:translates`.
   */
  #partKey(target: string, name: string, workspaceId = this.#current().workspaceId) {
    return `${workspaceId}${target.includes('/') ? target : ''}:${name}`
  }

  #current(): WorkspaceRecord {
    const current = this.workspaces.find(({ isCurrent }) => isCurrent)
    if (!current) throw new Error('No workspace is current')
    return current
  }

  #addWorkspace(workspaceId: string) {
    // `isCurrent` is worked out before the push, so it is true only when the list was empty.
    this.workspaces.push({
      workspaceId,
      name: workspaceId,
      path: `/home/reader/${workspaceId}.library`,
      icon: '',
      describe: '',
      isCurrent: !this.workspaces.length,
    })
    this.shelves.set(workspaceId, {
      files: [],
      folders: [],
      trash: [],
      notes: [],
      tags: [],
      arxiv: [],
      mindMaps: [],
      summaries: [],
      wikis: new Map(),
    })
  }

  /**
   * Builds the same keys as `addFiles` and `fileExist`. A document without a workspace counts as
   * one of the current workspace. Stored parts stay.
   */
  #erase(documents: { path: string; workspaceId?: string }[]) {
    for (const { path, workspaceId } of documents)
      this.disk.delete(`${workspaceId ?? this.#current().workspaceId}${path}`)
  }
}

/**
 * The keys are in lower case, so callers must convert the extension first. Extensions without a
 * row become `unknown`.
 */
const classes: Record<string, Classify> = {
  '.pdf': 'pdf',
  '.docx': 'document',
  '.md': 'md',
  '.txt': 'md',
  '.json': 'md',
  '.epub': 'epub',
  '.mp4': 'media',
  '.mp3': 'media',
}

/**
 * The class is also the first folder of the path, so a text file with the id `n` lies at
 * `/md/n/n.txt`.
 */
function toRecord(fileId: string, ext: string): LibraryFileRecord {
  const classify = classes[ext] ?? 'unknown'
  const path = `/${classify}/${fileId}/${fileId}${ext}`
  return { fileId, name: fileId, path, ext, classify, size: 1_000_000, cTime: new Date() }
}
