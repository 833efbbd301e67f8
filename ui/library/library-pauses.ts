// A sync merges into the stored lists while the window holds copies of them. The host therefore asks the window to save
// and pause just before it writes. Afterwards the lists are reloaded, and changes that were made meanwhile are sent.
// The lists are also reloaded when another computer has written into the library.
import { delay } from 'es-toolkit'
import type { Notification } from '../../bridge/pushes'
import type { HostChannel } from '../common/host'
import type { LibraryPause } from '../common/types'
import type { WorkspaceSession } from './session'
import type { WorkspaceStore } from './stores'

/** Limits how often the lists are reloaded while another computer keeps writing. */
const RELOAD_PAUSE_MS = 1000

/** Returns a function that removes the listener. */
export function followLibraryPauses(
  channel: HostChannel,
  session: Pick<WorkspaceSession, 'whileHostWrites' | 'reload'>,
  workspaces: Pick<WorkspaceStore, 'curWorkspace'>,
): () => void {
  const resumes = new Map<string, () => void>()

  async function pause({ pauseId, workspaceId }: LibraryPause) {
    const resumed = new Promise<void>((resolve) => resumes.set(pauseId, resolve))
    const letHostWrite = () => channel.invoke('library-paused', pauseId).then(() => resumed)
    const isShown = () => workspaces.curWorkspace?.workspaceId === workspaceId
    try {
      if (isShown()) return await session.whileHostWrites(letHostWrite)
    } catch (error) {
      console.error('The window could not pause for a sync:', error)
    }
    await letHostWrite()
    if (isShown()) await session.reload()
  }

  const changedLibraries = new Set<string>()
  let isReloading = false

  /** Reloads never overlap: each pauses saving, and loads that replace each other would prolong the pause. */
  async function reloadChanged() {
    if (isReloading) return
    isReloading = true
    try {
      while (changedLibraries.size) {
        const isShown = changedLibraries.has(workspaces.curWorkspace?.path ?? '')
        changedLibraries.clear()
        if (isShown) await session.reload()
        await delay(RELOAD_PAUSE_MS)
      }
    } finally {
      isReloading = false
    }
  }

  return channel.on('renderer-message', (_event, message) => {
    const { type, data } = message as Notification
    if (type === 'library:change') {
      changedLibraries.add(data.path)
      reloadChanged().catch((error) => console.error('Changes by others are not shown:', error))
    }
    if (type === 'library:pause')
      pause(data).catch((error) => console.error('A pause for a sync failed:', error))
    if (type !== 'library:resume') return
    resumes.get(data.pauseId)?.()
    resumes.delete(data.pauseId)
  })
}
