// Asks the host to synchronise a workspace with a WebDAV server. It never fails: false or null stands for a request that
// did not get through, and what went wrong in a sync is in its answer.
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
  /** Empty: a folder named after the library. */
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

  /** Passes the host's progress on to the window. Returns its disposer. */
  init() {
    return this.#host.sync.handleSyncProgress((progress) => eventBus.emit('update:sync:progress', progress))
  }

  /**
   * Takes as long as the sync. The window goes on saving meanwhile; the host makes it pause and reload around the moment
   * in which it writes the lists (`followLibraryPauses`).
   */
  async syncSpace(settings: SyncSettings, workspaceId: string) {
    try {
      await this.#session.flush()
      return await this.#host.sync.start(toConfig(`sync-${Date.now()}`, settings), workspaceId)
    } catch (error) {
      return failedWith('同步失败:', false as const)(error)
    } finally {
      // A sync that fails may have brought files too.
      if (this.#lists.workspaces.value.current?.workspaceId === workspaceId) await this.#session.reload()
    }
  }

  connect(settings: SyncSettings) {
    const { path, ...rest } = settings
    const config = toConfig('test-connection', {
      ...rest,
      path,
      remotePath: path,
      conflictStrategy: 'remote',
    })
    return this.#host.sync.connection(config).catch(failedWith('连接失败:', false as const))
  }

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
