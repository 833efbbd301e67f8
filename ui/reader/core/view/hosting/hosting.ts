/*
 * Shows a document in a viewer page inside a frame and passes the calls of the surrounding app on
 * to it. The frame is loaded when the view is first shown, while the document's data is read in
 * parallel. `#open` then creates the host and opens the data, and the viewer's `documentinit`
 * event lets the queued calls run in their order. Most calls also wait until the frame is visible.
 * Retiring the view aborts one shared signal, which ends the opening at its next check and drops
 * what is still queued.
 */
import type {
  AnnotationRecord,
  ReaderTool,
  TransientAnnotation,
  ViewerWindow,
} from '../../../../../base/pdf/types'
import { refuseBrowserKeys } from '../../../../common/browser-keys'
import { ignoreStrayDoubleClicks } from '../../../../kit'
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
import { forgetPages, hidePages, showPages } from './kept-pictures'
import { arrangementFor } from './navigation'
import { placeFrame, prepareFrame } from './viewer-frame'
import { ViewerHost } from './viewer-host'

const SPARE_FRAME_DELAY_MS = 1000 // The first page is more urgent than preparing for the next document.

/** A view with the viewer page in a frame. Calls that come before the document is open are queued. */
export class HostedView implements PDFView {
  /**
   * Resolves once the document has been opened. If that fails, it stays pending and the error goes
   * to `onFailure` instead.
   */
  readonly initializedPromise: Promise<void>
  readonly #end = new AbortController()
  #frame: HTMLIFrameElement | undefined
  #host: ViewerHost | undefined
  #isOpen = false
  /**
   * Holds the value until there is a host to take it.
   */
  #hasModeSwitch: boolean
  #waiting: ((host: ViewerHost) => void)[] = []
  #markInitialized = () => {}

  constructor(
    private readonly options: PDFViewOptions,
    private readonly parts: ViewParts,
  ) {
    this.#hasModeSwitch = options.hasModeSwitch
    // The promise runs its callback at once, so `#markInitialized` is in place before `#load` can
    // lead to a call of it.
    this.initializedPromise = new Promise((resolve) => {
      this.#markInitialized = resolve
    })
    if (options.isShown) this.#load()
  }

  /**
   * Ends the view but leaves its frame in the page, inert, until `destroy` removes it. Later calls
   * are queued and not run, because the view no longer counts as open and the listener that would
   * start the queue is gone. A second call does nothing, so `destroy` may follow.
   */
  retire() {
    if (this.#end.signal.aborted) return
    this.#end.abort()
    this.#isOpen = false
    this.#waiting = []
    if (!this.#frame) return
    this.#frame.classList.add(css.retired as string)
    this.#frame.inert = true
    if (!this.#host) return
    forgetPages(this.#host.application)
    this.#host.stop()
  }

  destroy() {
    this.retire()
    this.#frame?.remove()
    // The worker has ended with the frame. Freeing the pictures takes time, so what was behind the frame is drawn
    // first.
    const application = this.#host?.application
    setTimeout(() => application?.close().catch(() => {}))
  }

  /**
   * A view created hidden has no frame yet, and hiding it again needs no work. This waits only for
   * the document and not for visibility, since hiding must also work in a frame that is not
   * visible.
   */
  setShown(isShown: boolean) {
    if (!this.#frame) {
      if (isShown) this.#load()
      return
    }
    this.#whenOpen(({ application }) => (isShown ? showPages(application) : hidePages(application)))
  }

  focus() {
    this.#frame?.focus()
  }

  // Places

  async navigate(location: ViewLocation, skipHistory?: boolean) {
    // What `host.navigate` returns is passed to `resolve`, so if that is a promise, the caller
    // waits for it too.
    await new Promise<void>((resolve) =>
      this.#whenVisible((host) => resolve(host.navigate(location, skipHistory))),
    )
  }

  navigateBack() {
    this.#whenVisible(({ navigation }) => navigation.history.navigateBack())
  }

  navigateForward() {
    this.#whenVisible(({ navigation }) => navigation.history.navigateForward())
  }

  navigateToFirstPage() {
    this.#whenVisible(({ application }) => application.eventBus.dispatch('firstpage', {}))
  }

  navigateToLastPage() {
    this.#whenVisible(({ application }) => application.eventBus.dispatch('lastpage', {}))
  }

  navigateToPreviousPage() {
    this.#whenVisible((host) => host.navigateToPreviousPage())
  }

  navigateToNextPage() {
    this.#whenVisible((host) => host.navigateToNextPage())
  }

  // Sizes and arrangements

  rotateLeft() {
    this.#whenVisible(({ application }) => application.eventBus.dispatch('rotateccw', {}))
  }

  rotateRight() {
    this.#whenVisible(({ application }) => application.eventBus.dispatch('rotatecw', {}))
  }

  setScrollMode(mode: number) {
    this.#whenVisible(({ application }) => application.eventBus.dispatch('switchscrollmode', { mode }))
  }

  setSpreadMode(mode: number) {
    this.#whenVisible(({ application }) => application.eventBus.dispatch('switchspreadmode', { mode }))
  }

  zoomIn() {
    this.#whenVisible(({ application }) => application.zoomIn())
  }

  zoomOut() {
    this.#whenVisible(({ application }) => application.zoomOut())
  }

  zoom(scale: number) {
    this.#whenVisible(({ application }) => application.zoom(scale))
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

  // Annotations, search and sidebar

  setTool(tool: ReaderTool) {
    this.#whenVisible((host) => host.setTool(tool))
  }

  setReadOnly(readOnly: boolean) {
    this.#whenVisible(({ layer }) => layer.setReadOnly(readOnly))
  }

  setUseDarkMode(useDarkMode: boolean) {
    this.#whenVisible((host) => {
      host.setUseDarkMode(useDarkMode)
      host.layer.render() // Marks have other colours on dark pages.
    })
  }

  setHasModeSwitch(hasModeSwitch: boolean) {
    // The host exists before the document is open, so this takes effect at once instead of being
    // queued. Without a host, `#open` passes the stored value on.
    if (this.#host) this.#host.setHasModeSwitch(hasModeSwitch)
    else this.#hasModeSwitch = hasModeSwitch
  }

  setPageLabels(labels: string[]) {
    this.#whenVisible((host) => host.setPageLabels(labels))
  }

  setSidebarView(view: string) {
    if (view === 'outline') this.#whenVisible((host) => host.showOutline())
  }

  /** Does nothing, because the frame adapts to the sidebar by itself. */
  setSidebarOpen() {}

  setAnnotations(annotations: AnnotationRecord[]) {
    this.#whenVisible(({ layer }) => layer.setAnnotations(annotations))
  }

  setSelectedAnnotationIDs(ids: string[]) {
    this.#whenVisible(({ layer }) => layer.setSelectedAnnotationIDs(ids))
  }

  selectTranslateWord(annotation: TransientAnnotation) {
    this.#whenVisible(({ layer }) => layer.selectTranslateWord(annotation))
  }

  setAnnotationPopup(popup: AnnotationPopup | null) {
    this.#whenVisible(({ layer }) => layer.setAnnotationPopup(popup))
  }

  setSelectionPopup(popup: SelectionPopup | null) {
    this.#whenVisible(({ layer }) => layer.setSelectionPopup(popup))
  }

  setOverlayPopup(popup: OverlayPopup | null) {
    this.#whenVisible(({ layer }) => layer.setOverlayPopup(popup))
  }

  setFindState(state: ViewFindState) {
    this.#whenVisible(({ layer }) => layer.setFindState(state))
  }

  findNext() {
    this.#whenVisible(({ layer }) => layer.findNext())
  }

  findPrevious() {
    this.#whenVisible(({ layer }) => layer.findPrevious())
  }

  renderThumbnails(pageIndexes: number[]) {
    this.#whenVisible(({ pictures }) => pictures.renderThumbnails(pageIndexes))
  }

  async exportAnnotatedPDF(fileName: string, authorName: string) {
    if (!this.#host) throw new Error('PDF document is not ready')
    return this.parts.exportAnnotatedPDF(this.#host, fileName, authorName)
  }

  async drawPage(pageIndex: number, scale: number) {
    const image = await this.#host?.pictures.renderPage(pageIndex, scale)
    // Page indexes start at 0 and the message counts from 1, so index 0 is reported as page 1. A
    // view without a host ends here too, because nothing was drawn.
    if (!image) throw new Error(`Page ${pageIndex + 1} could not be drawn`)
    return image
  }

  #load() {
    const { readData, realPath, container, curFile } = this.options
    const reading = readData() // The document is read while the frame loads.
    reading.catch(() => {}) // `#open` handles the error when the frame has loaded.
    const { element, loaded } = placeFrame(realPath, container, css.frame as string)
    element.title = curFile.name ?? ''
    // Set before the frame has loaded, so that `setShown` does not start a second load in the
    // meantime.
    this.#frame = element
    loaded.then(async () => {
      refuseBrowserKeys(element.contentWindow as ViewerWindow)
      ignoreStrayDoubleClicks(element.contentWindow as ViewerWindow)
      element.classList.add(css.loaded as string)
      if (await this.#open(element, reading)) this.#markInitialized()
      // The next frame is prepared whether or not this document could be opened.
      setTimeout(() => requestIdleCallback(() => prepareFrame(realPath)), SPARE_FRAME_DELAY_MS)
    })
  }

  /** Resolves to false if the document cannot be opened or the view has been closed. */
  async #open(frame: HTMLIFrameElement, reading: Promise<Uint8Array | null>): Promise<boolean> {
    const { options } = this
    // The view may have been closed while the frame was loading. The same check follows the
    // reading of the data, which can take just as long.
    if (this.#end.signal.aborted) return false
    const viewerWindow = frame.contentWindow as ViewerWindow
    const host = new ViewerHost(options, viewerWindow, this.parts)
    // Stored before the data arrives, so that `retire` can stop the host during the wait.
    this.#host = host
    host.setHasModeSwitch(this.#hasModeSwitch)
    // The listener has to be there before `open` is called below, or the event that starts the
    // queue could be missed.
    host.application.eventBus.on('documentinit', () => this.#start(host), { signal: this.#end.signal })
    options.getApplication(host.application)
    options.getIframeWindow(viewerWindow)
    // Keeps the reason for `onFailure`. It stays undefined if the reading succeeds but yields
    // null, which is reported as missing as well.
    let failure: unknown
    const data = await reading.catch((error) => {
      failure = error
      return null
    })
    if (this.#end.signal.aborted) return false
    if (!data) {
      options.onFailure('missing', failure)
      return false
    }
    try {
      const firstView = arrangementFor(options.viewState, options.location)
      await host.application.open({ data, password: options.password, firstView })
      return true
    } catch (error) {
      // Errors that arrive after the view was closed are not reported, since closing can interrupt
      // the opening.
      if (!this.#end.signal.aborted) options.onFailure('damaged', error)
      return false
    }
  }

  #start(host: ViewerHost) {
    // Set before the queue runs, so a call made by one of the actions runs directly instead of
    // joining the queue.
    this.#isOpen = true
    for (const action of this.#waiting) action(host)
    this.#waiting = []
  }

  /**
   * Runs the action once the document is open and the frame is visible. Nothing can be scrolled or zoomed in a frame
   * without a size.
   */
  #whenVisible(action: (host: ViewerHost) => void) {
    this.#whenOpen((host) => host.application.whenVisible(() => action(host)))
  }

  #whenOpen(action: (host: ViewerHost) => void) {
    // The host alone is not enough, because it is created before the document has been opened.
    if (this.#host && this.#isOpen) action(this.#host)
    else this.#waiting.push(action)
  }

  #fit(scale: string) {
    this.#whenVisible(({ application }) => {
      // The viewer accepts names such as 'page-width' here as well as numbers in a string, and
      // works out the scale itself.
      application.pdfViewer.currentScaleValue = scale
    })
  }
}
