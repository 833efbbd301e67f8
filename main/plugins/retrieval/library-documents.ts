// Finds the documents of a request in the library.

import { textOf } from '../../../base/values'
import type { RetrievalFile } from '../../../bridge/ai'
import type { LibraryFileRecord } from '../../../bridge/records'
import { requireName } from '../../host'
import { type FileIndex, readLibraryFileIndex, resolveWorkspaceFilePath } from '../../library'

export interface LibraryDocument {
  fileId: string
  fileName: string
  workspaceId: string
  /** The absolute path. */
  filePath: string
  /** The path in the record, relative to the library. */
  sourcePath: string
  classify: string
  parseData?: unknown
}

/** Leaves out files without an id, a path or a workspace, because they don't belong to a library. */
export const findLibraryDocuments = (files: RetrievalFile[]): Promise<LibraryDocument[]> =>
  Promise.all(usableFiles(files).map(findDocument))

export const usableFiles = (files: unknown): RetrievalFile[] =>
  Array.isArray(files)
    ? files.filter((file) => textOf(file?.fileId) && textOf(file.path) && textOf(file.workspaceId))
    : []

async function findDocument(file: RetrievalFile): Promise<LibraryDocument> {
  const fileId = requireName(file.fileId.trim()) // The vectors are stored in a file with this name.
  const workspaceId = textOf(file.workspaceId)
  const record = file.parseData ? undefined : await findRecord(workspaceId, fileId)
  return {
    fileId,
    fileName: textOf(file.name) || textOf(record?.name) || fileId,
    workspaceId,
    filePath: (await resolveWorkspaceFilePath(file.path, workspaceId)).path,
    sourcePath: file.path,
    classify: (textOf(file.classify) || textOf(record?.classify)).toLowerCase(),
    parseData: file.parseData ?? record?.parseData,
  }
}

/** Returns undefined when the list can't be read, because the document itself may still be readable. */
async function findRecord(workspaceId: string, fileId: string): Promise<LibraryFileRecord | undefined> {
  const records = await readLibraryFileIndex(workspaceId).catch((): FileIndex => [])
  return Array.isArray(records) ? records.find((record) => textOf(record?.fileId) === fileId) : undefined
}
