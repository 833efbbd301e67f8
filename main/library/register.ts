// All that the window can ask about libraries, by the module that answers.
import { appLogger, type GroupContext, type RequestGroup, readWorkspaceList, userDataFolder } from '../host'
import { conversationRequests } from './conversations'
import { coverRequests } from './cover'
import { downloadRequests } from './downloads'
import { exportFileRequests } from './export-file-dialog'
import { exportNoteRequests } from './export-note'
import { fileRequests } from './file-requests'
import { folderRequests } from './folders'
import { hostFileRequests } from './host-files'
import { imageLibraryRequests } from './image-library'
import { importRequests } from './import'
import { listRequests } from './lists'
import { mediaRequests } from './media'
import { noteRequests } from './notes'
import { sideFileRequests } from './side-files'
import { tempFileRequests } from './temp-files'
import { trashRequests } from './trash'
import { archiveRequests } from './unpacked-archives'
import { voiceAssetRequests } from './voice-assets'
import { wikiRequests } from './wikis'
import { leaveMissingLibrary, onWorkspaceListChange } from './workspace-list'
import { workspacePackageRequests } from './workspace-package'
import { workspaceListRequests } from './workspaces'

export const libraryRequests: RequestGroup = (context) => ({
  ...fileRequests,
  ...listRequests,
  ...noteRequests,
  ...wikiRequests,
  ...trashRequests,
  ...sideFileRequests,
  ...conversationRequests,
  ...importRequests(context),
  ...coverRequests,
  ...archiveRequests(context),
  ...downloadRequests(context),
  ...mediaRequests,
  ...hostFileRequests,
  ...tempFileRequests,
  ...voiceAssetRequests,
  ...imageLibraryRequests,
  ...exportFileRequests(context),
  ...exportNoteRequests(context),
})

export const workspaceRequests: RequestGroup = (context) => {
  showFilesOfLibraries(context)
  // The lists that the window loads first must come from the library in which they will be stored.
  leaveMissingLibrary().catch((error) => appLogger.error('No other library could be chosen:', error))
  return { ...workspaceListRequests, ...folderRequests, ...workspacePackageRequests(context) }
}

/** Pages may load the documents of every listed library, and what lies with the user's data. */
function showFilesOfLibraries({ platform: { files } }: GroupContext) {
  files.allow(userDataFolder())
  const allowLibraries = (workspaces: { path: string }[]) => {
    for (const { path } of workspaces) files.allow(path)
  }
  allowLibraries(readWorkspaceList())
  onWorkspaceListChange(allowLibraries)
}
