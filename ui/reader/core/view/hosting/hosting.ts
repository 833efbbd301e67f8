import type {
  AnnotationRecord,
  ReaderTool,
  TransientAnnotation,
  ViewerWindow,
} from '../../../../../base/pdf/types'
import { refuseBrowserKeys } from '../../../../common/browser-keys'
import type {
  AnnotationPopup,
  OverlayPopup,
  PDFView,
  PDFViewOptions,
  SelectionPopup,
  ViewFindState,
  ViewLocation,
  ViewParts,
} from '../types'
import css from './hosting.module.css'
import { comeBack, forget, leave } from './kept-pictures'
import { arrangementFor } from './navigation'
import { placeFrame, prepareFrame } from './viewer-frame'
import { ViewerHost } from './viewer-host'

const SPARE_FRAME_DELAY_MS = 1000 // the first page comes before preparations for the next document

/** Keeps the viewer page in its frame. What it is told before the document is there waits for it. */
export class HostedView implements PDFView {
  readonly initializedPromise: Promise<void>
  readonly #end = new AbortController()
  #frame: HTMLIFrameElement | undefined
  #host: ViewerHost | undefined
  #isOpen = false
  #hasModeSwitch: boolean
  #waiting: ((host: ViewerHost) => void)[] = []
  #markInitialized = () => {}

  constructor(
    private readonly options: PDFViewOptions,
    private readonly parts: ViewParts,
  ) {
    this.#hasModeSwitch = options.hasModeSwitch
    this.initializedPromise = new Promise((resolve) => {
      this.#markInitialized = resolve
    })
    if (options.isShown) this.#load()
  }

  retire() {
    if (this.#end.signal.aborted) return
    this.#end.abort()
    this.#isOpen = false
    this.#waiting = []
    if (!this.#frame) return
    this.#frame.classList.add(css.retired as string)
    this.#frame.inert = true
    if (!this.#host) return
    forget(this.#host.application)
    this.#host.stop()
  }

  destroy() {
    this.retire()
    this.#frame?.remove()
    // Its worker has ended with the frame. What lay behind is on the screen before the pictures are freed.
    const application = this.#host?.application
    setTimeout(() => application?.close().catch(() => {}))
  }

  setShown(isShown: boolean) {
    if (!this.#frame) {
      if (isShown) this.#load()
      return
    }
    this.#whenOpen(({ application }) => (isShown ? comeBack(application) : leave(application)))
  }

  focus() {
    this.#frame?.focus()
  }

  // Places

  async navigate(location: ViewLocation, skipHistory?: boolean) {
    await new Promise<void>((resolve) => this.#do((host) => resolve(host.navigate(location, skipHistory))))
  }

  navigateBack() {
    this.#do(({ navigation }) => navigation.history.navigateBack())
  }

  navigateForward() {
    this.#do(({ navigation }) => navigation.history.navigateForward())
  }

  navigateToFirstPage() {
    this.#do(({ application }) => application.eventBus.dispatch('firstpage', {}))
  }

  navigateToLastPage() {
    this.#do(({ application }) => application.eventBus.dispatch('lastpage', {}))
  }

  navigateToPreviousPage() {
    this.#do((host) => host.navigateToPreviousPage())
  }

  navigateToNextPage() {
    this.#do((host) => host.navigateToNextPage())
  }

  // Sizes and arrangements

  rotateLeft() {
    this.#do(({ application }) => application.eventBus.dispatch('rotateccw', {}))
  }

  rotateRight() {
    this.#do(({ application }) => application.eventBus.dispatch('rotatecw', {}))
  }

  setScrollMode(mode: number) {
    this.#do(({ application }) => application.eventBus.dispatch('switchscrollmode', { mode }))
  }

  setSpreadMode(mode: number) {
    this.#do(({ application }) => application.eventBus.dispatch('switchspreadmode', { mode }))
  }

  zoomIn() {
    this.#do(({ application }) => application.zoomIn())
  }

  zoomOut() {
    this.#do(({ application }) => application.zoomOut())
  }

  zoom(scale: number) {
    this.#do(({ application }) => application.zoom(scale))
  }

  zoomReset() {
    this.zoomPageWidth()
  }

  zoomPageWidth() {
    this.#fit('page-width')
  }

  zoomPageHeight() {
    this.#fit('page-fit')
  }

  zoomAuto() {
    this.#fit('auto')
  }

  // What lies on the pages and beside them

  setTool(tool: ReaderTool) {
    this.#do((host) => host.setTool(tool))
  }

  setReadOnly(readOnly: boolean) {
    this.#do(({ layer }) => layer.setReadOnly(readOnly))
  }

  setUseDarkMode(useDarkMode: boolean) {
    this.#do((host) => {
      host.setUseDarkMode(useDarkMode)
      host.layer.render() // marks are stronger on dark pages
    })
  }

  setHasModeSwitch(hasModeSwitch: boolean) {
    if (this.#host) this.#host.setHasModeSwitch(hasModeSwitch)
    else this.#hasModeSwitch = hasModeSwitch
  }

  setPageLabels(labels: string[]) {
    this.#do((host) => host.setPageLabels(labels))
  }

  setSidebarView(view: string) {
    if (view === 'outline') this.#do((host) => host.showOutline())
  }

  /** The frame fits itself into what the sidebar leaves. */
  setSidebarOpen() {}

  setAnnotations(annotations: AnnotationRecord[]) {
    this.#do(({ layer }) => layer.setAnnotations(annotations))
  }

  setSelectedAnnotationIDs(ids: string[]) {
    this.#do(({ layer }) => layer.setSelectedAnnotationIDs(ids))
  }

  selectTranslateWord(annotation: TransientAnnotation) {
    this.#do(({ layer }) => layer.selectTranslateWord(annotation))
  }

  setAnnotationPopup(popup: AnnotationPopup | null) {
    this.#do(({ layer }) => layer.setAnnotationPopup(popup))
  }

  setSelectionPopup(popup: SelectionPopup | null) {
    this.#do(({ layer }) => layer.setSelectionPopup(popup))
  }

  setOverlayPopup(popup: OverlayPopup | null) {
    this.#do(({ layer }) => layer.setOverlayPopup(popup))
  }

  setFindState(state: ViewFindState) {
    this.#do(({ layer }) => layer.setFindState(state))
  }

  findNext() {
    this.#do(({ layer }) => layer.findNext())
  }

  findPrevious() {
    this.#do(({ layer }) => layer.findPrevious())
  }

  renderThumbnails(pageIndexes: number[]) {
    this.#do(({ pictures }) => pictures.renderThumbnails(pageIndexes))
  }

  async exportAnnotatedPDF(fileName: string, authorName: string) {
    if (!this.#host) throw new Error('PDF document is not ready')
    return this.parts.exportAnnotatedPDF(this.#host, fileName, authorName)
  }

  async drawPage(pageIndex: number, scale: number) {
    const image = await this.#host?.pictures.renderPage(pageIndex, scale)
    if (!image) throw new Error(`Page ${pageIndex + 1} could not be drawn`)
    return image
  }

  #load() {
    const { readData, realPath, container, curFile } = this.options
    const reading = readData() // while the frame loads
    reading.catch(() => {}) // heard below, once there is a page to open it in
    const { element, loaded } = placeFrame(realPath, container, css.frame as string)
    element.title = curFile.name ?? ''
    this.#frame = element
    loaded.then(async () => {
      refuseBrowserKeys(element.contentWindow as ViewerWindow)
      element.classList.add(css.loaded as string)
      if (await this.#open(element, reading)) this.#markInitialized()
      setTimeout(() => requestIdleCallback(() => prepareFrame(realPath)), SPARE_FRAME_DELAY_MS)
    })
  }

  /** False when there is nothing to show, or nobody to show it to. */
  async #open(frame: HTMLIFrameElement, reading: Promise<Uint8Array | null>): Promise<boolean> {
    const { options } = this
    if (this.#end.signal.aborted) return false
    const viewerWindow = frame.contentWindow as ViewerWindow
    const host = new ViewerHost(options, viewerWindow, this.parts)
    this.#host = host
    host.setHasModeSwitch(this.#hasModeSwitch)
    host.application.eventBus.on('documentinit', () => this.#start(host), { signal: this.#end.signal })
    options.getApplication(host.application)
    options.getIframeWindow(viewerWindow)
    const data = await reading.catch((error) => {
      console.error('A PDF could not be read:', error)
      return null
    })
    if (this.#end.signal.aborted) return false
    if (!data) {
      options.onFailure('missing')
      return false
    }
    try {
      const firstView = arrangementFor(options.viewState, options.location)
      await host.application.open({ data, password: options.password, firstView })
      return true
    } catch (error) {
      if (!this.#end.signal.aborted) options.onFailure('damaged', error)
      return false
    }
  }

  #start(host: ViewerHost) {
    this.#isOpen = true
    for (const action of this.#waiting) action(host)
    this.#waiting = []
  }

  /** Nothing can be scrolled or zoomed while the frame has no size. */
  #do(action: (host: ViewerHost) => void) {
    this.#whenOpen((host) => host.application.whenVisible(() => action(host)))
  }

  #whenOpen(action: (host: ViewerHost) => void) {
    if (this.#host && this.#isOpen) action(this.#host)
    else this.#waiting.push(action)
  }

  #fit(scale: string) {
    this.#do(({ application }) => {
      application.pdfViewer.currentScaleValue = scale
    })
  }
}
