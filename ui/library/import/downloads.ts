// Documents that the host fetches from the network. It reports each with a push when it is there.
import type { Sivu } from '../../common/host'
import { generatepid } from '../../common/ids'
import type { DownloadRequest, LibraryFileRecord } from '../../common/types'
import { type Arrivals, toListed } from '../stores/arrivals'
import { currentWorkspace, type LibraryLists } from '../stores/library-lists'
import type { Intake } from './intake'

/** `id` is the caller's; progress is told by it. */
export type DownloadItem = Pick<DownloadRequest, 'url' | 'id' | 'ext' | 'name'>

export interface FinishedDownload {
  metadata?: LibraryFileRecord
  fileBuffer?: Uint8Array
  folderId: string
  /** Where it was asked for. */
  workspaceId?: string
}

export class Downloads {
  constructor(
    private readonly host: Sivu,
    private readonly lists: LibraryLists,
    private readonly arrivals: Arrivals,
    private readonly intake: Intake,
  ) {}

  start(items: DownloadItem[], folderId = '') {
    return this.host.file.downloadFiles(items.map((item) => ({ ...item, fileId: generatepid(), folderId })))
  }

  async finish({ metadata, fileBuffer, folderId, workspaceId }: FinishedDownload) {
    if (!metadata) return
    const { all } = this.lists.workspaces.value
    const workspace = all.find((one) => one.workspaceId === workspaceId) ?? currentWorkspace(this.lists)
    const record = toListed({ ...metadata, coverUrl: '' }, folderId, workspace)
    const covered = await this.intake.withCover(record, fileBuffer)
    await this.arrivals.add([await this.intake.withContent(covered)], workspace)
  }
}
