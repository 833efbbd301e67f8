// Asks the host to synchronise a workspace with a WebDAV server. No function rejects: they return false or null when
// the request failed, and the errors of a sync are in its answer.
import { eventBus } from '../../common/events'
import type { Sivu } from '../../common/host'
import type { ConflictStrategy, SyncConfig, SyncStrategy } from '../../common/types'
import type { WorkspaceSession } from '../session'
import type { LibraryLists } from './library-lists'

export interface SyncSettings {
  url: string
  username: string
  password: string
  /** The library folder. */
  path: string
  /** When empty, a folder named after the library is used. */
  remotePath: string
  strategy: SyncStrategy
  conflictStrategy: ConflictStrategy
}

export class SyncStore {
  readonly #host: Sivu
  readonly #session: WorkspaceSession
  readonly #lists: LibraryLists

  constructor(host: Sivu, session: WorkspaceSession, lists: LibraryLists) {
    this.#host = host
    this.#session = session
    this.#lists = lists
  }

  /** Emits the host's progress messages as events of the window. Returns a function that removes the listener. */
  init() {
    return this.#host.sync.handleSyncProgress((progress) => eventBus.emit('update:sync:progress', progress))
  }

  /**
   * Resolves when the sync has ended. The window can save meanwhile: the host asks it to pause only while it writes the
   * lists (`followLibraryPauses`).
   */
  async syncSpace(settings: SyncSettings, workspaceId: string) {
    try {
      await this.#session.flush()
      return await this.#host.sync.start(toConfig(`sync-${Date.now()}`, settings), workspaceId)
    } catch (error) {
      return failedWith('同步失败:', false as const)(error)
    } finally {
      // A failed sync may have changed files too.
      if (this.#lists.workspaces.value.current?.workspaceId === workspaceId) await this.#session.reload()
    }
  }

  connect(settings: SyncSettings) {
    const test = { ...settings, remotePath: settings.path, conflictStrategy: 'remote' as const }
    return this.#host.sync
      .connection(toConfig('test-connection', test))
      .catch(failedWith('连接失败:', false as const))
  }

  /** Part of the store's contract, like `getSyncStatus`. Nothing in the window calls them yet. */
  async cancelSync(syncId: string): Promise<boolean> {
    this.#host.sync.cancel(syncId).catch(failedWith('取消同步失败:', false))
    return true
  }

  getSyncStatus(syncId: string) {
    return this.#host.sync.getStatus(syncId).catch(failedWith('获取同步状态失败:', null))
  }
}

function toConfig(id: string, settings: SyncSettings): SyncConfig {
  const { url, username, password, path, remotePath, strategy, conflictStrategy } = settings
  return {
    id,
    type: 'webdav',
    strategy,
    localPath: path,
    remotePath,
    credentials: { url, username, password },
    options: { conflictStrategy },
  }
}

const failedWith =
  <Value>(message: string, value: Value) =>
  (error: unknown) => {
    console.error(message, error)
    return value
  }
