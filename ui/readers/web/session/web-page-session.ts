// The browsing session of one tab: the view, the runtime in its pages and the list of visited addresses.
import type { HostChannel } from '../../../common/host'
import movedNodesSource from '../runtime/moved-nodes.ts?bundled'
import type { BlockMarkup, WebPageAnnotation, WebPageTranslation } from '../runtime/types'
import { HistoryManager } from './history-manager'
import { normalizeUrl } from './normalize-url'
import { WebPageRuntimeClient } from './runtime-client'
import { type WebViewEventHandlers, WebViewManager } from './web-view-manager'

export interface WebPageSessionHandlers extends WebViewEventHandlers {
  onUrlHistoryChange?(urls: string[]): void
}

export class WebPageSession {
  readonly #history = new HistoryManager()
  readonly #view: WebViewManager
  readonly #runtime: WebPageRuntimeClient

  constructor(
    channel: Pick<HostChannel, 'invoke' | 'on'>,
    private readonly handlers: WebPageSessionHandlers = {},
  ) {
    this.#view = new WebViewManager(channel, {
      ...handlers,
      onDomReady: () => {
        this.#runtime.ensureLinkPolicy().catch((error) => this.#view.reportScriptFailure(error))
        handlers.onDomReady?.()
      },
      onNavigate: (url) => {
        this.#reportHistory(this.#history.addUrl(url))
        handlers.onNavigate?.(url)
      },
    })
    this.#runtime = new WebPageRuntimeClient(this.#view.executeScript)
  }

  initialize(container: HTMLElement, address: string, earlierUrls?: string[]) {
    this.#view.initialize(container, normalizeUrl(address), earlierUrls)
  }

  navigateTo = (address: string) => this.#view.navigateTo(normalizeUrl(address))
  goBack = () => this.#view.goBack()
  goForward = () => this.#view.goForward()
  refresh = () => this.#view.refresh()
  cleanup = () => this.#view.cleanup()
  isReady = () => this.#view.isReady()
  getCurrentUrl = () => this.#view.getURL()

  getUrlHistory = () => this.#history.getHistory()
  removeUrlFromHistory = (index: number) => this.#reportHistory(this.#history.removeUrl(index))
  clearUrlHistory = () => this.#reportHistory(this.#history.clearHistory())

  getPageSnapshot = () => this.#runtime.getSnapshot()
  getSelectionAnchor = () => this.#runtime.getSelectionAnchor()
  restoreAnnotations = (annotations: WebPageAnnotation[]) => this.#runtime.restoreAnnotations(annotations)
  /** Resolves to the number of translated blocks. Blocks that the page has removed or changed are skipped. */
  applyTranslation = (items: WebPageTranslation[]) => this.#runtime.applyTranslations(items)
  resetOriginalContent = () => this.#runtime.restoreOriginalContent()
  /** Opens the print dialog, which can also save a PDF. */
  savePageOffline = () => this.#runtime.printPage()

  /** Enclosing the paragraphs moves text already, so the site must be prepared for it before. */
  async extractParagraphs(): Promise<BlockMarkup[]> {
    await this.#view.executeInSite(`(${movedNodesSource})()`)
    return this.#runtime.extractBlockMarkup()
  }

  /** Resolves to the currently visible text of the page, with its line breaks. */
  async readText(): Promise<string> {
    return String(await this.#view.executeScript(`document.body?.innerText ?? ''`))
  }

  #reportHistory(urls: string[]): string[] {
    this.handlers.onUrlHistoryChange?.(urls)
    return urls
  }
}
