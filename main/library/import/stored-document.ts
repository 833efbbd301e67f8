// What follows when a document lies in its folder, whichever way it came: its record, its facts and its backup.
import type { Stats } from 'node:fs'
import { dirname, join } from 'node:path'
import type { Classify, LibraryFileRecord } from '../../../bridge/records'
import {
  appLogger,
  ensureFolder,
  inside,
  readSetting,
  readWorkspaceList,
  storeSetting,
  writeJson,
} from '../../host'
import { classifyExtension, toLibraryRelative } from '../disk/files'
import { copyFileWithProgress } from '../disk/host-files'
import { isMissingPdfRuntimeError, type PdfFacts, readPdfFacts } from '../documents'

export interface StoredDocument {
  fileId: string
  name: string
  ext: string
  path: string
  library: string
  stats: Stats
}

export function createRecord({ library, path, stats, ...document }: StoredDocument): LibraryFileRecord {
  return {
    ...document,
    path: toLibraryRelative(library, path),
    size: stats.size,
    classify: classifyExtension(document.ext),
    cTime: new Date(),
    stat: { ...stats, ...datesOf(stats) },
  }
}

/** Newer versions of Node.js keep the dates out of a copy. */
const datesOf = ({ atime, mtime, ctime, birthtime }: Stats) => ({ atime, mtime, ctime, birthtime })

/** Holds the record beside the document. */
export const METADATA = 'metadata.json'

export const writeMetadata = (path: string, record: LibraryFileRecord): Promise<void> =>
  writeJson(join(dirname(path), METADATA), record)

/** What a PDF says about itself. Nothing for other documents, and for a file that the PDF engine can't make out. */
export async function readFacts(
  path: string,
  classify: Classify,
  signal?: AbortSignal,
): Promise<Partial<PdfFacts>> {
  if (classify !== 'pdf') return {}
  try {
    return await readPdfFacts(path, signal)
  } catch (error) {
    if (!isMissingPdfRuntimeError(error)) throw error
    const message = '[file] document metadata extraction skipped due to missing runtime dependency'
    appLogger.warn(message, { filePath: path, classify, error })
    return {}
  }
}

/** Copies the document to where the user's settings want plain copies. A failure is no failure of the import. */
export async function backUpDocument(
  path: string,
  library: string,
  fileName: string,
  workspaceName?: string,
): Promise<void> {
  const { enabled, backupType, targetPath } = readSetting('backup') ?? {}
  if (!enabled || backupType !== 'files' || !targetPath) return
  try {
    const name = workspaceName || workspaceOf(library)?.name
    const folder = inside(targetPath, `${name}_files`)
    const copy = folder && inside(folder, fileName)
    if (!copy) throw new Error(`"${name}" and "${fileName}" name no place for a copy`)
    await ensureFolder(folder)
    await copyFileWithProgress(path, copy)
    await storeSetting('backup', { ...readSetting('backup'), lastBackupTime: Date.now() })
  } catch (error) {
    appLogger.error('Failed to back up a document:', error)
  }
}

export const workspaceOf = (library: string) => readWorkspaceList().find(({ path }) => path === library)
