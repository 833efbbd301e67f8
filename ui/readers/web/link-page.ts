// The state of one tab of the web page reader, and the actions of the user.
import { makeObservable, observableRef, runInAction } from 'mobx'
import type { DownloadUpdate, NavigationState } from '../../../bridge/web-view'
import { readerAddress } from '../../common/addresses'
import { customEvents, eventBus } from '../../common/events'
import { host, hostChannel } from '../../common/host'
import { generateUUIDFromString } from '../../common/ids'
import type { Stores } from '../../common/inject'
import { storeMessage, type TextPair } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { toast } from '../../kit'
import { linkTab, tabsStore } from '../../navigation'
import { type TranslateStartParams, TranslationRun } from '../../translation'
import { PageTranslation, reportFailure } from './page-translation'
import { WebPageSession } from './session/web-page-session'

export interface LinkPageState extends NavigationState {
  /**
   * The address with which the tab was opened, and later the last one that the view has reported. Empty in a blank tab.
   */
  address: string
  title: string
  isLoading: boolean
  /** True after the first complete document. */
  hasBeenReady: boolean
  /** True if the address could not be loaded. */
  hasFailed: boolean
  /** True while the page is being saved or printed. */
  isBusy: boolean
  history: string[]
}

export interface LinkForm {
  url: string
  title: string
  folderId: string
}

export class LinkPage {
  state: LinkPageState
  readonly session: WebPageSession
  readonly translation: PageTranslation

  constructor(
    readonly fileId: string,
    private readonly stores: Pick<Stores, 'dataStore' | 'translateService'>,
  ) {
    const showDocument = (address: string, hasFailed = false) => {
      this.translation.run.cancel() // Its result would belong to another document.
      this.#update({ address, hasFailed })
    }
    this.session = new WebPageSession(hostChannel, {
      onStartLoading: () => this.#update({ isLoading: true }),
      onStopLoading: () => this.#update({ isLoading: false }),
      onDomReady: () => this.#update({ hasBeenReady: true }),
      onNavigate: (address) => showDocument(address),
      onLoadFailure: (address) => showDocument(address, true),
      onNavigateInPage: (address) => this.#update({ address }),
      onTitleChange: (title) => {
        this.#update({ title })
        tabsStore.updateTabTitle(fileId, title)
      },
      onNavigationStateChange: (state) => this.#update(state),
      onDownload: reportDownload,
      onUrlHistoryChange: (history) => this.#update({ history }),
      onError: reportBrowserError,
    })
    this.translation = new PageTranslation(this.session, new TranslationRun(stores.translateService))
    this.state = {
      address: '',
      title: '',
      isLoading: false,
      hasBeenReady: false,
      hasFailed: false,
      isBusy: false,
      history: this.session.getUrlHistory(),
      canGoBack: false,
      canGoForward: false,
      urls: [],
    }
    makeObservable(this, { state: observableRef })
  }

  get tabUrl(): string {
    return readerAddress({ classify: 'link', fileId: this.fileId })
  }

  /** The library's record of the shown address. */
  get linkFile(): LibraryFileRecord | undefined {
    return this.#recordOf(this.state.address)
  }

  initWebPageSession(container: HTMLElement, address: string, earlierUrls: string[] = []) {
    this.#update({ address, urls: earlierUrls, canGoBack: earlierUrls.length > 0 })
    this.session.initialize(container, address, earlierUrls)
  }

  /**
   * The id of a tab depends on its address, so another address opens another tab. "Back" leads from there to the page
   * here.
   */
  openLinkTab(link: string) {
    const { address, title, urls } = this.state
    if (!link.trim() || link === address) return
    const record = this.#recordOf(link)
    const fileId = record?.fileId ?? generateUUIDFromString(link)
    if (fileId === this.fileId) return this.session.navigateTo(link)
    const tab = { ...linkTab(fileId, record?.name ?? (title || 'blank')), link, earlierUrls: urls }
    eventBus.emit(customEvents.updateTabPage, { url: this.tabUrl, tab })
  }

  translateWebPage(params: TranslateStartParams) {
    if (!this.state.hasBeenReady) return reportFailure(['sivu770', '网页尚未加载完成，请稍后再试'])
    void this.translation.translateWebPage({ ...params, fileId: this.fileId })
  }

  showOriginal = () => this.translation.showOriginal().catch(reportBrowserError)

  async saveLinkPage({ url, folderId, title }: LinkForm) {
    const failed = storeMessage('sivu243', '保存失败')
    if (!url) return void toast.error(failed, storeMessage('sivu787', 'URL 不能为空'))
    try {
      await this.#whileBusy(async () => {
        const record = await this.stores.dataStore.addLink(url, folderId, title)
        await this.#persistWebPageSnapshot(record, url).catch((error) =>
          console.warn('保存网页结构化数据失败', error),
        )
      })
      toast.success(storeMessage('sivu788', '页面已保存'))
    } catch (error) {
      console.error('保存页面失败', error)
      toast.error(failed, storeMessage('sivu789', '保存页面时出错'))
    }
  }

  printWebPage = async () => {
    try {
      await this.#whileBusy(this.session.savePageOffline)
      toast({
        title: storeMessage('sivu790', '打印功能已激活'),
        description: storeMessage('sivu791', '您可以在打印对话框中选择「另存为 PDF」来保存网页'),
      })
    } catch (error) {
      console.error('离线保存网页失败', error)
      toast.error(storeMessage('sivu786', '操作失败'), storeMessage('sivu792', '无法执行打印操作'))
    }
  }

  /** The text is read only now, because many pages load their content long after they have loaded. */
  sendToChat = () =>
    this.session.readText().then((text) => {
      const context = { text, id: this.fileId, classify: 'link', name: this.state.title }
      eventBus.emit(customEvents.addContext, context)
    }, reportBrowserError)

  dispose() {
    this.translation.run.dispose()
    this.session.cleanup()
  }

  /** Stores a snapshot of the page. The view may have moved on to another page while the link was being saved. */
  async #persistWebPageSnapshot({ path, workspaceId }: LibraryFileRecord, url: string) {
    if (!this.session.isReady() || this.session.getCurrentUrl() !== url) return
    const { meta, document } = await this.session.getPageSnapshot()
    const parts = [
      { fileName: 'page-meta', contents: meta },
      { fileName: 'page-document', contents: document },
    ]
    await host.file.saveFileData(path, parts, workspaceId)
  }

  async #whileBusy(work: () => Promise<unknown>) {
    this.#update({ isBusy: true })
    try {
      await work()
    } finally {
      this.#update({ isBusy: false })
    }
  }

  #recordOf(address: string) {
    return this.stores.dataStore.originFileData.find(({ link }) => link === address)
  }

  #update(change: Partial<LinkPageState>) {
    runInAction(() => {
      this.state = { ...this.state, ...change }
    })
  }
}

function reportBrowserError(error: unknown) {
  console.error('WebPageSession错误', error)
  toast({
    id: 'web-page-error',
    title: storeMessage('sivu785', '浏览器错误'),
    description: storeMessage('sivu786', '操作失败'),
    variant: 'destructive',
  })
}

/** The site stays as it is during a download, so only these notices tell that one has begun. */
const DOWNLOAD_TEXTS: Record<DownloadUpdate['state'], TextPair> = {
  started: ['sivu117', '下载中'],
  completed: ['sivu883', '下载成功'],
  canceled: ['sivu5442', '文件未下载'],
}

function reportDownload({ name, state }: DownloadUpdate) {
  toast({
    title: storeMessage(...DOWNLOAD_TEXTS[state]),
    description: name,
    variant: state === 'completed' ? 'success' : 'default',
  })
}
