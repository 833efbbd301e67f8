// What follows when a document lies in its folder, whichever way it came: its record and its facts.
import type { Stats } from 'node:fs'
import { dirname, join } from 'node:path'
import type { Classify, LibraryFileRecord } from '../../../bridge/records'
import { appLogger, readWorkspaceList, writeJson } from '../../host'
import { classifyExtension, toLibraryRelative } from '../disk/files'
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

export const workspaceOf = (library: string) => readWorkspaceList().find(({ path }) => path === library)
