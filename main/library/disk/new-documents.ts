// A list must not name a document that a power cut could still destroy. Flushing each document to disk as it arrives
// would make large imports slow, so all new ones are flushed together before the list is written.
import { open, readdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { JobLimit } from '../../../base/job-limit'
import { appLogger, ifMissing, readProcessOutput, syncFolder } from '../../host'

/** From this number of documents on, one flush of the whole file system is faster than one for each file. */
const LARGE_BATCH_DOCUMENTS = 32

const openFiles = new JobLimit(8)

/** The folders of documents that may still be only in the system's cache, by library. */
const unflushed = new Map<string, Set<string>>()

/** Must be called when the document is complete, and before the window or a list gets its record. */
export function noteNewDocument(library: string, folder: string) {
  unflushed.set(library, (unflushed.get(library) ?? new Set<string>()).add(folder))
}

/** Throws when a document can't be flushed. It is then tried again before the next list is written. */
export async function flushNewDocuments(library: string): Promise<void> {
  const folders = [...(unflushed.get(library) ?? [])]
  if (!folders.length) return
  await flushFolders(library, folders)
  for (const folder of folders) unflushed.get(library)?.delete(folder)
}

/** Flushes the files that lie directly in these folders below `root` to disk. */
export async function flushFolders(root: string, folders: string[]): Promise<void> {
  if (folders.length >= LARGE_BATCH_DOCUMENTS && (await flushFileSystem(root))) return
  await Promise.all(folders.map((folder) => openFiles.run(() => flushFolder(folder))))
  for (const parent of new Set([...folders.map(dirname), root])) await syncFolder(parent)
}

/** Returns false where this isn't possible: Node.js has no call for it, and only Linux has a program. */
async function flushFileSystem(library: string): Promise<boolean> {
  if (process.platform !== 'linux') return false
  try {
    await readProcessOutput('sync', ['-f', library])
    return true
  } catch (error) {
    appLogger.warn('The file system of the library was not flushed as a whole:', error)
    return false
  }
}

async function flushFolder(folder: string) {
  const entries = await readdir(folder, { withFileTypes: true }).catch(ifMissing)
  for (const entry of entries ?? []) {
    if (!entry.isFile()) continue
    // Windows flushes only files that are open for writing.
    const mode = process.platform === 'win32' ? 'r+' : 'r'
    // The file is gone if the import was cancelled or the file was a temporary one.
    const file = await open(join(folder, entry.name), mode).catch(ifMissing)
    await file?.sync().finally(() => file.close())
  }
  await syncFolder(folder)
}
