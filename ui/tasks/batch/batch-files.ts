// The files that the batch dialog lists, and those that the user has chosen.
import { uniqBy } from 'es-toolkit'
import { makeAutoObservable, observableRef } from 'mobx'
import { removeFolder } from '../../common/folders'
import { generatepid } from '../../common/ids'
import type { Classify, LibraryFileRecord } from '../../common/types'
import type { DataStore, TranscriptStates, WorkspaceStore } from '../../library'
import { type BatchKind, type BatchType, batchKinds } from './batch-kinds'

const OUTSIDE_CLASSES: [RegExp, Classify][] = [
  [/\.pdf$/i, 'pdf'],
  [/\.(mp4|avi|mov|wmv|flv|mkv|webm|mp3|wav|ogg|m4a|flac|aac)$/i, 'media'],
]

export interface DroppedFile {
  name: string
  size: number
  /** Missing for a file that exists only in memory. */
  path: string | undefined
}

interface Library {
  dataStore: Pick<DataStore, 'originFileData'>
  workspaceStore: Pick<WorkspaceStore, 'allFolderList'>
}

export class BatchFiles {
  type: BatchType = 'translate'
  /** Only files in or below these folders are listed. If empty, all files are. */
  folderIds: readonly string[] = []
  outsideFiles: readonly LibraryFileRecord[] = []
  /** In the order in which they were chosen. */
  selectedIds: ReadonlySet<string> = new Set()

  readonly #library: Library
  readonly #transcripts: TranscriptStates

  constructor(library: Library, transcripts: TranscriptStates) {
    this.#library = library
    this.#transcripts = transcripts
    makeAutoObservable(this, {
      folderIds: observableRef,
      outsideFiles: observableRef,
      selectedIds: observableRef,
    })
  }

  get kind(): BatchKind {
    return batchKinds[this.type]
  }

  get listed(): LibraryFileRecord[] {
    const { dataStore, workspaceStore } = this.#library
    const folders = new Set(
      this.folderIds.flatMap((id) => [...removeFolder(workspaceStore.allFolderList, id, true).ids]),
    )
    const isListed = ({ classify, folderId = '' }: LibraryFileRecord) =>
      classify === this.kind.reads && (!folders.size || folders.has(folderId))
    return [...this.outsideFiles, ...dataStore.originFileData.filter(isListed)]
  }

  /** Only files that the list shows. */
  get selected(): LibraryFileRecord[] {
    const listed = new Map(this.listed.map((file) => [file.fileId, file]))
    return [...this.selectedIds].flatMap((fileId) => listed.get(fileId) ?? [])
  }

  /** Whether the work would replace subtitles of the file, as far as that has been looked up. */
  replacesSubtitlesOf({ fileId }: LibraryFileRecord): boolean {
    return Boolean(this.kind.replacesSubtitles) && this.#transcripts.statusOf(fileId) === 'ready'
  }

  /** Looks up a listed file. The result of a file outside the library is stored beside it and replaces nothing. */
  async lookUpSubtitles(file: LibraryFileRecord) {
    if (this.kind.replacesSubtitles && !this.outsideFiles.includes(file))
      await this.#transcripts.checkNew([file])
  }

  /** Returns how many of the selected files have subtitles now that the work would replace. */
  async countReplaced(): Promise<number> {
    const { selected, outsideFiles } = this
    if (!this.kind.replacesSubtitles) return 0
    await this.#transcripts.check(selected.filter((file) => !outsideFiles.includes(file)))
    return selected.filter((file) => this.replacesSubtitlesOf(file)).length
  }

  setType(type: BatchType) {
    this.type = type
    this.outsideFiles = this.outsideFiles.filter(({ classify }) => classify === this.kind.reads)
    this.select(this.selected)
  }

  setFolderIds(folderIds: readonly string[]) {
    this.folderIds = folderIds
    this.select(this.selected)
  }

  select(files: LibraryFileRecord[]) {
    this.selectedIds = new Set(files.map(({ fileId }) => fileId))
  }

  toggle(fileId: string) {
    const ids = new Set(this.selectedIds)
    if (!ids.delete(fileId)) ids.add(fileId)
    this.selectedIds = ids
  }

  /** Lists and selects the dropped files that this kind of work accepts. Returns whether it accepted all. */
  addDropped(dropped: DroppedFile[]): boolean {
    const accepted = dropped
      .flatMap((file) => toOutsideFile(file) ?? [])
      .filter(({ classify }) => classify === this.kind.reads)
    this.outsideFiles = uniqBy([...this.outsideFiles, ...accepted], ({ path }) => path)
    const paths = new Set(accepted.map(({ path }) => path))
    this.select([...this.selected, ...this.outsideFiles.filter(({ path }) => paths.has(path))])
    return accepted.length === dropped.length
  }

  /** Resets the dialog after a submit. The dropped files and the folder filter stay. */
  finish() {
    this.select([])
    this.setType('translate')
  }

  reset() {
    this.outsideFiles = []
    this.folderIds = []
    this.finish()
  }
}

function toOutsideFile({ name, size, path }: DroppedFile): LibraryFileRecord | undefined {
  const [, classify] = OUTSIDE_CLASSES.find(([ending]) => ending.test(name)) ?? []
  if (!path || !classify) return undefined
  const ext = name.slice(name.lastIndexOf('.') + 1)
  const fileId = `external-${generatepid()}`
  return { fileId, name, size, ext, cTime: Date.now(), classify, folderId: '', workspaceId: '', path }
}
