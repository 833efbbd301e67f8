// The documents that a request names, as they lie in the library.

import { textOf } from '../../../base/values'
import type { RetrievalFile } from '../../../bridge/ai'
import type { LibraryFileRecord } from '../../../bridge/records'
import { requireName } from '../../host'
import { type FileIndex, readLibraryFileIndex, resolveWorkspaceFilePath } from '../../library'

export interface LibraryDocument {
  fileId: string
  fileName: string
  workspaceId: string
  /** Absolute. */
  filePath: string
  /** As the record has it, relative to the library. */
  sourcePath: string
  classify: string
  parseData?: unknown
}

/** What lacks an id, a path or a workspace is no document of a library. */
export const findLibraryDocuments = (files: RetrievalFile[]): Promise<LibraryDocument[]> =>
  Promise.all(usableFiles(files).map(findDocument))

export const usableFiles = (files: unknown): RetrievalFile[] =>
  Array.isArray(files)
    ? files.filter((file) => textOf(file?.fileId) && textOf(file.path) && textOf(file.workspaceId))
    : []

async function findDocument(file: RetrievalFile): Promise<LibraryDocument> {
  const fileId = requireName(file.fileId.trim()) // it will name a file
  const workspaceId = textOf(file.workspaceId)
  const record = file.parseData ? undefined : await findRecord(workspaceId, fileId)
  return {
    fileId,
    fileName: textOf(file.name) || textOf(record?.name) || fileId,
    workspaceId,
    filePath: resolveWorkspaceFilePath(file.path, workspaceId).path,
    sourcePath: file.path,
    classify: (textOf(file.classify) || textOf(record?.classify)).toLowerCase(),
    parseData: file.parseData ?? record?.parseData,
  }
}

/** Undefined also when the list cannot be read: the document itself may still be. */
async function findRecord(workspaceId: string, fileId: string): Promise<LibraryFileRecord | undefined> {
  const records = await readLibraryFileIndex(workspaceId).catch((): FileIndex => [])
  return Array.isArray(records) ? records.find((record) => textOf(record?.fileId) === fileId) : undefined
}
