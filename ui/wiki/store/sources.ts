// Adds, removes and updates the documents from which a wiki learns.
import { isEqual } from 'es-toolkit'
import type { RetrievalFile } from '../../../bridge/ai'
import type { LibraryFileRecord } from '../../common/types'
import { buildSources, getFileModifiedAt, type WikiRecord, type WikiSource } from '../record'

/**
 * Doubles as a marker: refreshSource compares a source's error with this text to tell a lost file
 * from an indexing error, and clears the error when the file is back.
 */
const MISSING = 'Source file is missing from the workspace'

export interface ReadyFile extends RetrievalFile {
  name: string
  workspaceId: string
  classify: string
}

/** Returns the sources that can be read and searched. */
export const getReadyFiles = (wiki: WikiRecord, workspaceFiles: readonly LibraryFileRecord[]): ReadyFile[] =>
  wiki.sources
    .filter(({ status }) => status === 'indexed' || status === 'stale')
    .flatMap((source) => {
      const { fileId, fileName } = source
      const file = workspaceFiles.find((one) => one.fileId === fileId)
      // The workspace's record wins. If there is none, or it lacks a path, workspace or class, the
      // details kept on the source itself are tried. A source that fails both ways yields an empty
      // array, which flatMap drops.
      return (file && toReadyFile(file)) ?? toReadyFile({ ...source, name: fileName || fileId }) ?? []
    })

function toReadyFile({
  fileId,
  name,
  path,
  workspaceId,
  classify,
}: Partial<ReadyFile> & { fileId: string }): ReadyFile | undefined {
  return path && workspaceId && classify
    ? { fileId, name: name || fileId, path, workspaceId, classify }
    : undefined
}

/**
 * An empty `fileIds` means no restriction, not an empty selection. Ids that aren't ready are
 * ignored, and the result follows the order of the wiki's sources, not that of `fileIds`.
 */
export function getReadyFilesByIds(
  wiki: WikiRecord,
  workspaceFiles: readonly LibraryFileRecord[],
  fileIds: string[] = [],
): ReadyFile[] {
  const files = getReadyFiles(wiki, workspaceFiles)
  return fileIds.length > 0 ? files.filter(({ fileId }) => fileIds.includes(fileId)) : files
}

export function withFiles(wiki: WikiRecord, files: readonly LibraryFileRecord[]): WikiRecord {
  const added = buildSources(files, wiki.subjectIds).filter(
    ({ fileId }) => !wiki.sourceFileIds.includes(fileId),
  )
  // The same record tells `WikiList.changeAll` that there is nothing to store.
  if (added.length === 0) return wiki
  return {
    ...wiki,
    sourceFileIds: [...wiki.sourceFileIds, ...added.map(({ fileId }) => fileId)],
    sources: [...wiki.sources, ...added],
  }
}

/** Removes a source with its evidence. The knowledge nodes are kept with their history. */
export function withoutSource(wiki: WikiRecord, fileId: string, updatedAt: number): WikiRecord {
  const isOther = (id: string) => id !== fileId
  // A page's status is judged by its old `sourceFileIds`. A page that merely cites the file loses
  // the citation but keeps its status, while `updatedAt` is set on every page.
  return {
    ...wiki,
    sourceFileIds: wiki.sourceFileIds.filter(isOther),
    sources: wiki.sources.filter((source) => isOther(source.fileId)),
    evidenceItems: wiki.evidenceItems.filter(({ sourceFileId }) => isOther(sourceFileId)),
    pages: wiki.pages.map((page) => ({
      ...page,
      sourceFileIds: page.sourceFileIds.filter(isOther),
      citations: page.citations.filter((citation) => isOther(citation.fileId)),
      status: page.sourceFileIds.includes(fileId) ? 'stale' : page.status,
      updatedAt,
    })),
  }
}

/** Returns the same record when all sources match their documents. */
export function refreshSources(wiki: WikiRecord, files: Map<string, LibraryFileRecord>): WikiRecord {
  const sources = wiki.sources.map((source) => {
    const refreshed = refreshSource(source, files.get(source.fileId))
    // refreshSource builds a new object each time, so an equal one is swapped for the old;
    // otherwise the identity check below would report a change on every refresh.
    return isEqual(refreshed, source) ? source : refreshed
  })
  return sources.every((source, index) => source === wiki.sources[index]) ? wiki : { ...wiki, sources }
}

function refreshSource(source: WikiSource, file: LibraryFileRecord | undefined): WikiSource {
  // The spread keeps `lastIndexedAt`, from which statusOf restores the status later. An earlier
  // error is overwritten.
  if (!file) return { ...source, isMissing: true, status: 'failed', error: MISSING }
  const lastModifiedAt = getFileModifiedAt(file)
  return {
    ...source,
    fileName: file.name || source.fileName,
    workspaceId: file.workspaceId,
    path: file.path,
    classify: file.classify,
    lastModifiedAt,
    isMissing: false,
    status: statusOf(source, lastModifiedAt),
    error: source.error === MISSING ? undefined : source.error,
  }
}

/**
 * With `lastIndexedAt` 100, a file modified at 150 is stale, even if it was missing until now; one
 * modified at 90 comes back as indexed. Without a modification time, 0 is used and the source
 * can't become stale here.
 */
function statusOf({ status, isMissing, lastIndexedAt }: WikiSource, modifiedAt = 0): WikiSource['status'] {
  if (lastIndexedAt && modifiedAt > lastIndexedAt) return 'stale'
  if (!isMissing) return status
  return lastIndexedAt ? 'indexed' : 'pending' // The status is restored when a document comes back from the trash.
}
