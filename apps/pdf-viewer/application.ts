import type { PDFDocumentLoadingTask, PDFDocumentProxy } from 'pdfjs-dist'
import { checkPageCount } from '../../base/pdf/page-count'
import type { PageArrangement, Viewer, ViewerApplication, ViewerDocument } from '../../base/pdf/viewer-page'
import { extendDocument, hideOwnAnnotations } from './document'
import {
  AnnotationMode,
  EventBus,
  engineFiles,
  getDocument,
  PasswordResponses,
  PDFLinkService,
  PDFWorker,
} from './engine'
import { SharedEventBus } from './event-bus'
import { HandTool } from './hand-tool'
import type { ViewerOptions } from './options'
import { extendPageViews, type PageListeners } from './page-views'
import { SteadyViewer } from './steady-viewer'
import { zoomWithWheel } from './wheel-zoom'

const MAX_CANVAS_PIXELS = 2 ** 25 // 134 MB. A page that needs more is drawn at a lower resolution.
/**
 * Chromium's own limit. Without this value, the engine determines the limit again for each large picture, which takes a
 * third of a second for a scan.
 */
const MAX_PICTURE_BYTES = 2 ** 30
const PREPARATION_MS = 500 // Laying out thousands of pages takes about this long.
const FROM_THE_START = { pageIndex: 0, scale: 'page-width' }

export class Application implements ViewerApplication {
  readonly initializedPromise = Promise.resolve()
  readonly eventBus: SharedEventBus
  readonly pdfViewer: Viewer
  readonly pdfLinkService: PDFLinkService
  pdfDocument: ViewerDocument | null = null
  onPassword: (isWrong: boolean) => void = () => {}

  readonly #viewer: SteadyViewer
  readonly #handTool: HandTool
  readonly #annotationMode: number
  readonly #enableXfa: boolean
  readonly #hidesOwnAnnotations: boolean
  /** The worker starts while the document is still being loaded. */
  #worker: PDFWorker | null = new PDFWorker({})
  #loading: PDFDocumentLoadingTask | null = null

  constructor(options: ViewerOptions, listeners: PageListeners) {
    const container = document.querySelector('#viewerContainer') as HTMLDivElement
    container.tabIndex = 0 // The container receives the keys that scroll.
    const engineBus = new EventBus()
    this.eventBus = new SharedEventBus(engineBus)
    this.#enableXfa = options.get('enableXfa')
    this.#hidesOwnAnnotations = options.get('hidesOwnAnnotations')
    this.pdfLinkService = new PDFLinkService({
      // On the shared event bus, the link service would wait for the target page and move the focus there.
      eventBus: new EventBus(),
      ignoreDestinationZoom: options.get('ignoreDestinationZoom'),
    })
    // With the storage, the reader can hide annotations of the PDF that it shows itself.
    this.#annotationMode = options.get('renderInteractiveForms')
      ? AnnotationMode.ENABLE_FORMS
      : AnnotationMode.ENABLE_STORAGE
    extendPageViews(engineBus, listeners)
    this.#viewer = new SteadyViewer({
      container,
      eventBus: engineBus,
      linkService: this.pdfLinkService,
      textLayerMode: options.get('textLayerMode'),
      annotationMode: this.#annotationMode,
      annotationEditorMode: -1,
      enableAutoLinking: false,
      enableSelectionRendering: false,
      enableDetailCanvas: false, // It would cover the reader's drawings on the page.
      capCanvasAreaFactor: -1,
      maxCanvasPixels: MAX_CANVAS_PIXELS,
    })
    this.pdfLinkService.setViewer(this.#viewer)
    this.pdfViewer = this.#viewer as unknown as Viewer
    this.#handTool = new HandTool(container)
    zoomWithWheel(this.#viewer)

    engineBus.on('pagesinit', () =>
      this.#viewer.withoutDrawing(() => {
        this.eventBus.dispatch('documentinit', {})
        if (!this.#viewer.currentScaleValue) this.#viewer.currentScaleValue = 'page-width'
      }),
    )
    this.#addEventListeners()
    addEventListener('contextmenu', (event) => event.preventDefault()) // The reader opens its own menu.
    addEventListener('focus', () => {
      if (document.activeElement === document.body) container.focus({ preventScroll: true })
    })
  }

  async open({ data, password, firstView = FROM_THE_START }: Parameters<ViewerApplication['open']>[0]) {
    await this.close()
    const worker = this.#worker ?? new PDFWorker({})
    this.#worker = worker
    const loading = getDocument({
      data: takeOver(data),
      password,
      worker,
      enableXfa: this.#enableXfa,
      canvasMaxAreaInBytes: MAX_PICTURE_BYTES,
      ...engineFiles,
    })
    this.#loading = loading
    loading.onPassword = (_: unknown, reason: number) =>
      this.onPassword(reason === PasswordResponses.INCORRECT_PASSWORD)
    const pdfDocument = await loading.promise
    if (this.#hidesOwnAnnotations) hideOwnAnnotations(pdfDocument, !password)
    checkPageCount(pdfDocument.numPages)
    // This throws if the first page can't be read. The engine's viewer would only log the error and show nothing.
    const firstPage = await pdfDocument.getPage(1)
    await this.#prepareDrawing(pdfDocument, firstView)
    await new Promise<void>((resolve) => this.whenVisible(resolve))
    this.#viewer.arrange(firstPage, firstView)
    this.pdfDocument = extendDocument(pdfDocument, Boolean(password))
    this.pdfLinkService.setDocument(pdfDocument)
    this.#viewer.setDocument(pdfDocument)
  }

  async close() {
    if (!this.#loading) return
    const [loading, worker] = [this.#loading, this.#worker]
    this.#loading = null
    this.#worker = null
    this.pdfDocument = null
    // Otherwise their canvases keep their memory until the next garbage collection.
    for (const page of this.#viewer.getCachedPageViews()) page.destroy()
    this.#viewer.setDocument(null)
    this.pdfLinkService.setDocument(null)
    await loading.destroy()
    worker?.destroy()
  }

  whenVisible(action: () => void) {
    this.#viewer.whenVisible(action)
  }

  whenPagesDrawn() {
    return this.#viewer.whenPagesDrawn()
  }

  setHidden(isHidden: boolean) {
    this.#viewer.setHidden(isHidden)
  }

  releasePictures() {
    this.#viewer.releasePictures()
  }

  zoomIn() {
    this.#viewer.increaseScale()
  }

  zoomOut() {
    this.#viewer.decreaseScale()
  }

  zoom(scale: number) {
    this.#viewer.currentScale = scale
  }

  setCursorTool(tool: 'select' | 'hand') {
    this.#handTool.isActive = tool === 'hand'
  }

  /**
   * Starts to draw the first visible pages, so that the worker reads their contents while the viewer lays out all
   * pages. The engine continues a cancelled drawing for a while, and uses its result when the page is really drawn.
   */
  async #prepareDrawing(pdfDocument: PDFDocumentProxy, { pageIndex, spreadMode = 0 }: PageArrangement) {
    const placeInRow = spreadMode && (pageIndex + spreadMode - 1) % 2
    const firstOfRow = pageIndex + 1 - placeInRow
    const pageNumbers = spreadMode ? [firstOfRow, firstOfRow + 1] : [firstOfRow]
    const preparations = pageNumbers.map(async (pageNumber) => {
      const page = await pdfDocument.getPage(pageNumber)
      const drawing = page.render({
        canvas: document.createElement('canvas'),
        viewport: page.getViewport({ scale: 1 }),
        annotationMode: this.#annotationMode,
      })
      drawing.promise.catch(() => {})
      drawing.cancel(PREPARATION_MS)
    })
    await Promise.allSettled(preparations) // The viewer reports pages that fail.
  }

  #addEventListeners() {
    const viewer = this.#viewer
    this.eventBus.on('firstpage', () => {
      viewer.currentPageNumber = 1
    })
    this.eventBus.on('lastpage', () => {
      viewer.currentPageNumber = viewer.pagesCount
    })
    this.eventBus.on('rotatecw', () => {
      viewer.pagesRotation += 90
    })
    this.eventBus.on('rotateccw', () => {
      viewer.pagesRotation -= 90
    })
    this.eventBus.on('switchscrollmode', ({ mode }) => {
      viewer.scrollMode = mode
    })
    this.eventBus.on('switchspreadmode', ({ mode }) => {
      viewer.spreadMode = mode
    })
  }
}

/**
 * Returns the bytes in a buffer that belongs to this frame. The engine uses such a buffer without copying it, which
 * would block the window for a large scan. A buffer of another frame is transferred to this one.
 */
function takeOver({ buffer, byteOffset, byteLength }: Uint8Array): Uint8Array {
  if (byteLength < buffer.byteLength) return new Uint8Array(buffer, byteOffset, byteLength).slice()
  return new Uint8Array(structuredClone(buffer, { transfer: [buffer as ArrayBuffer] }))
}
