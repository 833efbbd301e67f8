// The interface between the page of the PDF viewer (`apps/pdf-viewer/`) and the reader that shows it in a frame.
//
// Before its application starts, the page dispatches "webviewerloaded" on the window around it, whose listeners can set
// options. Later the reader passes the bytes of documents, listens to events and accesses the pages directly, which is
// possible because both have the same origin.
import type { Matrix, PageData, PageOverlay, Point, Rect } from './page-data'

/** The globals of the frame. */
export interface ViewerWindow extends Window {
  PDFViewerApplication: ViewerApplication
  PDFViewerApplicationOptions: { set(name: string, value: unknown): void }
  /** Called each time the canvas of a page has been drawn or redrawn. */
  onAttachPage?: (page: ViewerPageView) => void
  /** Called when a page has released its canvas. */
  onDetachPage?: (page: ViewerPageView) => void
}

export interface ViewerApplication {
  readonly initializedPromise: Promise<void>
  /**
   * Takes the bytes over, so the caller can't use them afterwards. Rejects when they aren't a readable PDF. The pages
   * are arranged for `firstView`, but the reader has to scroll to the place.
   */
  open(file: { data: Uint8Array; password?: string; firstView?: PageArrangement }): Promise<void>
  /** Closes the document and stops everything that still runs for it. */
  close(): Promise<void>
  /** Called when the document needs a password. The reader replaces this function. */
  onPassword: (isWrong: boolean) => void
  zoomIn(): void
  zoomOut(): void
  /** A factor. */
  zoom(scale: number): void
  setCursorTool(tool: 'select' | 'hand'): void
  /** Runs the action at once, or as soon as the frame has a size. Before that, nothing can be scrolled or zoomed. */
  whenVisible(action: () => void): void
  /** Resolves when the visible pages are drawn. Thumbnails and other small pictures wait for it before each drawing. */
  whenPagesDrawn(): Promise<void>
  /** Nothing is drawn while the frame is hidden. */
  setHidden(isHidden: boolean): void
  /** Releases the canvases of all pages, except of those that will be visible when the frame is shown again. */
  releasePictures(): void
  readonly eventBus: ViewerEventBus
  readonly pdfViewer: Viewer
  readonly pdfLinkService: { goToDestination(destination: Destination): Promise<void> }
  /** Null until a document is open. */
  readonly pdfDocument: ViewerDocument | null
}

/** The current page, and the size and arrangement of all pages. */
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
  /** Resolves when the sizes of all pages are known. */
  readonly pagesPromise: Promise<unknown> | null
  readonly scroll: { lastX: number; lastY: number }
  readonly _location: { pageNumber: number; top: number; left: number } | null
  getPageView(index: number): ViewerPageView | undefined
  /** Updates which pages are visible, and which of them is the current one. */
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
  readonly pdfPage: ViewerDocumentPage | null
  /** Settles when the element ".textLayer" is filled. */
  readonly textLayerPromise: Promise<void>
  /** If the page is visible, the viewer's next `update` draws it again. What is kept stays on the screen until then. */
  reset(options: { keepCanvasWrapper: boolean; keepTextLayer: boolean }): void
}

interface ViewerDocumentPage {
  getViewport(options: { scale: number; rotation?: number }): PageViewport
  render(options: {
    canvas: HTMLCanvasElement
    viewport: PageViewport
    transform?: number[]
    background?: string
  }): { promise: Promise<void>; cancel(): void }
  /** Releases the data that drawing has left in memory, unless the page is being drawn. */
  cleanup(): boolean
}

export interface OutlineItem {
  title: string
  items: OutlineItem[]
  location?: { dest: Destination }
  url?: string
}

export interface TextQuery {
  /** With several texts, each of them counts as a match. */
  query: string | readonly string[]
  caseSensitive: boolean
  entireWord: boolean
}

export interface TextSearchRequest extends TextQuery {
  /** The index of the first page to search. */
  pageIndex: number
  maxPages: number
}

/** The offsets of the first and the last matching character on the page. */
export type TextMatch = readonly [first: number, last: number]

/** An annotation as it is stored in the PDF. Missing fields are empty. */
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
  /** True when an export of the reader has written it. The page does not draw it then. */
  isOwn?: true
}

export interface DocumentInfo {
  /** The fields of the document's information that aren't standard. */
  Custom?: ReadonlyMap<string, unknown>
}

export interface ViewerDocument {
  readonly numPages: number
  /** False for a protected document that everybody can open. */
  readonly needsPassword: boolean
  getData(): Promise<Uint8Array>
  getMetadata(): Promise<{ info: DocumentInfo }>
  /** Resolves to the flags of what a protected document allows, or to null for any other. */
  getPermissions(): Promise<ReadonlySet<number> | null>
  /** From 1. */
  getPage(pageNumber: number): Promise<ViewerDocumentPage>
  getDestination(name: string): Promise<unknown[] | null>
  getPageIndex(reference: unknown): Promise<number>
  getPageData(page: { pageIndex: number }): Promise<PageData>
  /** Searches pages for a short time, but at least one page. Returns the matches on each searched page. */
  findText(request: TextSearchRequest): Promise<TextMatch[][]>
  /** Returns all annotations except links. */
  getPageAnnotations(page: { pageIndex: number }): Promise<PageAnnotation[]>
  /**
   * Returns the overlays of the page, and those for references in its text: to the bibliography, figures and sections.
   * Other pages have to be read for that, so it takes a while.
   */
  getAllLinks(page: { pageIndex: number }): Promise<PageOverlay[]>
  getProcessedData(): Promise<{ pages: Record<number, PageData> }>
  /** By page index; empty when the document numbers its pages plainly. */
  getPageLabels2(): Promise<string[]>
  getOutline2(): Promise<OutlineItem[]>
}
