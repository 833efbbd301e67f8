// The library of the workspace that the window shows: its documents, trash and notes, and further data of each
// document. Changes are visible at once. They are sent to the host as whole lists, and the promises resolve when these
// are stored.
import { makeObservable, observableRef, runInAction } from 'mobx'
import { restoreError, type SentError } from '../../../base/errors/coded-error'
import type { Notifications } from '../../../bridge/pushes'
import { eventBus } from '../../common/events'
import type { Sivu } from '../../common/host'
import { storeMessage } from '../../common/texts'
import type {
  DamagedFile,
  DamagedRecords,
  DeepLinkNavigation,
  DownloadProgress,
  LibraryFileRecord,
  NoteData,
  OpenRecord,
  PushMessage,
  TrashEntry,
} from '../../common/types'
import { toast } from '../../kit'
import { isBlankNoteData } from '../../rich-text'
import { reportDamagedFile, reportDamagedRecords } from '../damaged-records'
import { type DownloadItem, Downloads, type FinishedDownload } from '../import/downloads'
import { FileImport, type ImportSource } from '../import/file-import'
import type { ImportQueue } from '../import/import-queue'
import { Intake, type NewDocumentOptions } from '../import/intake'
import { reportLeftOut } from '../import/left-out'
import { LinkImport } from '../import/link-import'
import type { WorkspaceList, WorkspaceSession } from '../session'
import { Arrivals, toListed, withFirst } from './arrivals'
import { currentWorkspace, type LibraryLists } from './library-lists'
import { changesBetween, withSavedNote } from './notes'
import type { LibraryTrash } from './trash'

interface AnnotatedFile extends LibraryFileRecord {
  annotations: OpenRecord[]
}

const PUSH_KEY = 'DataMessage'

export class DataStore {
  /** The note that was saved last, and the editor that saved it. An editor ignores the changes that it made itself. */
  updateNoteId: string | null = null
  editorId: string | null = null
  /** Documents whose annotations were saved in this run. */
  annotations: AnnotatedFile[] = []
  /** A link from outside the application, until its page has opened. */
  deepLinkData: DeepLinkNavigation | null = null
  /** The document of such a link, for readers that don't find it in the list. */
  deepLinkFile: LibraryFileRecord | null = null

  readonly #host: Sivu
  readonly #session: WorkspaceSession
  readonly #lists: LibraryLists
  readonly #trash: LibraryTrash
  readonly #arrivals: Arrivals
  readonly #intake: Intake
  readonly #fileImport: FileImport
  readonly #linkImport: LinkImport
  readonly #downloads: Downloads

  constructor(host: Sivu, session: WorkspaceSession, lists: LibraryLists, trash: LibraryTrash) {
    this.#host = host
    this.#session = session
    this.#lists = lists
    this.#trash = trash
    this.#arrivals = new Arrivals(host, session, lists)
    this.#intake = new Intake(host)
    this.#fileImport = new FileImport(host, session, lists, this.#arrivals, this.#intake)
    this.#linkImport = new LinkImport(host, lists, this.#arrivals)
    this.#downloads = new Downloads(host, lists, this.#arrivals, this.#intake)
    makeObservable(this, {
      updateNoteId: observableRef,
      editorId: observableRef,
      annotations: observableRef,
      deepLinkData: observableRef,
      deepLinkFile: observableRef,
    })
  }

  /** Newest first, like the trash. */
  get originFileData(): LibraryFileRecord[] {
    return this.#lists.files.value
  }

  /** False while no documents are loaded. None can be changed then. */
  get areFilesOpen(): boolean {
    return this.#lists.files.isOpen
  }

  /** Whether the list is empty only because it could not be loaded. */
  get areFilesUnknown(): boolean {
    const { isOpen, failure, value } = this.#lists.files
    return !isOpen && failure !== undefined && !value.length
  }

  get trashData(): TrashEntry[] {
    return this.#lists.trash.value
  }

  /** Last changed first. */
  get noteData(): NoteData[] {
    return this.#lists.notes.value
  }

  /** False while no notes are loaded. None can be stored then. */
  get areNotesOpen(): boolean {
    return this.#lists.notes.isOpen
  }

  /** Why the notes could not be loaded. */
  get noteFailure(): Error | undefined {
    return this.areNotesOpen ? undefined : this.#lists.notes.failure
  }

  get mindMapData(): Map<string, unknown> {
    return this.#lists.mindMaps.value
  }

  get summaryData(): Map<string, unknown> {
    return this.#lists.summaries.value
  }

  get arxivData(): OpenRecord[] {
    return this.#lists.arxiv.value
  }

  /** Listens to the host's messages, and loads all lists of the workspace, also its folders and tags. */
  initData(): Promise<void> {
    this.#host.handleMessage(this.messageHandler, PUSH_KEY)
    return this.#session.reload()
  }

  getFileData(fileId: string | undefined): LibraryFileRecord | undefined {
    return fileId ? filesById(this.originFileData).get(fileId) : undefined
  }

  /** Part of the store's contract, like `getSummaryData`. Nothing in the window calls them yet. */
  getMindMapData = (fileId: string) => this.mindMapData.get(fileId)
  getSummaryData = (fileId: string) => this.summaryData.get(fileId)

  // Documents

  /** Adds a new document that the host has already stored in the current workspace. Only tests call this so far. */
  async setFileData(file: LibraryFileRecord, folderId = '') {
    if (!file.fileId) return undefined
    const workspace = currentWorkspace(this.#lists)
    const record = toListed(file, folderId, workspace)
    await this.#arrivals.add([record], workspace)
    return record
  }

  /** Changes fields of one document, or of several with one write. */
  async updateFileData(patch: Partial<LibraryFileRecord>, fileId: string | string[]) {
    await this.#changeFiles([fileId].flat(), (file) => ({ ...file, ...patch }))
  }

  async updateFile(file: LibraryFileRecord) {
    await this.#changeFiles([file.fileId], () => file)
  }

  /** Changes the tags of several documents with one write. */
  async changeTags(files: LibraryFileRecord[], change: (tags: string[]) => string[]) {
    await this.#changeFiles(
      files.map(({ fileId }) => fileId),
      (file) => ({ ...file, tags: change(file.tags ?? []) }),
    )
  }

  /** Removes a deleted tag from all documents. */
  async removeTagFromFiles(uuid: string) {
    const tagged = this.originFileData.filter(({ tags }) => tags?.includes(uuid)).map(({ fileId }) => fileId)
    await this.#changeFiles(tagged, (file) => ({ ...file, tags: file.tags?.filter((tag) => tag !== uuid) }))
  }

  async #changeFiles(fileIds: string[], change: (file: LibraryFileRecord) => LibraryFileRecord) {
    const ids = new Set(fileIds.filter((fileId) => this.getFileData(fileId)))
    if (!ids.size) return
    await this.#session.change(this.#lists.files, (list) =>
      list.map((file) => (ids.has(file.fileId) ? change(file) : file)),
    )
  }

  // Import

  /** The running imports, which can be observed and cancelled. */
  get importQueue(): ImportQueue {
    return this.#fileImport.queue
  }

  /** Imports one file for another feature, without showing it among the imports. */
  createFile = (source: ImportSource, folderId?: string, options?: NewDocumentOptions) =>
    this.#fileImport.createFile(source, folderId, options)

  /** Imports all files and opens the reader when there is only one. Rejects when one could not be imported. */
  checkFile = (sources?: ImportSource[], folderId?: string) => this.#fileImport.checkFile(sources, folderId)

  /** Shows the open dialog. Resolves when the files are chosen, before they are imported. */
  selectFile = (folderId?: string) => this.#fileImport.selectFile(folderId)
  openFileDialog = () => this.#fileImport.openFileDialog()

  /** Imports dropped files. Callers must read them from the event before they await anything: it is emptied then. */
  dropFile = (files: File[], folderId?: string) => this.#fileImport.dropFile(files, folderId)

  /** Saves a web page. Returns the existing document when the address is already saved. */
  addLink = (address: string, folderId?: string, title?: string) =>
    this.#linkImport.add(address, folderId, title)

  downloadFile = (items: DownloadItem[], folderId?: string) => this.#downloads.start(items, folderId)

  /**
   * Creates the document that the reader of a Markdown, text or JSON file edits, or returns null for other files. Part
   * of the store's contract; nothing in the window calls it yet.
   */
  async initializeMarkdownFileContent(file: LibraryFileRecord, text?: string) {
    if (!file.path || file.classify !== 'md') return null
    const { document, parseData } = await this.#intake.storeContent(file, text)
    await this.updateFileData({ parseData }, file.fileId)
    return document
  }

  // Trash

  /**
   * Moves entries to the trash. `toTrashEntry` creates that of a document. For a folder, `folderIds` includes
   * subfolders.
   */
  deleteFile = (entries: TrashEntry[], folderIds?: ReadonlySet<string>) =>
    this.#trash.moveIn(entries, folderIds)
  revertFile = (entries: TrashEntry[]) => this.#trash.restore(entries)
  /** Deletes for good. Returns whether all files are gone from the disk. */
  removeCompletelyFile = (entries: TrashEntry[]) => this.#trash.erase(entries)

  // Notes

  /**
   * Stores a note. A new note is not stored while it is blank. `changed` is the version that was changed, if the list has
   * a newer one, which this note replaces.
   */
  async updateNote(note: NoteData, editorId: string | null = null, changed?: NoteData): Promise<true> {
    const known = this.noteData.find(({ noteId }) => noteId === note.noteId)
    if (!known && isBlankNoteData(note)) return true
    // The clock of the computer that has written the last version may be ahead.
    const now = Math.max(Date.now(), (known?.updateTime ?? 0) + 1)
    const { workspaceId } = currentWorkspace(this.#lists)
    const saving = this.#session.change(
      this.#lists.notes,
      (list) => withSavedNote(list, note, workspaceId, now),
      undefined,
      changed && ((list) => list.map((one) => (one.noteId === changed.noteId ? changed : one))),
    )
    this.#setLastEditor(note.noteId, editorId)
    await saving
    return true
  }

  /** Saves what a screen has changed in its copy of the list. The host removes the pictures of the `deleted` note. */
  async updateNoteData(list: NoteData[], deleted?: NoteData, editorId?: string) {
    const saving = this.#session.change(
      this.#lists.notes,
      changesBetween(this.noteData, list),
      (notes, base) => this.#host.file.updateNoteData(notes, deleted, base),
    )
    this.#setLastEditor(deleted?.noteId ?? null, editorId ?? this.editorId)
    await saving
  }

  #setLastEditor(noteId: string | null, editorId: string | null) {
    runInAction(() => {
      this.updateNoteId = noteId
      this.editorId = editorId
    })
  }

  // Further data of each document

  async updateAnnotations(annotations: OpenRecord[], file: LibraryFileRecord, base?: OpenRecord[]) {
    const { fileId, path, workspaceId } = file
    if (!path || !workspaceId) {
      console.error('文件缺少必要的路径信息:', file)
      return
    }
    try {
      await this.#host.file.updateAnnotations(annotations, path, workspaceId, base)
    } catch (error) {
      console.error('更新标注数据失败:', error)
      throw error
    }
    const others = this.annotations.filter((one) => one.fileId !== fileId)
    runInAction(() => {
      this.annotations = annotations.length ? [...others, { ...file, annotations }] : others
    })
  }

  /** Part of the store's contract, like `setSummaryData`. Nothing in the window calls them yet. */
  setMindMapData = (fileId: string, data: OpenRecord) => this.#merge(this.#lists.mindMaps, fileId, data)
  setSummaryData = (fileId: string, data: OpenRecord) => this.#merge(this.#lists.summaries, fileId, data)

  #merge(list: WorkspaceList<Map<string, unknown>>, fileId: string, data: OpenRecord) {
    return this.#session.change(list, (records) =>
      new Map(records).set(fileId, { ...(records.get(fileId) as OpenRecord | undefined), ...data }),
    )
  }

  // arXiv favourites

  /** Part of the store's contract. The window reads `arxivData`. */
  async getArxivPapers(): Promise<OpenRecord[]> {
    return this.arxivData
  }

  async updateArxivPaper(paper: OpenRecord, isRemoved = false) {
    // Favourites of earlier versions can have a shorter id, which several old papers share.
    const isSame = ({ arxivId, absLink }: OpenRecord) =>
      arxivId === paper.arxivId || Boolean(absLink && absLink === paper.absLink)
    await this.#session.change(this.#lists.arxiv, (list) => {
      if (isRemoved) return list.filter((other) => !isSame(other))
      return list.some(isSame) ? list : [...list, { ...paper, isFavorate: true }]
    })
  }

  // Links from outside

  setDeepLinkData(link: DeepLinkNavigation | null) {
    runInAction(() => {
      this.deepLinkData = link
    })
  }

  setDeepLinkFile(file: LibraryFileRecord | null) {
    runInAction(() => {
      this.deepLinkFile = file
    })
  }

  // Messages of the host

  messageHandler = (_event: unknown, { type, data }: PushMessage) => {
    switch (type) {
      case 'download-file-progress':
        eventBus.emit('update:download:file:progress', data as DownloadProgress)
        break
      case 'download-file-done':
        this.#downloads.finish(data as FinishedDownload).catch((error) => {
          console.error('A downloaded document was not listed:', error)
        })
        break
      case 'file-import-progress': {
        const { fileId, progress } = data as { fileId: string; progress: number }
        this.importQueue.get(fileId)?.report(progress)
        break
      }
      case 'records-kept-aside':
        reportDamagedRecords(data as DamagedRecords)
        break
      case 'document-backup-failed':
        toast.error(storeMessage('sivu5303', '新文档未能备份'), restoreError(data as SentError))
        break
      case 'archive-left-out':
        reportLeftOut(data as Notifications['archive-left-out'])
        break
      case 'file-put-aside':
        reportDamagedFile(data as DamagedFile)
        break
      case 'agent:file-stored':
        this.#showStoredFile((data as { file?: LibraryFileRecord }).file)
    }
  }

  /** Shows a document that the host has already added to its stored list. */
  #showStoredFile(file: LibraryFileRecord | undefined) {
    const { workspaceId } = currentWorkspace(this.#lists)
    if (!file?.fileId || (file.workspaceId && file.workspaceId !== workspaceId)) return
    const record = { ...file, folderId: file.folderId ?? '', workspaceId }
    this.#session.adopt(this.#lists.files, (list) => withFirst(list, [record]))
  }
}

const indexes = new WeakMap<LibraryFileRecord[], Map<string, LibraryFileRecord>>()

/** Lists are replaced, never changed in place, so each needs its index only once. */
function filesById(files: LibraryFileRecord[]): Map<string, LibraryFileRecord> {
  const index = indexes.get(files) ?? new Map(files.map((file) => [file.fileId, file]))
  indexes.set(files, index)
  return index
}
