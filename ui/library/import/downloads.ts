// Documents that the host downloads. It sends a push message when one is complete.
import type { Notifications } from '../../../bridge/pushes'
import { customEvents, eventBus } from '../../common/events'
import type { Sivu } from '../../common/host'
import { generatepid } from '../../common/ids'
import type { DownloadProgress, DownloadRequest } from '../../common/types'
import { type Arrivals, toListed } from '../stores/arrivals'
import { currentWorkspace, type LibraryLists } from '../stores/library-lists'
import type { Intake } from './intake'

/** The caller chooses the `id`, which comes back in the progress events. */
export type DownloadItem = Pick<DownloadRequest, 'url' | 'id' | 'ext' | 'name'>

export type FinishedDownload = Notifications['download-file-done']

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

  /** Adds a downloaded document to the library, and emits the outcome as progress event. */
  async finish(download: FinishedDownload) {
    const { uuid } = download
    const { fileId } = download.metadata
    const report = (outcome: Omit<DownloadProgress, 'uuid'>) =>
      eventBus.emit(customEvents.updateDownloadFileProgress, { fileId, uuid, ...outcome })
    try {
      await this.#list(download)
      report({ status: 'downloaded', progress: 100, isListed: true })
    } catch (error) {
      report({ status: 'failed', progress: 0 })
      throw error
    }
  }

  async #list({ metadata, fileBuffer, folderId, workspaceId }: FinishedDownload) {
    const { all } = this.lists.workspaces.value
    const workspace = all.find((one) => one.workspaceId === workspaceId) ?? currentWorkspace(this.lists)
    const record = toListed({ ...metadata, coverUrl: '' }, folderId, workspace)
    const covered = await this.intake.withCover(record, fileBuffer)
    await this.arrivals.add([await this.intake.withContent(covered)], workspace)
  }
}
