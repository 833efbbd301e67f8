// Creates the record of a document that lies in its folder, after an import as well as a download.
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

/** In newer versions of Node.js, the dates are getters, which spreading leaves out. */
const datesOf = ({ atime, mtime, ctime, birthtime }: Stats) => ({ atime, mtime, ctime, birthtime })

/** The file beside the document that holds its record. */
export const METADATA = 'metadata.json'

export const writeMetadata = (path: string, record: LibraryFileRecord): Promise<void> =>
  writeJson(join(dirname(path), METADATA), record)

/**
 * Returns the page count and metadata of a PDF. Returns nothing for other documents, and for a file that the PDF engine
 * can't read.
 */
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
