// The files that the batch dialog lists, and those that the user has chosen.
import { partition, uniqBy } from 'es-toolkit'
import { makeAutoObservable, observableRef } from 'mobx'
import { removeFolder } from '../../common/folders'
import type { Sivu } from '../../common/host'
import { generatepid } from '../../common/ids'
import { hasParseResult } from '../../common/parse-result'
import type { Classify, LibraryFileRecord, OpenRecord } from '../../common/types'
import type { DataStore, TranscriptStates, TranslatesStore, WorkspaceStore } from '../../library'
import { kindOf } from '../kinds'
import { hasOutput } from '../kinds/task-files'
import { type BatchKind, type BatchType, batchKinds } from './batch-kinds'
import { TranslatedDocuments } from './translated-documents'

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
  translatesStore: Pick<TranslatesStore, 'read'>
}

export interface RepeatedWork {
  /** The number of files that have such a result. */
  count: number
  /** Whether parts of these results would be removed and not made anew. */
  losesParts: boolean
}

/** Knows which files have a result of earlier work already. */
interface EarlierResults {
  /** As far as the file has been looked up. With the task's config, only what it would do again counts. */
  has(file: LibraryFileRecord, config?: OpenRecord): boolean
  /** Whether the task would remove parts of the result and not make them anew. */
  losesParts?(file: LibraryFileRecord, config: OpenRecord): boolean
  /** Missing if the records of the files tell it. */
  lookUp?(files: LibraryFileRecord[]): Promise<void>
  /** For a row that is shown, which needs no new answer each time. */
  lookUpShown?(files: LibraryFileRecord[]): Promise<void>
}

export class BatchFiles {
  type: BatchType = 'translate'
  /** Only files in or below these folders are listed. If empty, all files are. */
  folderIds: readonly string[] = []
  outsideFiles: readonly LibraryFileRecord[] = []
  /** In the order in which they were chosen. */
  selectedIds: ReadonlySet<string> = new Set()

  readonly #library: Library
  readonly #host: Sivu
  readonly #earlierResults: Record<BatchType, EarlierResults>

  constructor(library: Library, transcripts: TranscriptStates, host: Sivu) {
    this.#library = library
    this.#host = host
    const translated = new TranslatedDocuments(library.translatesStore)
    this.#earlierResults = {
      translate: {
        has: (file, config) => translated.isTranslated(file, config),
        losesParts: (file, config) => translated.losesPages(file, config),
        lookUp: (files) => translated.check(files),
        lookUpShown: (files) => translated.check(files),
      },
      toMd: { has: hasParseResult },
      transcript: {
        has: ({ fileId }) => transcripts.statusOf(fileId) === 'ready',
        lookUp: (files) => transcripts.check(files),
        lookUpShown: (files) => transcripts.checkNew(files),
      },
    }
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

  /** Whether the file has a result of such work already, as far as that has been looked up. */
  hasResult(file: LibraryFileRecord): boolean {
    return this.#earlierResults[this.type].has(file)
  }

  /** Looks up a listed file. The results of a file outside the library are looked up only before work begins. */
  async lookUpResult(file: LibraryFileRecord) {
    if (!this.outsideFiles.includes(file)) await this.#earlierResults[this.type].lookUpShown?.([file])
  }

  /** Returns what a task with this config would do again for the selected files. */
  async findRepeated(config: OpenRecord): Promise<RepeatedWork> {
    const results = this.#earlierResults[this.type]
    const [outside, listed] = partition(this.selected, (file) => this.outsideFiles.includes(file))
    await results.lookUp?.(listed)
    const repeated = listed.filter((file) => results.has(file, config))
    const losesParts = repeated.some((file) => results.losesParts?.(file, config))
    const haveResults = await Promise.all(outside.map((file) => this.#hasResultBeside(file, config)))
    return { count: repeated.length + haveResults.filter(Boolean).length, losesParts }
  }

  async #hasResultBeside(file: LibraryFileRecord, config: OpenRecord): Promise<boolean> {
    const name = this.kind.resultName(file, config)
    return name ? hasOutput(this.#host, file, kindOf({ taskType: this.type }).outputFolder, name) : false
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
