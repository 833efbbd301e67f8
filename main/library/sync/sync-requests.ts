/*
 * Answers the window's requests to start, cancel, query and test a sync. Starting builds a task
 * from the sent configuration and keeps it in a map under the configuration's id, where cancel and
 * status requests look it up. Starting and testing run inside a wrapper that turns thrown errors
 * into failed replies. All tasks share one window pause, which the window confirms with a request
 * of its own.
 */
import { failedReply } from '../../../base/errors/coded-error'
import { errorMessages, type PlainErrorCode } from '../../../base/errors/messages'
import type { SyncResult } from '../../../bridge/records'
import {
  appLogger,
  type GroupContext,
  notify,
  onShutdown,
  push,
  type RequestGroup,
  storeSettings,
} from '../../host'
import { parseSyncConfig } from './sync-config'
import { type SyncContext, WebdavSync } from './webdav-sync'
import { WindowPause } from './window-pause'

const NOT_FOUND = 'Sync not found'

export const registerSyncHandlers: RequestGroup = (context) => {
  const tasks = new Map<string, WebdavSync>()
  const pause = new WindowPause(context.window)
  const createTask = (sent: unknown) => {
    const config = parseSyncConfig(sent)
    return { id: config.id, task: new WebdavSync(config, createSyncContext(config.id, context, pause)) }
  }

  return {
    'sync.start': (config, workspaceId) =>
      toResult('syncFailed', async () => {
        const { id, task } = createTask(config)
        // Stored before the start, so that requests can reach the sync while it runs. The entry
        // stays when the sync ends, which keeps its last progress readable.
        tasks.set(id, task)
        await cancelAtShutdown(task, task.start(workspaceId))
      }),
    'sync.cancel': (id) => {
      tasks.get(id)?.cancel()
      // After a cancel, a status request or a second cancel with this id gets `NOT_FOUND`, even if
      // the sync is still winding down.
      return tasks.delete(id) ? { success: true } : { success: false, error: NOT_FOUND }
    },
    'sync.getStatus': (id) => tasks.get(id)?.getStatus() ?? { error: NOT_FOUND },
    'sync.connection': (config) =>
      toResult('connectionTestFailed', () => createTask(config).task.testConnection()),
    'library-paused': (pauseId) => pause.confirm(pauseId),
  }
}

function createSyncContext(id: string, { platform, window }: GroupContext, pause: WindowPause): SyncContext {
  return {
    emitProgress: (progress) => push(window, 'sync:progress', { id, progress }),
    whileWindowPauses: (workspaceId, signal, work) => pause.during(workspaceId, signal, work),
    onPresetsChanged: () => notify(window, 'presets:change', undefined),
    async storeSettings(changes) {
      if (changes.themeSource) platform.theme.source = changes.themeSource
      // Read after the new source is set, so that the stored flag belongs to it. Without a new
      // source, spreading `theme` adds nothing.
      const theme = changes.themeSource && { shouldUseDarkColors: platform.theme.isDark }
      notify(window, 'setting:change', await storeSettings({ ...changes, ...theme }))
    },
  }
}

/**
 * Cancels the sync when the host ends. This releases its lock, which other devices would otherwise have to wait for.
 */
async function cancelAtShutdown(task: WebdavSync, running: Promise<void>) {
  const unregister = onShutdown(() => {
    task.cancel()
    // `allSettled` doesn't reject, so the error of the cancelled sync reaches only the caller
    // below.
    return Promise.allSettled([running])
  })
  await running.finally(unregister)
}

async function toResult(fallback: PlainErrorCode, work: () => Promise<void>): Promise<SyncResult> {
  try {
    await work()
    return { success: true }
  } catch (failure) {
    const reply = failedReply(failure, fallback)
    appLogger.warn(`${errorMessages[fallback]()}:`, reply.error)
    return reply
  }
}
