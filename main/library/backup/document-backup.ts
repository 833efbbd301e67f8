// Copies the documents under their display names, so that they can be used without Sivu. A copy is never updated.
import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { Emitter } from '../../../base/emitter'
import { CodedError, type SentError, toSentError } from '../../../base/errors/coded-error'
import { JobLimit } from '../../../base/job-limit'
import { messageOf } from '../../../base/values'
import type { BackupResult, LibraryFileRecord, WorkspaceRecord } from '../../../bridge/records'
import {
  appLogger,
  ensureFolder,
  foldName,
  inSlices,
  pathExists,
  readSetting,
  storeSetting,
} from '../../host'
import {
  documentFolders,
  type FileIndex,
  readLibraryFileIndex,
  resolveWorkspaceFilePath,
} from '../disk/files'
import { copyFileWithProgress } from '../disk/host-files'
import { isLibraryThere } from '../disk/library-presence'
import { runLibraryJob } from '../workspaces/library-jobs'
import { DOCUMENTS_SUFFIX, documentNames, type NamedWorkspace } from './backup-names'
import { refuseOverlap, withBackupTarget, workspaceFolder } from './backup-target'
import { inParallel, statsOf } from './folder-copy'
import { WorkspaceTally } from './workspace-tally'

export const backupFiles = (workspaces: WorkspaceRecord[]): Promise<BackupResult> =>
  withBackupTarget(workspaces, async (target) => {
    const tally = new WorkspaceTally(workspaces.length)
    const files = { totalFiles: 0, processedFiles: 0, skippedFiles: 0 }
    const suffix = readSetting('backup')?.backupType === 'all' ? '' : DOCUMENTS_SUFFIX

    for (const workspace of workspaces) {
      const library = workspace.path.trim()
      const backUp = async () => {
        const problems = await copyDocuments(
          workspace,
          workspaceFolder(target, workspace, workspaces, suffix),
        )
        for (const problem of problems) {
          files.totalFiles++
          files[problem ? 'skippedFiles' : 'processedFiles']++
          if (problem) tally.details.errors.push(problem)
        }
      }
      if (await hasUsableIndex(library))
        await tally.process(`Failed to process workspace: ${workspace.path}`, () =>
          runLibraryJob(library, 'backup', backUp),
        )
      else tally.skip(`Workspace path not found: ${workspace.path}`)
    }

    const details = { ...tally.details, ...files }
    const { processedWorkspaces, totalWorkspaces, processedFiles, totalFiles, errors } = details
    if (!processedWorkspaces)
      return { success: false, message: 'backup.error.no_workspaces_processed', details }
    if (!errors.length) return { success: true, message: 'backup.success.files_success', details }
    const summary = { processedWorkspaces, totalWorkspaces, processedFiles, totalFiles }
    return { success: true, message: 'backup.success.partial_completed', details: { ...details, summary } }
  })

/** A library has no index before its first import. If it has folders of documents, its index was lost. */
async function hasUsableIndex(library: string): Promise<boolean> {
  if (await pathExists(join(library, 'file.json'))) return true
  if (!(await isLibraryThere(library))) return false
  return !(await readdir(library)).some((name) => documentFolders.includes(name))
}

/** Imports are backed up one at a time, because two with the same name could otherwise both find it free. */
const importBackups = new JobLimit(1)

const events = new Emitter<{ failure: SentError }>()

/** The listener is called once for a series of failures. Returns a function that removes it. */
export const onBackupFailure = (listener: (error: SentError) => void) => events.on('failure', listener)

let isFailing = false

/** Copies a new document if the settings ask for it. A failure doesn't make the import fail. */
export async function backUpDocument(
  document: Pick<LibraryFileRecord, 'name' | 'fileId' | 'path'>,
  workspace: NamedWorkspace | undefined,
): Promise<void> {
  const { enabled, backupType, targetPath } = readSetting('backup') ?? {}
  if (!enabled || backupType !== 'files' || !targetPath) return
  try {
    if (!workspace) throw new Error('The document belongs to no listed workspace')
    // When the drive is unplugged, a new folder in its place would lie on the system's disk.
    if (!(await pathExists(targetPath))) throw new CodedError('backupFolderMissing', { path: targetPath })
    const folder = workspaceFolder(targetPath, workspace, [], DOCUMENTS_SUFFIX)
    const { plain, withId } = documentNames(document)
    await importBackups.run(async () => {
      await ensureFolder(folder)
      const owners = await ownersOfNames(await readLibraryFileIndex(workspace.workspaceId))
      const key = foldName(plain)
      const isTaken = owners.has(key) || (await readdir(folder)).some((name) => foldName(name) === key)
      await copyFileWithProgress(document.path, join(folder, isTaken ? withId : plain))
    })
    await storeSetting('backup', { ...readSetting('backup'), lastBackupTime: Date.now() })
    isFailing = false
  } catch (error) {
    appLogger.error('Failed to back up a document:', error)
    if (!isFailing) events.emit('failure', toSentError(error))
    isFailing = true
  }
}

/** Returns for each document of the index the reason why it wasn't copied, or undefined if it was. */
async function copyDocuments({ workspaceId, path }: WorkspaceRecord, folder: string) {
  const records = await readLibraryFileIndex(workspaceId)
  const problems: (string | undefined)[] = []
  if (!records.length) return problems
  await refuseOverlap(path.trim(), folder)
  await ensureFolder(folder)
  const owners = await ownersOfNames(records)
  await inParallel(records.entries(), async ([index, record]) => {
    problems[index] = await copyDocument(record, workspaceId, folder, owners).catch(
      (error) => `Failed to process file: ${record.fileId} - ${messageOf(error)}`,
    )
  })
  return problems
}

async function copyDocument(record: LibraryFileRecord, workspaceId: string, folder: string, owners: Owners) {
  if (!record.path.trim()) return `File path is empty: ${record.fileId}`
  const { path: source } = await resolveWorkspaceFilePath(record.path.trim(), workspaceId)
  if (!(await pathExists(source))) return `File not found: ${source}`
  const { plain, withId } = documentNames(record)
  const keepsName =
    owners.get(foldName(plain)) === record &&
    !(await pathExists(join(folder, withId))) &&
    !(await isOfEarlierDocument(join(folder, plain), source, record))
  await copyFileWithProgress(source, join(folder, keepsName ? plain : withId))
  return undefined
}

/**
 * Returns whether the copy is that of an earlier document with the same name. Backups delete nothing, so such copies
 * remain.
 */
async function isOfEarlierDocument(copy: string, source: string, record: LibraryFileRecord) {
  const stats = await statsOf(copy)
  return !!stats && stats.mtimeMs < addedAt(record) && stats.size !== (await stat(source)).size
}

/** The oldest document of each name, by what `foldName` returns for that name. */
type Owners = Map<string, LibraryFileRecord>

const cachedOwners = new WeakMap<FileIndex, Owners>()

async function ownersOfNames(records: FileIndex): Promise<Owners> {
  const cached = cachedOwners.get(records)
  if (cached) return cached
  const owners: Owners = new Map()
  for await (const record of inSlices(records, 1000)) {
    const key = foldName(documentNames(record).plain)
    const owner = owners.get(key)
    if (!owner || addedAt(record) < addedAt(owner)) owners.set(key, record)
  }
  cachedOwners.set(records, owners)
  return owners
}

const addedAt = ({ cTime }: LibraryFileRecord) => new Date(cTime ?? 0).getTime() || 0
