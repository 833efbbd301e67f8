// Registers all requests of the window about libraries, by the module that answers them.
import {
  appLogger,
  defaultLibraryPath,
  findCachedRecord,
  type GroupContext,
  getAppPaths,
  getWorkspaceLibraryPath,
  isStrictlyInside,
  notify,
  onDamagedFile,
  type RequestGroup,
  readWorkspaceList,
  userDataFolder,
} from '../host'
import { imageLibraryRequests } from './assets/image-library'
import { mediaRequests } from './assets/media'
import { voiceAssetRequests } from './assets/voice-assets'
import { backupRequests } from './backup/backup-requests'
import { onBackupFailure } from './backup/document-backup'
import { eraseLeftDocuments } from './disk/erased-documents'
import { fileRequests } from './disk/file-requests'
import { hostFileRequests } from './disk/host-files'
import { outsideFileRequests, waitForEarlierFiles } from './disk/outside-files'
import { removeUnlistedFolder } from './disk/remove-document'
import { removeExpiredReplaced } from './disk/replaced-files'
import { tempFileRequests } from './disk/temp-files'
import { removeUnlistedDocuments } from './disk/unlisted-documents'
import { onRecordsKeptAside } from './disk/usable-records'
import { exportDocxRequests } from './export/export-docx'
import { epubRequests } from './export/export-epub'
import { exportFileRequests } from './export/export-file-dialog'
import { exportZipRequests } from './export/export-zip'
import { takeOverEarlierFiles } from './foreign/earlier-outside-files'
import { coverRequests } from './import/cover'
import { downloadRequests } from './import/downloads'
import { importRequests } from './import/import'
import { linkRequests } from './import/link-capture'
import { archiveRequests } from './import/unpacked-archives'
import { findSharedChanges, onSharedChange } from './lists/shared-files'
import { conversationRequests } from './records/conversations'
import { folderRequests } from './records/folders'
import { libraryIndexRequests } from './records/library-index'
import { listRequests } from './records/lists'
import { noteRequests } from './records/notes'
import { sideFileRequests } from './records/side-files'
import { trashRequests } from './records/trash'
import { wikiRequests } from './records/wikis'
import { onWorkspaceListChange, switchFromMissingLibrary } from './workspaces/workspace-list'
import { workspacePackageRequests } from './workspaces/workspace-package'
import { workspaceListRequests } from './workspaces/workspaces'

/**
 * Groups that need the window or the platform are functions of the context; the others are plain
 * objects. If two groups had the same request name, the later one would silently win.
 */
export const libraryRequests: RequestGroup = (context) => ({
  ...fileRequests,
  ...listRequests,
  ...libraryIndexRequests,
  ...noteRequests,
  ...wikiRequests,
  ...trashRequests,
  ...sideFileRequests,
  ...conversationRequests,
  ...outsideFileRequests,
  ...importRequests(context),
  ...coverRequests,
  ...archiveRequests(context),
  ...downloadRequests(context),
  ...linkRequests(context),
  ...mediaRequests,
  ...hostFileRequests,
  ...tempFileRequests,
  ...voiceAssetRequests,
  ...imageLibraryRequests,
  ...exportDocxRequests(context),
  ...exportFileRequests(context),
  ...epubRequests(context),
  ...exportZipRequests(context),
  ...backupRequests(context),
})

/**
 * Does more than return requests: it opens files to the window, registers listeners, and starts
 * timers and background work. A second call would start all of that again. Nothing is awaited, so
 * the requests are available while the work is still going on.
 */
export const workspaceRequests: RequestGroup = (context) => {
  showFilesOfLibraries(context)
  for (const request of ['file.updateData', 'file.saveLibraryIndex'])
    context.window.shareItems(request, findCachedRecord)
  // Only damage inside a listed library is reported to the window. The list is read at each event,
  // so libraries added later count too.
  onDamagedFile((file) => {
    const isInLibrary = readWorkspaceList().some((workspace) => isStrictlyInside(workspace.path, file.path))
    if (isInLibrary) notify(context.window, 'file-put-aside', file)
  })
  onRecordsKeptAside((records) => notify(context.window, 'records-kept-aside', records))
  // The error is caught before the promise is handed over, so whoever waits for the earlier files
  // can go on even when taking them over has failed.
  waitForEarlierFiles(
    takeOverEarlierFiles().catch((error) =>
      appLogger.error('The files that an earlier version has used were not taken over:', error),
    ),
  )
  // This and the next task run in the background. Each logs its own failure, since a rejection
  // that nobody handles could end the process.
  removeUnlistedDocuments(removeUnlistedFolder).catch((error) =>
    appLogger.error('Documents that were never listed could not be removed:', error),
  )
  eraseLeftDocuments().catch((error) =>
    appLogger.error('Deleted documents could not be removed from the disk:', error),
  )
  onBackupFailure((error) => notify(context.window, 'document-backup-failed', error))
  onSharedChange((path) => notify(context.window, 'library:change', { path }))
  // `unref` keeps the timers from holding the process open. The first check comes after one full
  // interval, not at once.
  setInterval(reportSharedChanges, SHARED_CHECK_MS).unref()
  setTimeout(removeOldVersions, CLEAN_UP_DELAY_MS).unref()
  // The lists that the window loads first must come from the library in which they will be stored.
  switchFromMissingLibrary().catch((error) => appLogger.error('No other library could be chosen:', error))
  return { ...workspaceListRequests, ...folderRequests, ...workspacePackageRequests(context) }
}

const CLEAN_UP_DELAY_MS = 10_000 // The disk is busy enough during the start.

/** Network drives report no changes, so the files are checked at this interval. */
const SHARED_CHECK_MS = 10_000

/**
 * Only the current library is checked, and its path is looked up in each round. A failed check is
 * logged and the next round tries again, which suits a drive that is away for a while.
 */
function reportSharedChanges() {
  findSharedChanges(getWorkspaceLibraryPath()).catch((error) =>
    appLogger.warn('The library could not be checked for changes by others:', error),
  )
}

/**
 * The list of libraries is read when the timer fires, not at the start. The folders are cleaned
 * one after the other, which keeps the load on the disk low.
 */
async function removeOldVersions() {
  for (const root of [userDataFolder(), ...readWorkspaceList().map(({ path }) => path)])
    await removeExpiredReplaced(root)
}

/**
 * The window may load the documents of every listed library and the icons of plugins. Other files stay closed to it,
 * because some beside these hold passwords.
 */
function showFilesOfLibraries({ platform: { files } }: GroupContext) {
  // The file name restricts this folder to icons, whereas libraries are allowed without such a
  // limit.
  files.allow(getAppPaths().aiPlugin.path, 'icon.png')
  files.allow(defaultLibraryPath())
  // Serves both the list as it is now and each later change, so a library that has just been added
  // can be shown without a restart.
  const allowLibraries = (workspaces: { path: string }[]) => {
    for (const { path } of workspaces) files.allow(path)
  }
  allowLibraries(readWorkspaceList())
  onWorkspaceListChange(allowLibraries)
}
