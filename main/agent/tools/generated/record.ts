// Adds a file in the library to its list of documents, and notifies the window.
import { stat } from 'node:fs/promises'
import { dirname, parse } from 'node:path'
import { isRecord, messageOf, textOf } from '../../../../base/values'
import type { FolderRecord, LibraryFileRecord } from '../../../../bridge/records'
import { appLogger, notify, writeJson } from '../../../host'
import {
  classifyExtension,
  METADATA,
  noteNewDocument,
  readLibraryList,
  sideFileIn,
  toLibraryRelative,
  updateLibraryFileIndex,
} from '../../../library'
import type { ToolContext } from '../tool'
import { resolveToolWorkspace } from '../workspace'
import { extensionOf } from './file-names'
import { type ContentCacheResult, NO_CONTENT_CACHE, writeContentCache, writeCover } from './side-files'

const BYTES_PER_MB = 1024 * 1024

export interface GeneratedFileResult {
  sourcePath: string
  targetPath: string
  file: LibraryFileRecord
  /** Empty when the document has no cover. */
  coverUrl: string
  cache: ContentCacheResult
  storageMode?: 'in-place'
}

export interface NewDocument {
  fileId: string
  sourcePath: string
  /** Where the file lies in the library. */
  targetPath: string
  /** The record stores this name without the extension. */
  fileName: string
  folderId?: string
  coverSourcePath?: string
  /** The file's record, if it is already listed. */
  existing?: LibraryFileRecord
}

export async function listDocument(
  document: NewDocument,
  context: ToolContext,
): Promise<GeneratedFileResult> {
  const { workspacePath: library, workspaceId } = await resolveToolWorkspace(context)
  const { sourcePath, targetPath, existing } = document
  const cover = await writeCover(library, targetPath, document.coverSourcePath)
  const file: LibraryFileRecord = {
    ...existing,
    fileId: document.fileId,
    folderId: (await knownFolderId(library, document.folderId)) ?? existing?.folderId ?? '',
    workspaceId: workspaceId ?? existing?.workspaceId ?? '',
    name: parse(document.fileName).name,
    ...(await describeFile(library, targetPath, existing)),
    ...(cover && { coverUrl: toLibraryRelative(library, cover) }),
  }
  await writeJson(sideFileIn(library, targetPath, METADATA), file).catch((error) => {
    appLogger.warn('[agent][file-import] metadata not written', { targetPath, error: messageOf(error) })
  })
  const cache = isEdited(existing) ? NO_CONTENT_CACHE : await writeContentCache(library, targetPath)
  noteNewDocument(library, dirname(targetPath))
  await updateLibraryFileIndex(library, (records) => [
    file,
    ...records.filter(({ fileId, path }) => fileId !== file.fileId && path !== file.path),
  ])
  // Nothing may be awaited before the push. A list that the window has sent meanwhile lacks the record, and the window
  // sends it again only if the push arrives before that list's reply.
  const placement = {
    sourcePath,
    targetPath,
    ...(sourcePath === targetPath && { storageMode: 'in-place' as const }),
  }
  notify(context.window, 'agent:file-stored', { file, ...placement })
  return { ...placement, file, coverUrl: file.coverUrl ?? '', cache }
}

/** A document whose folder doesn't exist would be invisible in the library, so an unknown folder is dropped. */
async function knownFolderId(library: string, given: string | undefined): Promise<string | undefined> {
  const id = textOf(given)
  const folders = id ? await readLibraryList<FolderRecord>(library, 'folder.json') : []
  return folders.find(({ folderId }) => folderId === id)?.folderId
}

async function describeFile(library: string, path: string, existing: LibraryFileRecord | undefined) {
  const { size, birthtimeMs, mtimeMs } = await stat(path)
  const ext = extensionOf(path)
  const cTime = existing?.cTime || Date.now()
  return {
    path: toLibraryRelative(library, path),
    size,
    byteSize: `${(size / BYTES_PER_MB).toFixed(2)} MB`,
    ext,
    classify: classifyExtension(ext),
    cTime,
    bTime: Math.trunc(birthtimeMs) || cTime,
    mTime: Math.trunc(mtimeMs) || cTime,
  }
}

/** The editor stores the user's changes in the same side file as the text cache. */
const isEdited = (record: LibraryFileRecord | undefined) =>
  isRecord(record?.parseData) && record.parseData.storageType === 'rich-text-file'
