// What the steps of one sync share.
import type { ConflictStrategy } from '../../../bridge/records'
import type { ReplacedFiles } from '../disk/replaced-files'
import type { Ledger } from './ledger'
import type { WebdavClient } from './webdav/client'
import type { Uploader } from './webdav/uploader'

export interface SyncRun {
  library: string
  workspaceId: string
  remoteRoot: string
  /** Whether results are written into the library, and whether to the server. */
  pulls: boolean
  pushes: boolean
  rule: ConflictStrategy
  signal: AbortSignal
  client: WebdavClient
  uploader: Uploader
  ledger: Ledger
  replaced: ReplacedFiles
  outcome: {
    hasChangedLibrary: boolean
    /** What could not be synced although the rest could. The sync fails with these at its end. */
    problems: string[]
  }
}
