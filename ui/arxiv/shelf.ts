// The favourite papers of the current workspace, and the downloads into it.
import { autorun, makeAutoObservable, observable, runInAction } from 'mobx'
import { customEvents, eventBus } from '../common/events'
import type { Sivu } from '../common/host'
import type { Stores } from '../common/inject'
import { storeMessage } from '../common/texts'
import type { DownloadProgress } from '../common/types'
import { toast } from '../kit'
import type { ArxivApi } from './api'
import { type ArxivPaper, asFavourite, type DownloadState, joinLines } from './paper'

type LibraryStores = Pick<Stores, 'dataStore' | 'workspaceStore'>

interface Download {
  paper: ArxivPaper
  /**
   * Fixed at the start, so that the result goes to the workspace that asked even if another is
   * open by then.
   */
  workspaceId: string
  progress: number
}

/**
 * A paper moves from `#running` to `#ended` when its download ends. If it succeeded it also waits
 * in `#awaitingStar` until its workspace is open, and is then stored as a favourite.
 */
export class PaperShelf {
  readonly #host: Sivu
  readonly #stores: LibraryStores
  readonly #api: ArxivApi
  /** Running downloads by `arxivId` alone, since the host runs one download of a paper at a time for all workspaces. */
  readonly #running = observable.map<string, Download>({}, { deep: false })
  /** The results of ended downloads, by `stateKey`. */
  readonly #ended = observable.map<string, DownloadState>({}, { deep: false })
  /** Finished downloads that become favourites as soon as their workspace is the current one. */
  readonly #awaitingStar = observable.set<Download>([], { deep: false })

  constructor(host: Sivu, stores: LibraryStores, api: ArxivApi) {
    this.#host = host
    this.#stores = stores
    this.#api = api
    // MobX can't see private fields, so the collections above are made observable by hand. The two
    // excluded methods stay plain functions whose reads are tracked by the observers that call
    // them. `autoBind` lets methods be passed on without their object, as `removeFavourites` does.
    makeAutoObservable(this, { withFavourite: false, downloadState: false }, { autoBind: true })
  }

  /** Follows the host's downloads until the returned function is called. */
  follow(): () => void {
    const stopListening = eventBus.on(customEvents.updateDownloadFileProgress, (report) =>
      runInAction(() => this.#handleProgress(report)),
    )
    // Runs again when a download is added or the workspace changes. The set is copied first,
    // because `#starFinished` deletes from it.
    const stopStarring = autorun(() => {
      const here = [...this.#awaitingStar].filter(({ workspaceId }) => workspaceId === this.workspaceId)
      for (const download of here) runInAction(() => this.#starFinished(download))
    })
    return () => {
      stopListening()
      stopStarring()
    }
  }

  get workspaceId(): string {
    return this.#stores.workspaceStore.curWorkspace?.workspaceId ?? ''
  }

  get favourites(): ArxivPaper[] {
    return this.#stores.dataStore.arxivData.map(asFavourite)
  }

  /** The stored record, when the paper is a favourite. */
  withFavourite = (paper: ArxivPaper): ArxivPaper =>
    this.favourites.find(({ arxivId }) => arxivId === paper.arxivId) ?? paper

  /**
   * A running download comes first, then a result from this workspace, then what the paper itself
   * says. A paper stored as `pending` thus shows 40 while its download is at 40.
   */
  downloadState({ arxivId, downloadStatus, progress }: ArxivPaper): DownloadState {
    const running = this.#running.get(arxivId)
    if (running) return { downloadStatus: 'downloading', progress: running.progress }
    return this.#ended.get(stateKey(this.workspaceId, arxivId)) ?? { downloadStatus, progress }
  }

  /**
   * `asFavourite` turns a running state into `pending` with 0 before it is stored. The old
   * `isFavorate` decides between adding and removing, so callers should pass the record from
   * `withFavourite`, not the bare paper of the feed.
   */
  async toggleFavourite(paper: ArxivPaper) {
    const favourite = asFavourite({ ...paper, ...this.downloadState(paper) })
    if (favourite.downloadStatus === 'downloaded') {
      // The paper stays marked as downloaded after its star is removed.
      this.#ended.set(stateKey(this.workspaceId, paper.arxivId), DOWNLOADED)
    }
    await this.#stores.dataStore.updateArxivPaper(favourite, paper.isFavorate)
  }

  async removeFavourites(papers: ArxivPaper[]) {
    // Without the filter, toggling would add a star to papers that have none.
    await Promise.all(papers.filter(({ isFavorate }) => isFavorate).map(this.toggleFavourite))
  }

  /** An empty `folderId` is the top level. */
  async downloadArxivPapers(papers: ArxivPaper[], { folderId }: { folderId: string }) {
    // Read before the first `await`, since the user may switch workspaces while the addresses are
    // fetched.
    const { workspaceId } = this
    const started = papers.filter(({ arxivId }) => !this.#running.has(arxivId))
    // Marked before anything is awaited, so the ring appears at once and a second call skips these
    // papers.
    for (const paper of started) this.#running.set(paper.arxivId, { paper, workspaceId, progress: 0 })
    try {
      const items = started.map(async (paper) => ({
        id: paper.arxivId,
        url: await this.#api.pdfUrl(paper),
        name: joinLines(paper.title),
        ext: 'pdf',
      }))
      // A single address that can't be found rejects the whole batch, and all papers started here
      // are then marked as failed.
      await this.#stores.dataStore.downloadFile(await Promise.all(items), folderId)
    } catch (error) {
      toast.error(storeMessage('sivu1357', '下载失败'), error)
      // After an `await` the method is no longer inside its action, so changes need one of their
      // own.
      runInAction(() => {
        for (const { arxivId } of started)
          this.#handleProgress({ uuid: arxivId, status: 'failed', progress: 0 })
      })
    }
  }

  /**
   * Leaves `#running` alone: the ring goes when a progress report ends the download.
   */
  async cancelDownload({ arxivId }: ArxivPaper) {
    await this.#host.file.cancelDownload([arxivId])
    toast.success(storeMessage('sivu884', '取消下载成功'))
  }

  #handleProgress({ uuid, status, progress, isListed }: DownloadProgress) {
    const download = this.#running.get(uuid)
    // Reports about downloads that this shelf didn't start, or that have already ended, are
    // ignored.
    if (!download) return
    // A file that has arrived but isn't listed in the library still counts as running, since
    // listing can fail. `downloaded` with 100 but without `isListed` therefore only moves the ring
    // to 100.
    const isRunning = status === 'downloading' || (status === 'downloaded' && !isListed)
    if (isRunning) return void this.#running.set(uuid, { ...download, progress })
    this.#running.delete(uuid)
    // Uses the workspace of the download, not the current one.
    this.#ended.set(stateKey(download.workspaceId, uuid), { downloadStatus: status, progress })
    if (status !== 'downloaded') return
    toast.success(storeMessage('sivu883', '下载成功'), joinLines(download.paper.title))
    this.#awaitingStar.add(download)
  }

  #starFinished(download: Download) {
    // Removed before the write starts, so that a rerun of the autorun doesn't store the same paper
    // twice.
    this.#awaitingStar.delete(download)
    void this.#stores.dataStore.updateArxivPaper(asFavourite({ ...download.paper, ...DOWNLOADED }))
  }
}

const DOWNLOADED: DownloadState = { downloadStatus: 'downloaded', progress: 100 }

/**
 * For example `one/2401.00001v2`: the same paper can have a different result in each workspace.
 */
const stateKey = (workspaceId: string, arxivId: string) => `${workspaceId}/${arxivId}`
