// The data that all steps of one sync share.
import type { ConflictStrategy } from '../../../bridge/records'
import type { ReplacedFiles } from '../disk/replaced-files'
import type { AgreedTexts } from './agreed-texts'
import type { Ledger } from './ledger'
import type { WebdavClient } from './webdav/client'
import type { Uploader } from './webdav/uploader'

export interface SyncRun {
  library: string
  workspaceId: string
  remoteRoot: string
  /** Whether the sync writes into the library. */
  pulls: boolean
  /** Whether the sync writes to the server. */
  pushes: boolean
  rule: ConflictStrategy
  signal: AbortSignal
  client: WebdavClient
  uploader: Uploader
  ledger: Ledger
  texts: AgreedTexts
  replaced: ReplacedFiles
  outcome: {
    hasChangedLibrary: boolean
    /** The errors of single files, which don't stop the sync. It throws them when it ends. */
    problems: string[]
  }
}
