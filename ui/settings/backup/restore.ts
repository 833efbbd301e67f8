import { reasonOf } from '../../../base/errors/coded-error'
import { eventBus } from '../../common/events'
import { host } from '../../common/host'
import type { ChosenFolders, WorkspaceRecord } from '../../common/types'
import { session } from '../../library'
import { type Outcome, outcomeOfError, outcomeOfReply } from './outcome'

/**
 * Restores a backup. The workspace is left first, or pending saves would end up in the restored lists. Unless the restore
 * fails the workspace stays closed, and the caller must reload the window.
 */
export async function restoreBackup(
  folder: string,
  chosen: ChosenFolders,
  current: WorkspaceRecord | undefined,
): Promise<Outcome> {
  try {
    await session.leave().catch(async (error) => {
      // The restore is there to bring back a library that has lost its lists, and nothing can be saved in it before.
      if (!isLibraryMissing(error) || !(await isRestored(current, folder, chosen))) throw error
      await session.leave({ discard: true })
    })
  } catch (error) {
    return outcomeOfError(error)
  }
  // The tabs are closed, since open documents have lost their chats with the workspace and could still save.
  eventBus.emit('need:change:tab', null)
  const outcome = await host.file.restoreBackup(folder, chosen).then(outcomeOfReply, outcomeOfError)
  if (outcome.status === 'failed') await session.enter()
  else session.cancelJobs() // They end with the reload, about which the browser would otherwise ask.
  return outcome
}

const isLibraryMissing = (error: Error) =>
  [error, error.cause].some((failure) => reasonOf(failure)?.code === 'libraryMissing')

/** Returns false for a library on a drive that isn't connected: its changes can still be saved when the drive is back. */
async function isRestored(workspace: WorkspaceRecord | undefined, folder: string, chosen: ChosenFolders) {
  const reply = await host.file.checkBackupType(folder, chosen)
  if (!reply.success) return false
  return reply.places.some(({ workspaceId, path }) => path && workspaceId === workspace?.workspaceId)
}
