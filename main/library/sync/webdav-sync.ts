// Runs one sync of a library with a folder on a WebDAV server, from the lock to the last progress report.
import { CodedError } from '../../../base/errors/coded-error'
import type { SyncProgress } from '../../../bridge/records'
import { requireLibraryFolder } from '../disk/library-presence'
import { ReplacedFiles, removeExpiredReplaced } from '../disk/replaced-files'
import { runLibraryJob } from '../workspaces/library-jobs'
import { isLibrary } from '../workspaces/workspace-list'
import { AgreedTexts } from './agreed-texts'
import { Ledger } from './ledger'
import { LibraryWalk } from './library-walk'
import { RemoteFolder } from './remote-folder'
import { type BundleEffects, syncSivuData } from './settings-bundle'
import { stateFiles } from './state-files'
import type { ParsedSyncConfig } from './sync-config'
import type { SyncRun } from './sync-run'
import { WebdavClient } from './webdav/client'
import { Connection } from './webdav/connection'
import { RemoteLock } from './webdav/lock'
import { Uploader } from './webdav/uploader'

/** The parts of the application that a sync needs. */
export interface SyncContext extends BundleEffects {
  emitProgress(progress: SyncProgress): void
  /** Runs `work` while the window sends no lists of the workspace, and makes it load them anew afterwards. */
  whileWindowPauses(workspaceId: string, signal: AbortSignal, work: () => Promise<void>): Promise<void>
}

/**
 * An instance is good for one run: an aborted controller can't be reset, and the count in
 * `#progress` never goes back to 0.
 */
export class WebdavSync {
  readonly #cancellation = new AbortController()
  #progress: SyncProgress = { type: 'preparing', current: 0, total: 0 }

  constructor(
    private readonly config: ParsedSyncConfig,
    private readonly context: SyncContext,
  ) {}

  async start(workspaceId: string) {
    const { signal } = this.#cancellation
    const { localPath } = this.config
    // Sends the initial `preparing` state before the library job is requested.
    this.#report({})
    try {
      await runLibraryJob(localPath, 'sync', () => this.#sync(workspaceId))
      this.#report({ type: 'completed' })
    } catch (error) {
      this.#report({ type: 'error' })
      // After a cancel, the caught error may be whatever the interrupted step happened to throw.
      // The signal's reason replaces it, so the caller gets `syncCancelled`.
      throw signal.aborted ? signal.reason : error
    }
  }

  /** Also stops a file transfer that is running. */
  cancel() {
    // Only sets the signal; `start` rejects once the running step has reacted. A repeated cancel
    // changes nothing.
    this.#cancellation.abort(new CodedError('syncCancelled', {}))
  }

  getStatus() {
    return { progress: this.#progress, isCancelled: this.#cancellation.signal.aborted }
  }

  /** Only lists the remote folder, so it needs no library and creates nothing. */
  async testConnection() {
    // A missing remote folder fails the test, because `list` passes a 404 on as an error.
    await new WebdavClient(new Connection(this.config.credentials)).list(this.config.remoteRoot)
  }

  async #sync(workspaceId: string) {
    const { credentials, localPath: library, remoteRoot, strategy, rule } = this.config
    const { signal } = this.#cancellation
    if (!isLibrary(library)) throw new Error(`"${library}" is no workspace's library`)
    await requireLibraryFolder(library)
    await removeExpiredReplaced(library)

    const connection = new Connection(credentials, signal)
    const client = new WebdavClient(connection)
    // The string joins user name and remote address, so it changes with either of them but not
    // with a new password.
    const state = stateFiles(library, `${credentials.username} ${connection.addressOf(remoteRoot)}`)
    const lock = new RemoteLock(client, remoteRoot, state.lockToken, signal)
    // The strategy `both` sets `pulls` and `pushes`, while `pull` and `push` set one each. Any
    // other value leaves both false, and `#exchange` then skips the settings.
    const run: SyncRun = {
      library,
      workspaceId,
      remoteRoot,
      rule,
      signal,
      client,
      pulls: strategy === 'pull' || strategy === 'both',
      pushes: strategy === 'push' || strategy === 'both',
      uploader: new Uploader(client, lock, remoteRoot, signal),
      ledger: await Ledger.open(state.ledger),
      texts: new AgreedTexts(state.texts),
      replaced: new ReplacedFiles(library),
      outcome: { hasChangedLibrary: false, problems: [] },
    }
    try {
      // Comes first because the lock and the listing both work on this folder. A sync that doesn't
      // push takes no lock.
      await client.ensureRemoteDirectory(remoteRoot)
      if (run.pushes) await lock.acquire()
      this.#report({ type: 'syncing' })
      await this.#exchange(run)
      // Stays inside the `try`, so that a pushing sync still holds its lock while it waits.
      await run.uploader.waitForDistinctTime()
    } finally {
      // Also runs after an error or a cancel, and even when no lock was acquired. Both calls start
      // at once, so closing the ledger doesn't depend on the release.
      await Promise.all([lock.release(), run.ledger.close()])
    }
    // Catches a cancel that no earlier step noticed; otherwise `start` would report `completed`.
    signal.throwIfAborted()
    await requireLibraryFolder(library) // A drive that was unplugged during the walk looks like an empty library.
    // Checked last, so a cancel or a missing library takes precedence over the errors of single
    // files.
    if (run.outcome.problems.length) throw new Error(run.outcome.problems.join('\n'))
  }

  async #exchange(run: SyncRun) {
    // This one listing of the root serves the removal of leftovers, the walk and the settings, in
    // that order.
    const root = await RemoteFolder.list(run, '', run.remoteRoot)
    await run.uploader.removeLeftovers(root.entries.keys())
    await new LibraryWalk(root, {
      syncHiddenFiles: this.config.syncHiddenFiles,
      createsRemoteFolders: this.config.strategy !== 'pull',
      visit: (path, work) => this.#visit(path, work),
      whileWindowPauses: (work) => this.context.whileWindowPauses(run.workspaceId, run.signal, work),
    }).run()
    if (run.pulls || run.pushes) await syncSivuData(root, this.context)
  }

  /**
   * Checks for a cancel before each visit. The count rises only if `work` succeeds: the first
   * visit reports `current` 0, and the 1 it leaves behind goes out with the next file's report or
   * the final one.
   */
  async #visit(currentFile: string, work: () => Promise<void>) {
    this.#cancellation.signal.throwIfAborted()
    this.#report({ currentFile })
    await work()
    this.#progress = { ...this.#progress, current: this.#progress.current + 1 } // The next report sends it.
  }

  #report(change: Partial<SyncProgress>) {
    // Builds a new object, so progress that was already handed out doesn't change. Fields missing
    // from `change` keep their values; `completed` therefore still carries the last `currentFile`.
    this.#progress = { ...this.#progress, ...change }
    this.context.emitProgress(this.#progress)
  }
}
