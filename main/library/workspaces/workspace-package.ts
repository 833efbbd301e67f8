// Exports a whole workspace as a zip archive, and imports one into another workspace.

import { cp, lstat, readdir, rm, stat } from 'node:fs/promises'
import { basename, dirname, extname, join, resolve } from 'node:path'
import { CodedError, toSentError } from '../../../base/errors/coded-error'
import { isRecord } from '../../../base/values'
import type { FolderRecord, WorkspaceRecord } from '../../../bridge/records'
import {
  appLogger,
  ensureFolder,
  entryOf,
  extractForeignZip,
  getAppPaths,
  hostText,
  loadJson,
  type RequestGroup,
  updateJson,
} from '../../host'
import type { Dialogs } from '../../platform'
import { listFolder } from '../disk/host-files'
import { requireLibraryFolder } from '../disk/library-presence'
import { flushNewDocuments } from '../disk/new-documents'
import { listSchema } from '../disk/record-schemas'
import { usableRecords } from '../disk/usable-records'
import { zipFolder } from '../export/zip-folder'
import { libraryLists, listNameOf } from '../lists/library-lists'
import { localize } from '../sync/merge/localize'
import { documentsOf } from '../sync/merge/trash-places'
import { copyPackagedDocuments } from './packaged-documents'
import { isLibrary } from './workspace-list'

export const workspacePackageRequests: RequestGroup = ({ platform: { dialogs } }) => ({
  'workspace.exportWorkspace': (workspace) => exportWorkspace(dialogs, workspace),
  'workspace.importWorkspace': (target) => importWorkspace(dialogs, target),
})

async function exportWorkspace(dialogs: Dialogs, { name, path: library }: WorkspaceRecord) {
  requireLibrary(library)
  await requireLibraryFolder(library)
  if (await isEmptyLibrary(library)) throw new CodedError('emptyWorkspace', { name })
  const path = await dialogs.save({
    title: hostText('exportWorkspace'),
    buttonLabel: hostText('export'),
    defaultPath: `${name}.zip`,
    filters: [{ name: 'ZIP', extensions: ['zip'] }],
  })
  if (!path) return { success: false }
  await zipFolder(library, path)
  return { success: true, path }
}

/** Returns whether the library has no files except lists without records. */
async function isEmptyLibrary(library: string): Promise<boolean> {
  for (const { name, file } of await listFolder(library))
    if (!name.startsWith('.') && (await stat(file)).size > '[]'.length) return false
  return true
}

async function importWorkspace(dialogs: Dialogs, target: WorkspaceRecord) {
  requireLibrary(target.path)
  const [picked] = await dialogs.open({
    title: hostText('importWorkspace'),
    buttonLabel: hostText('import'),
    filters: [
      { name: 'ZIP', extensions: ['zip'] },
      { name: hostText('allFiles'), extensions: ['*'] },
    ],
  })
  if (!picked) return { success: false }
  // The system's dialog can offer files or folders, but not both. Choosing `file.json` therefore imports the folder
  // around it.
  const source = basename(picked) === 'file.json' ? dirname(picked) : picked
  const staged = entryOf(join(getAppPaths().sivuData.path, UNPACKED_PACKAGES), basename(source))
  if (resolve(source) === staged) return importStaged(staged, target) // Earlier versions left their copies there.
  try {
    await stage(source, staged)
    return await importStaged(staged, target)
  } finally {
    // The documents are in the library already, so a copy that stays is no failure of the import.
    await rm(staged, { recursive: true, force: true, maxRetries: 3 }).catch((error) =>
      appLogger.warn('An unpacked workspace package stays:', error),
    )
  }
}

async function importStaged(staged: string, target: WorkspaceRecord) {
  const lists = await readJsonFilesOfFolder(staged)
  if (!lists['file.json'] && !lists['folder.json']) {
    const { message, reason } = toSentError(new CodedError('noWorkspaceInPackage', {}))
    return { success: false, message, reason }
  }
  await mergeIntoLibrary(staged, lists, target)
  return { success: true, data: lists }
}

function requireLibrary(path: string) {
  if (!isLibrary(path)) throw new Error(`"${path}" is no workspace's library`)
}

/** The name of the folder for unpacked archives, in the folder of the application's data. */
export const UNPACKED_PACKAGES = 'tempData'

/** Unpacks an archive, or copies a folder. An older copy of the same name is deleted first. */
async function stage(source: string, staged: string): Promise<void> {
  await rm(staged, { recursive: true, force: true })
  await ensureFolder(staged)
  if (extname(source).toLowerCase() === '.zip') await extractForeignZip(source, staged)
  else if ((await stat(source)).isDirectory()) await copyFolder(source, staged)
  else {
    throw new CodedError(
      'noWorkspaceInPackage',
      {},
      { message: `"${basename(source)}" is no archive of a workspace` },
    )
  }
}

/** Leaves out links, because they may lead to any file of the user's. */
const copyFolder = (source: string, target: string) =>
  cp(source, target, {
    recursive: true,
    preserveTimestamps: true, // The import compares them to find the newer side file.
    filter: async (path) => !(await lstat(path)).isSymbolicLink(),
  })

type Lists = Record<string, unknown>

async function readJsonFilesOfFolder(folder: string): Promise<Lists> {
  const lists: Lists = {}
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    if (!entry.isFile() || extname(entry.name).toLowerCase() !== '.json') continue
    try {
      lists[listNameOf(entry.name) ?? entry.name] =
        (await loadJson<unknown>(join(folder, entry.name), null)) ?? []
    } catch (error) {
      appLogger.warn(`${entry.name} of an imported workspace cannot be read:`, error)
    }
  }
  return lists
}

async function mergeIntoLibrary(staged: string, lists: Lists, target: WorkspaceRecord) {
  const { path: library, workspaceId } = target
  await requireLibraryFolder(library)
  // All lists are checked before the first is written.
  for (const [name, list] of Object.entries(lists)) {
    const schema = listSchema(name)
    if (schema) lists[name] = await usableRecords(join(library, name), list, schema)
  }
  for (const name of ['file.json', 'trash.json', 'noteData.json'])
    if (lists[name]) lists[name] = localize(name, lists[name], { workspaceId, library })
  for (const folder of (lists['folder.json'] ?? []) as FolderRecord[]) folder.worspacePath = library
  const documents = documentsOf({ files: lists['file.json'], folders: [], trash: lists['trash.json'] })
  const copied = await copyPackagedDocuments(staged, library, documents)
  await flushNewDocuments(library)
  for (const [name, list] of Object.entries(lists)) {
    if (copied.has(name)) continue
    await updateJson<unknown>(join(library, name), undefined, (known) =>
      known === undefined ? list : merge(known, list, libraryLists[name]),
    )
  }
}

/** Keeps all known records, and adds those with a new key. */
function merge(known: unknown, incoming: unknown, key = 'fileId'): unknown {
  if (Array.isArray(known) && Array.isArray(incoming)) {
    const keys = new Set(known.map((record) => keyOf(record, key)))
    return [...known, ...incoming.filter((record) => !keys.has(keyOf(record, key)))]
  }
  return isRecord(known) && isRecord(incoming) ? { ...incoming, ...known } : known
}

/** Some lists hold pairs of a key and a record, or plain texts. */
function keyOf(record: unknown, key: string): unknown {
  if (Array.isArray(record)) return record[0]
  return isRecord(record) ? (record[key] ?? '') : record
}
