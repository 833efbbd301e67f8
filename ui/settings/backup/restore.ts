import { eventBus } from '../../common/events'
import { host } from '../../common/host'
import type { ChosenFolders } from '../../common/types'
import { session } from '../../library'
import { type Outcome, outcomeOfError, outcomeOfReply } from './outcome'

/**
 * Restores a backup. The workspace is left first, or pending saves would end up in the restored lists. Unless the restore
 * fails the workspace stays closed, and the caller must reload the window.
 */
export async function restoreBackup(folder: string, chosen: ChosenFolders): Promise<Outcome> {
  try {
    await session.leave()
  } catch (error) {
    return outcomeOfError(error)
  }
  // The tabs are closed, since open documents have lost their chats with the workspace and could still save.
  eventBus.emit('need:change:tab', null)
  const outcome = await host.file.restoreBackup(folder, chosen).then(outcomeOfReply, outcomeOfError)
  if (outcome.status === 'failed') await session.enter()
  return outcome
}
