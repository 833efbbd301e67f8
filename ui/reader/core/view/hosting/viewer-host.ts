// The viewer page of one view with its document. It exists as long as its frame.
import type {
  AnnotationPosition,
  PagesData,
  ReaderTool,
  RectsPosition,
  ViewerApplication,
  ViewerPageView,
  ViewerWindow,
} from '../../../../../base/pdf/types'
import { PDFFindController } from '../find/find-controller'
import type { PageLayer, PagePictures, PDFViewOptions, ViewHost, ViewLocation, ViewParts } from '../types'
import { Navigation } from './navigation'
import { PageDataStore } from './page-data-store'
import { getNewPageLabel, getPageLabel } from './page-labels'

/**
 * Connects the viewer application in the frame with search, navigation, the page layer and the
 * pictures, and reports changes through `options`. `documentinit` starts the document. After that
 * each page goes through the same stages: it is attached, its characters are read once the visible
 * pages are drawn, and its links are completed when the window is idle. Page indexes are counted
 * from 0 here, but `page.id` and the viewer's page numbers from 1.
 */
export class ViewerHost implements ViewHost {
  readonly application: ViewerApplication
  readonly scrollContainer: HTMLElement
  readonly pageViews = new Map<number, ViewerPageView>()
  readonly pages: PagesData
  readonly find: PDFFindController
  readonly layer: PageLayer
  readonly pictures: PagePictures
  readonly navigation: Navigation
  useDarkMode: boolean
  pageLabels: readonly string[]

  readonly #pageData = new PageDataStore()
  /** Drawn pages whose characters have not been requested yet. */
  readonly #unreadPages = new Set<number>()
  /**
   * Aborting it removes the listeners that were registered with its signal. Asynchronous methods
   * check it after waiting, so that they report nothing once the view has stopped.
   */
  readonly #end = new AbortController()
  #hasFirstPage = false
  #hasDrawnPages = false
  #outline: Promise<void> | undefined
  /**
   * Replaced while `Navigation` is being constructed, because a promise runs its executor at once.
   * Calling it releases navigations that wait for a page label.
   */
  #resolveLabels: (labels: readonly string[]) => void = () => {}

  constructor(
    readonly options: PDFViewOptions,
    readonly window: ViewerWindow,
    parts: ViewParts,
  ) {
    this.application = window.PDFViewerApplication
    this.scrollContainer = window.document.querySelector('#viewerContainer') as HTMLElement
    // This is the map of the store itself, not a copy, so pages that the store evicts disappear
    // here too.
    this.pages = this.#pageData.pages
    this.useDarkMode = options.useDarkMode
    this.pageLabels = options.pageLabels
    this.setUseDarkMode(options.useDarkMode)
    // `get` answers at once, and only from pages that are in the store. `read` loads a missing
    // page and gives an empty list if it cannot be read.
    this.find = new PDFFindController(this.application.pdfViewer, {
      get: (pageIndex) => this.pages.get(pageIndex)?.chars,
      read: async (pageIndex) => (await this.ensurePageData(pageIndex))?.chars ?? [],
    })
    // The callbacks look up `this.layer` when they are called, because it is set only after this.
    // They must not run before the constructor has got that far.
    this.navigation = new Navigation({
      application: this.application,
      scrollContainer: this.scrollContainer,
      pageLabels: new Promise((resolve) => {
        this.#resolveLabels = resolve
      }),
      findAnnotation: (id) => this.layer.annotations.find((annotation) => annotation.id === id),
      flash: (position) => this.layer.flash(position),
      onHistoryChange: () => this.reportStats(),
      signal: this.#end.signal,
    })
    // The layer receives a host that already has `find` and `navigation`, but not yet `pictures`.
    this.layer = parts.createLayer(this)
    this.pictures = parts.createPictures(this)
    // Comes last, because the handlers use all the parts created above.
    this.#listen()
  }

  /** Ends all listening and drawing. The pages stay on the screen until the application is closed. */
  stop() {
    // Comes first, so that work that is still waiting finds the signal aborted when it goes on.
    this.#end.abort()
    this.application.setHidden(true)
    // These two are plain properties and not event listeners, so the signal does not remove them.
    this.window.onAttachPage = undefined
    this.window.onDetachPage = undefined
    this.find.setDocument(null)
    this.pictures.dispose()
    this.layer.dispose()
  }

  // For the layer

  async ensurePageData(pageIndex: number) {
    const { pdfDocument } = this.application
    return pdfDocument ? this.#pageData.ensure(pdfDocument, pageIndex) : undefined
  }

  pinPageData(pageIndexes: readonly number[]) {
    // Replaces the earlier list. Pinned pages are skipped when the store evicts, so pinning many
    // can keep it above its usual limit.
    this.#pageData.pinned = pageIndexes
  }

  navigate(location: ViewLocation, skipHistory?: boolean) {
    return this.navigation.navigate(location, skipHistory)
  }

  navigateToPosition(position: AnnotationPosition) {
    // Without this, `Navigation.start` could still scroll back to the opening place once all pages
    // have been measured.
    this.navigation.markMoved()
    this.navigation.navigateToPosition(position)
  }

  navigateToPreviousPage() {
    this.navigation.markMoved()
    this.application.pdfViewer.previousPage()
  }

  navigateToNextPage() {
    this.navigation.markMoved()
    this.application.pdfViewer.nextPage()
  }

  getNewPageLabel(pageIndex: number) {
    return getNewPageLabel(this.pageLabels, this.layer.annotations, pageIndex)
  }

  renderLinkPreview(position: RectsPosition) {
    return this.pictures.renderLinkPreview(position)
  }

  annotationsChanged(pageIndexes: number[]) {
    this.pictures.annotationsChanged(pageIndexes)
  }

  reportStats() {
    const { pdfViewer } = this.application
    const { currentPageNumber, pagesCount, currentScaleValue, scrollMode, spreadMode } = pdfViewer
    // Page numbers start at 1, so on page 1 of 1 both flags are false and all four page buttons
    // are off.
    const isAfterFirst = currentPageNumber > 1
    const isBeforeLast = currentPageNumber < pagesCount
    this.options.onChangeViewStats({
      pageIndex: currentPageNumber - 1,
      pageLabel: getPageLabel(this.pageLabels, currentPageNumber - 1),
      pagesCount,
      canCopy: this.layer.canCopy,
      canZoomIn: true,
      canZoomOut: true,
      canZoomReset: currentScaleValue !== 'page-width',
      canNavigateBack: this.navigation.history.canNavigateBack,
      canNavigateForward: this.navigation.history.canNavigateForward,
      canNavigateToFirstPage: isAfterFirst,
      canNavigateToPreviousPage: isAfterFirst,
      canNavigateToLastPage: isBeforeLast,
      canNavigateToNextPage: isBeforeLast,
      zoomAutoEnabled: currentScaleValue === 'auto',
      zoomPageWidthEnabled: currentScaleValue === 'page-width',
      zoomPageHeightEnabled: currentScaleValue === 'page-fit',
      scrollMode,
      spreadMode,
    })
  }

  // For the Reader

  setTool(tool: ReaderTool) {
    this.application.setCursorTool(tool.type === 'hand' ? 'hand' : 'select')
    // `none` keeps the browser from panning on touch, so that a drag reaches the tool. Only the
    // pointer tool leaves touch scrolling on.
    this.scrollContainer.style.touchAction = tool.type === 'pointer' ? 'auto' : 'none'
    this.layer.setTool(tool)
  }

  setUseDarkMode(useDarkMode: boolean) {
    this.useDarkMode = useDarkMode
    // The class has the opposite sense: it is present while dark mode is off.
    this.window.document.body.classList.toggle('disableDarkMode', !useDarkMode)
  }

  setHasModeSwitch(hasModeSwitch: boolean) {
    this.window.document.body.classList.toggle('hasModeSwitch', hasModeSwitch)
  }

  setPageLabels(labels: readonly string[]) {
    this.pageLabels = labels
  }

  /** Reads the outline when it is shown for the first time. */
  showOutline() {
    // The promise is kept even if the outline turns out to be empty, so it is read at most once.
    this.#outline ??= this.#readOutline()
  }

  #listen() {
    const { application, window, options } = this
    const { signal } = this.#end
    application.onPassword = (isWrong) => options.onRequestPassword(isWrong)
    window.onAttachPage = (page) => this.#attachPage(page)
    // A page that is detached before its characters were requested also leaves `#unreadPages`, so
    // it is not read in vain.
    window.onDetachPage = (page) => {
      this.pageViews.delete(page.id - 1)
      this.#unreadPages.delete(page.id - 1)
      this.layer.detachPage(page)
    }
    window.addEventListener('focus', () => options.onFocus(), { signal })
    application.eventBus.on('documentinit', () => this.#startDocument(), { signal })
    application.eventBus.on('scalechanging', ({ scale }) => options.onSetScale(scale), { signal })
    application.eventBus.on(
      'updateviewarea',
      ({ location }) => {
        const { scrollMode, spreadMode } = application.pdfViewer
        const { pageNumber, scale, top, left } = location
        options.onChangeViewState({ pageIndex: pageNumber - 1, scale, top, left, scrollMode, spreadMode })
        // The place goes to the history first, because `reportStats` reads from it whether going
        // back and forward is possible.
        this.navigation.onViewAreaChange(location)
        this.reportStats()
      },
      { signal },
    )
  }

  #startDocument() {
    const { options, application } = this
    this.setTool(options.tool)
    // Must not be awaited here. A location given by its label waits for the page labels, which
    // only the next line begins to read, so neither would ever finish.
    this.navigation.start(options.viewState, options.location)
    this.#readPageLabels()
    this.find.setDocument(application.pdfDocument)
    // `#attachPage` does not report pages that cannot be drawn.
    application.whenPagesDrawn().then(() => this.#reportPagesDrawn())
  }

  #attachPage(page: ViewerPageView) {
    const pageIndex = page.id - 1
    // Must come before the checks below, because they look in `pageViews` to see which visible
    // pages are drawn.
    this.pageViews.set(pageIndex, page)
    this.layer.attachPage(page)
    this.#unreadPages.add(pageIndex)
    // Several attached pages may wait for the same drawing. The first to go on reads all unread
    // pages, and the others find the set empty.
    if (this.#areSeenPagesDrawn) this.#readDrawnPages()
    else this.application.whenPagesDrawn().then(() => this.#readDrawnPages())
    page.textLayerPromise.then(() => {
      const text = page.div.querySelector('.textLayer')
      text?.setAttribute('draggable', 'true') // selected text can be dragged out
    })
    // Reports as soon as the main row is there, without waiting for `whenPagesDrawn` in
    // `#startDocument`.
    if (!this.#hasDrawnPages && this.#isMainRowDrawn) this.#reportPagesDrawn()
    if (this.#hasFirstPage) return
    this.#hasFirstPage = true
    this.reportStats()
    this.options.onFirstPage()
    this.pictures.start()
  }

  /**
   * Whether the most visible page has been drawn, in a spread together with its neighbour. Waiting for pages at the
   * edges as well would take twice as long.
   */
  get #isMainRowDrawn() {
    const { views } = this.application.pdfViewer._getVisiblePages()
    // Views with the same `y` as the first are in its row. With the `y` values 100, 100 and 900,
    // only the first two pages must be attached. Without any visible page the result is true.
    return views.every(({ id, y }) => y !== views[0]?.y || this.pageViews.has(id - 1))
  }

  get #areSeenPagesDrawn() {
    const { views } = this.application.pdfViewer._getVisiblePages()
    return views.every(({ id }) => this.pageViews.has(id - 1))
  }

  /**
   * Reads the characters only after all visible pages have been drawn, because the engine's worker does one thing at a
   * time.
   */
  #readDrawnPages() {
    // The reads are started without waiting for each other. Clearing the set afterwards keeps a
    // page from being read again until it is attached anew.
    for (const pageIndex of this.#unreadPages) this.#readPage(pageIndex)
    this.#unreadPages.clear()
  }

  async #readPage(pageIndex: number) {
    // This also resolves when the page could not be read, so the steps below run in that case too.
    await this.ensurePageData(pageIndex)
    this.find.locateMatches(pageIndex)
    this.layer.onCharactersRead(pageIndex)
    requestIdleCallback(() => this.#completeLinks(pageIndex))
  }

  #reportPagesDrawn() {
    // Both `#attachPage` and `#startDocument` lead here. The first call wins, so `onPagesDrawn` is
    // called at most once.
    if (this.#hasDrawnPages || this.#end.signal.aborted) return
    this.#hasDrawnPages = true
    this.options.onPagesDrawn()
  }

  async #completeLinks(pageIndex: number) {
    const { pdfDocument } = this.application
    if (!pdfDocument || !this.pageViews.has(pageIndex)) return // The page has been scrolled out of view.
    try {
      // False if the links were completed before, if none were found or if the page was evicted
      // during the search. Then there is nothing new to render.
      const hasMore = await this.#pageData.completeLinks(pdfDocument, pageIndex)
      if (hasMore) this.layer.render([pageIndex]) // References are marked.
    } catch (error) {
      if (!this.#end.signal.aborted) console.warn(`Links of page ${pageIndex + 1} were not found:`, error)
    }
  }

  /**
   * Until this is done, the labels from `options` apply. A document without labels gives an empty
   * list, with which `getPageLabel` falls back to the page number.
   */
  async #readPageLabels() {
    const labels = copyOutOfFrame((await this.application.pdfDocument?.getPageLabels2()) ?? [])
    if (this.#end.signal.aborted) return
    this.setPageLabels(labels)
    this.options.onSetPageLabels(labels)
    // Also called with an empty list, so that a navigation by label can go on and try the page
    // number instead.
    this.#resolveLabels(labels)
    this.reportStats()
  }

  async #readOutline() {
    const outline = copyOutOfFrame((await this.application.pdfDocument?.getOutline2()) ?? [])
    if (!this.#end.signal.aborted) this.options.onSetOutline(outline)
  }
}

/**
 * Copies an object of the frame. The original would keep all scripts of the frame in memory through its prototype, even
 * while the reader is suspended.
 */
const copyOutOfFrame = <T>(data: T): T => structuredClone(data)
