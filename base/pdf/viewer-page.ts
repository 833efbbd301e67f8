// What the page of the PDF viewer (`apps/pdf-viewer/`) offers to the reader that holds it in a frame. Both sides take
// their types from here.
//
// The page says "webviewerloaded" to the window around it before its application starts; options set then count. Later
// the reader hands over bytes, hears events and reaches into the pages, which is possible since both have one origin.
import type { Matrix, PageData, PageOverlay, Point, Rect } from './page-data'

/** The globals of the frame. */
export interface ViewerWindow extends Window {
  PDFViewerApplication: ViewerApplication
  PDFViewerApplicationOptions: { set(name: string, value: unknown): void }
  /** Called whenever the canvas of a page has been drawn, also anew. */
  onAttachPage?: (page: ViewerPageView) => void
  /** Called when a page has given up its canvas. */
  onDetachPage?: (page: ViewerPageView) => void
}

export interface ViewerApplication {
  readonly initializedPromise: Promise<void>
  /**
   * Takes the bytes over: the caller has none afterwards. Rejects when they are no PDF that can be read. It is arranged for
   * the first view, but led there only by its reader.
   */
  open(file: { data: Uint8Array; password?: string; firstView?: PageArrangement }): Promise<void>
  /** Ends the document and everything that still runs for it. */
  close(): Promise<void>
  /** Asked for a password; replaced by the reader. */
  onPassword: (isWrong: boolean) => void
  zoomIn(): void
  zoomOut(): void
  /** A factor. */
  zoom(scale: number): void
  setCursorTool(tool: 'select' | 'hand'): void
  /** At once, or as soon as the frame has a size: nothing can be scrolled or zoomed before. */
  whenVisible(action: () => void): void
  /** The pages in sight are drawn. Whoever draws something smaller waits for it, each time anew. */
  whenPagesDrawn(): Promise<void>
  /** Draws nothing while nobody looks. */
  setHidden(isHidden: boolean): void
  /** Gives up the pictures of all pages but those that are there at once when the frame is shown again. */
  releasePictures(): void
  readonly eventBus: ViewerEventBus
  readonly pdfViewer: Viewer
  readonly pdfLinkService: { goToDestination(destination: Destination): Promise<void> }
  /** Null until a document is open. */
  readonly pdfDocument: ViewerDocument | null
}

/** Which page is in sight, and how large and in which order the pages lie. */
export interface PageArrangement {
  /** From 0. */
  pageIndex: number
  /** Percent, or "page-width", "page-fit", "auto". */
  scale: number | string
  scrollMode?: number
  spreadMode?: number
}

/** A name, or [page index or reference, { name }, …]. */
export type Destination = string | unknown[]

export interface ViewerEvents {
  documentinit: object
  updateviewarea: { location: { pageNumber: number; scale: number | string; top: number; left: number } }
  pagerendered: { pageNumber: number }
  pagechanging: { pageNumber: number }
  /** A factor. */
  scalechanging: { scale: number }
  thumbnailrendered: { pageIndex: number; pageNumber?: number; image: string }
  firstpage: object
  lastpage: object
  rotatecw: object
  rotateccw: object
  switchscrollmode: { mode: number }
  switchspreadmode: { mode: number }
}

export interface ViewerEventBus {
  on<Name extends keyof ViewerEvents>(
    name: Name,
    listener: (event: ViewerEvents[Name]) => void,
    options?: { signal?: AbortSignal },
  ): void
  dispatch<Name extends keyof ViewerEvents>(name: Name, event: ViewerEvents[Name]): void
}

export interface Viewer {
  /** From 1. */
  currentPageNumber: number
  readonly pagesCount: number
  currentScale: number
  /** "page-width", "page-fit", "auto" or a number as text. */
  currentScaleValue: string
  scrollMode: number
  spreadMode: number
  readonly maxCanvasPixels: number
  /** All pages have their size. */
  readonly pagesPromise: Promise<unknown> | null
  readonly scroll: { lastX: number; lastY: number }
  readonly _location: { pageNumber: number; top: number; left: number } | null
  getPageView(index: number): ViewerPageView | undefined
  /** Finds out which pages are in sight, and which of them is the current one. */
  update(): void
  _getVisiblePages(): { views: { id: number; view: ViewerPageView; x: number; y: number }[] }
  nextPage(): boolean
  previousPage(): boolean
  scrollPageIntoView(target: {
    pageNumber: number
    destArray?: unknown[] | null
    allowNegativeOffset?: boolean
  }): void
}

export interface PageViewport {
  readonly transform: Matrix
  readonly viewBox: Rect
  readonly width: number
  readonly height: number
  readonly scale: number
  readonly rotation: number
  convertToViewportPoint(x: number, y: number): Point
  convertToPdfPoint(x: number, y: number): Point
}

export interface ViewerPageView {
  /** The page number, from 1. */
  readonly id: number
  /** Class "page", attribute `data-page-number`. */
  readonly div: HTMLElement
  readonly canvas: HTMLCanvasElement | null
  readonly currentCanvasWidth: number
  readonly viewport: PageViewport
  readonly outputScale: { sx: number; sy: number }
  readonly pdfPage: ViewerDocumentPage | null
  /** Settles once the element ".textLayer" is filled. */
  readonly textLayerPromise: Promise<void>
}

export interface ViewerDocumentPage {
  getViewport(options: { scale: number; rotation?: number }): PageViewport
  render(options: {
    canvas: HTMLCanvasElement
    viewport: PageViewport
    transform?: number[]
    background?: string
  }): { promise: Promise<void>; cancel(): void }
  getTextContent(): Promise<{ items: unknown[] }>
  /** Forgets what drawing has left, unless the page is being drawn. */
  cleanup(): boolean
}

export interface OutlineItem {
  title: string
  items: OutlineItem[]
  location?: { dest: Destination }
  url?: string
}

export interface TextQuery {
  /** Of several texts any will do. */
  query: string | readonly string[]
  caseSensitive: boolean
  entireWord: boolean
}

export interface TextSearchRequest extends TextQuery {
  /** Of the first page to search. */
  pageIndex: number
  maxPages: number
}

/** The offsets of its characters on the page. */
export type TextMatch = readonly [first: number, last: number]

/** As it stands in the PDF. What is missing there is empty. */
export interface PageAnnotation {
  /** "Highlight", "FreeText", … */
  subtype: string
  rect: number[]
  /** Eight numbers for each line. */
  quadPoints: number[]
  inkLists: number[][]
  color: number[]
  name: string
  contents: string
  author: string
  modified: string
}

export interface DocumentInfo {
  /** Null when the document is not encrypted. */
  EncryptFilterName: string | null
  /** What the document says of itself beyond the usual. */
  Custom?: ReadonlyMap<string, unknown>
}

export interface ViewerDocument {
  readonly numPages: number
  getData(): Promise<Uint8Array>
  getMetadata(): Promise<{ info: DocumentInfo }>
  /** From 1. */
  getPage(pageNumber: number): Promise<ViewerDocumentPage>
  getDestination(name: string): Promise<unknown[] | null>
  getPageIndex(reference: unknown): Promise<number>
  getPageData(page: { pageIndex: number }): Promise<PageData>
  /** Searches as many pages as it can in a moment, at least one. Returns the matches of each. */
  findText(request: TextSearchRequest): Promise<TextMatch[][]>
  /** All but links. */
  getPageAnnotations(page: { pageIndex: number }): Promise<PageAnnotation[]>
  /**
   * The overlays of the page together with what its text refers to: works of the bibliography, figures, sections. Other
   * pages have to be read for it, so it takes a while.
   */
  getAllLinks(page: { pageIndex: number }): Promise<PageOverlay[]>
  getProcessedData(): Promise<{ pages: Record<number, PageData> }>
  /** By page index; empty when the document numbers its pages plainly. */
  getPageLabels2(): Promise<string[]>
  getOutline2(): Promise<OutlineItem[]>
}
