// The interfaces between the three parts of an open PDF:
//
// - The Reader creates a `PDFView` from `PDFViewOptions`, calls it when its state changes, and gets all reports through
//   the callbacks in the options. A view never changes annotations itself.
// - `hosting/` implements the view (`PDFView`) with the viewer page in its frame: document, navigation, zoom, history,
//   labels and page data. It provides the `ViewHost` for the layer.
// - The layer (`PageLayer`) is everything that the reader shows over the pages: annotations, selected text, positions of
//   popups, focus, found text, pointer and keys. It paints plain records on page views.

import type {
  AnnotationChange,
  AnnotationPosition,
  AnnotationRecord,
  Destination,
  NewAnnotation,
  OutlineItem,
  PageArrangement,
  PageData,
  PageOverlay,
  PagesData,
  ReaderTool,
  ReaderTools,
  Rect,
  RectsPosition,
  TransientAnnotation,
  ViewerApplication,
  ViewerPageView,
  ViewerWindow,
} from '../../../../base/pdf/types'
import type { ExportResult, LibraryFileRecord } from '../../../common/types'

/** The place and the layout in which the document is shown. A new view starts with those of the previous one. */
export interface ViewState extends PageArrangement {
  top?: number
  left?: number
}

export interface ViewStats {
  pageIndex: number
  pageLabel: string
  pagesCount: number
  canCopy: boolean
  canZoomIn: boolean
  canZoomOut: boolean
  canZoomReset: boolean
  canNavigateBack: boolean
  canNavigateForward: boolean
  canNavigateToFirstPage: boolean
  canNavigateToPreviousPage: boolean
  canNavigateToLastPage: boolean
  canNavigateToNextPage: boolean
  zoomAutoEnabled: boolean
  zoomPageWidthEnabled: boolean
  zoomPageHeightEnabled: boolean
  scrollMode: number
  spreadMode: number
}

/** Where to navigate. If several fields are set, the first in this order counts. */
export interface ViewLocation {
  annotationID?: string
  dest?: Destination
  position?: AnnotationPosition
  pageIndex?: number
  pageLabel?: string
  /** The text as typed: a page label or, if no page has it, a page number. */
  pageNumber?: string | number
}

export interface FindResult {
  total: number
  /** −1 when none is current. */
  index: number
  /** The annotation that would highlight the current match. It is added a moment after the result. */
  annotation?: NewAnnotation
}

export interface ViewFindState {
  popupOpen: boolean
  active: boolean
  query: string
  highlightAll: boolean
  caseSensitive: boolean
  entireWord: boolean
  result: FindResult | null
  /** While there is no result yet: the share of the pages that has been searched, from 0 to 1. */
  progress?: number
  /** If set, only this page is searched. */
  pageIndex?: number
  /** The search was started from a translated paragraph, and shows no result. */
  isTranslate?: boolean
}

/** [left, top, right, bottom] in CSS pixels of the view's box. */
export type ClientRect = Rect

export interface SelectionPopup {
  rect: ClientRect
  /** The annotation that would highlight the selection. It has the text of at most two pages. */
  annotation: NewAnnotation
  /** Returns the text of all selected pages, as a promise while some of them are still being read. */
  getText?(): string | Promise<string>
}

export interface AnnotationPopup {
  rect: ClientRect
  annotation: AnnotationRecord
}

/** A picture of the page to which a link leads. `x` and `y` are the centre of the target in it. */
export interface LinkPreview {
  /** PNG data URL. */
  image: string
  width: number
  height: number
  x: number
  y: number
}

export type OverlayPopup = PageOverlay & { rect: ClientRect } & Partial<LinkPreview>

export interface Thumbnail {
  pageIndex: number
  width: number
  height: number
  /** PNG data URL, once it is drawn. */
  image?: string
  forceRerender?: boolean
}

export interface ViewMenuParams {
  x: number
  y: number
  overlay?: PageOverlay
  pageIndex: number
}

export interface AnnotationMenuParams {
  x: number
  y: number
  ids: string[]
}

/** The event that selects an annotation: a press or a key, inside or outside the frame. */
export type SelectingEvent = Pick<MouseEvent, 'shiftKey' | 'ctrlKey' | 'metaKey' | 'type'> & {
  button?: number
}

export interface PDFViewCallbacks {
  onChangeViewState(state: ViewState): void
  onChangeViewStats(stats: ViewStats): void
  onSetPageLabels(labels: string[]): void
  onSetOutline(outline: OutlineItem[]): void
  onSetThumbnails(thumbnails: Thumbnail[]): void
  onSetScale(scale: number): void
  onRequestPassword(isWrong: boolean): void
  /** Called with "missing" if `readData` returned null or failed, and with "damaged" if the data cannot be opened. */
  onFailure(reason: 'missing' | 'damaged', error?: unknown): void
  /** Called when the first page has been drawn. */
  onFirstPage(): void
  /** Called when the current page has been drawn for the first time, in a spread together with its neighbour. */
  onPagesDrawn(): void
  onFocus(): void
  /** Returns undefined if nothing was added, for example in a read-only reader. */
  onAddAnnotation(annotation: NewAnnotation, select?: boolean): AnnotationRecord | undefined
  /** Returns false for annotations of other authors, which can't be moved, reshaped or typed into. */
  mayEdit(annotation: AnnotationRecord): boolean
  onUpdateAnnotations(changes: AnnotationChange[]): void
  onDeleteAnnotations(ids: string[]): void
  onSelectAnnotations(ids: string[], event?: SelectingEvent): void
  /** Called without a popup to close it. */
  onSetSelectionPopup(popup?: SelectionPopup | null): void
  onSetAnnotationPopup(popup?: AnnotationPopup | null): void
  onSetOverlayPopup(popup?: OverlayPopup | null): void
  onSetFindState(state: ViewFindState): void
  onOpenLink(url: string): void
  /** Called when the user copies text of pages that are still being read. */
  onCopyText(text: Promise<string>): void
  onOpenViewContextMenu(params: ViewMenuParams): void
  onOpenAnnotationContextMenu(params: AnnotationMenuParams): void
  onSetDataTransferAnnotations(
    transfer: DataTransfer,
    annotation: AnnotationRecord | NewAnnotation,
    plain?: boolean,
  ): void
  onKeyDown(event: KeyboardEvent): void
  onKeyUp(event: KeyboardEvent): void
  onTabOut(backwards: boolean): void
  getApplication(application: ViewerApplication): void
  getIframeWindow(window: ViewerWindow): void
}

export interface PDFViewOptions extends PDFViewCallbacks {
  /** The frame is appended here. */
  container: HTMLElement
  /** The address of the viewer page. */
  realPath: string
  /** A view that is created hidden loads nothing until it is shown. */
  isShown: boolean
  /**
   * Reads the document. Each call reads it again, so that no copy of a large file stays in memory. The view calls it
   * while the frame is loading.
   */
  readData(): Promise<Uint8Array | null>
  curFile: LibraryFileRecord
  password?: string
  readOnly: boolean
  tools: ReaderTools
  tool: ReaderTool
  useDarkMode: boolean
  /** Each page is followed by its translation. */
  isBilingual: boolean
  /** The first page begins lower, so that the switch of the reading mode covers none of it. */
  hasModeSwitch: boolean
  viewState: ViewState | null
  location?: ViewLocation
  pageLabels: string[]
  annotations: AnnotationRecord[]
  selectedAnnotationIDs: string[]
  findState: ViewFindState
}

/** What the Reader calls in a view. */
export interface PDFView {
  /** Resolves when the viewer page has opened the document, and never if it cannot be opened. */
  readonly initializedPromise: Promise<void>

  navigate(location: ViewLocation, skipHistory?: boolean): Promise<void>
  navigateBack(): void
  navigateForward(): void
  navigateToFirstPage(): void
  navigateToLastPage(): void
  navigateToPreviousPage(): void
  navigateToNextPage(): void
  rotateLeft(): void
  rotateRight(): void
  zoomIn(): void
  zoomOut(): void
  zoomReset(): void
  zoomAuto(): void
  zoomPageWidth(): void
  zoomPageHeight(): void
  zoom(scale: number): void
  setScrollMode(mode: number): void
  setSpreadMode(mode: number): void

  setAnnotations(annotations: AnnotationRecord[]): void
  setSelectedAnnotationIDs(ids: string[]): void
  selectTranslateWord(annotation: TransientAnnotation): void
  setTool(tool: ReaderTool): void
  setReadOnly(readOnly: boolean): void
  setUseDarkMode(useDarkMode: boolean): void
  setHasModeSwitch(hasModeSwitch: boolean): void
  setPageLabels(labels: string[]): void
  setSidebarView(view: string): void
  setSidebarOpen(open: boolean): void
  setAnnotationPopup(popup: AnnotationPopup | null): void
  setSelectionPopup(popup: SelectionPopup | null): void
  setOverlayPopup(popup: OverlayPopup | null): void
  setFindState(state: ViewFindState): void
  findNext(): void
  findPrevious(): void
  renderThumbnails(pageIndexes: number[]): void
  exportAnnotatedPDF(fileName: string, authorName: string): Promise<ExportResult>
  /** Returns a PNG data URL of the page without annotations. Throws when it cannot be drawn. */
  drawPage(pageIndex: number, scale: number): Promise<string>

  /** Called when the tab is shown or hidden. A hidden view gives up only the pictures of its pages. */
  setShown(isShown: boolean): void
  focus(): void
  /**
   * Stops the view but leaves its pages visible over the next one. From then on it reports nothing and ignores other
   * calls than `destroy`.
   */
  retire(): void
  /** Closes the document, and removes the frame and all listeners. */
  destroy(): void
}

/** What the layer and the pictures can use of the view. */
export interface ViewHost {
  readonly options: PDFViewOptions
  readonly window: ViewerWindow
  readonly application: ViewerApplication
  /** The element "viewerContainer", which scrolls the pages. */
  readonly scrollContainer: HTMLElement
  /** Pages with a drawn canvas, by index. */
  readonly pageViews: ReadonlyMap<number, ViewerPageView>
  /** The characters and links of the pages that were needed last. */
  readonly pages: PagesData
  readonly useDarkMode: boolean
  readonly find: FindController
  ensurePageData(pageIndex: number): Promise<PageData | undefined>
  /** Keeps the data of these pages in memory, and no longer that of pages from earlier calls. */
  pinPageData(pageIndexes: readonly number[]): void
  navigate(location: ViewLocation): Promise<void>
  /** Centres the position without adding it to the history. */
  navigateToPosition(position: AnnotationPosition): void
  navigateToPreviousPage(): void
  navigateToNextPage(): void
  /** Returns the page label for a new annotation, which continues the numbers that the user gave to earlier ones. */
  getNewPageLabel(pageIndex: number): string
  /** Resolves to undefined if the target has no rectangle or cannot be drawn. */
  renderLinkPreview(position: RectsPosition): Promise<LinkPreview | undefined>
  /** Called when annotations on these pages have changed. Their existing thumbnails are drawn again. */
  annotationsChanged(pageIndexes: number[]): void
  reportStats(): void
}

/** What the view uses of the layer. The layer itself listens to the pointer and the keys in the frame. */
export interface PageLayer {
  readonly annotations: readonly AnnotationRecord[]
  readonly canCopy: boolean
  /** Called each time the canvas of the page has been drawn. */
  attachPage(page: ViewerPageView): void
  detachPage(page: ViewerPageView): void
  /**
   * Paints the marks again, on the given pages or on all. Does so at most once per frame, and for pages out of view
   * later.
   */
  render(pageIndexes?: number[]): void
  /** Called when the characters of the page have been read. */
  onCharactersRead(pageIndex: number): void
  /** Marks the position for a moment after navigating to it. */
  flash(position: AnnotationPosition): void
  setAnnotations(annotations: AnnotationRecord[]): void
  setSelectedAnnotationIDs(ids: string[]): void
  selectTranslateWord(annotation: TransientAnnotation): void
  setTool(tool: ReaderTool): void
  setReadOnly(readOnly: boolean): void
  setAnnotationPopup(popup: AnnotationPopup | null): void
  setSelectionPopup(popup: SelectionPopup | null): void
  setOverlayPopup(popup: OverlayPopup | null): void
  setFindState(state: ViewFindState): void
  findNext(): void
  findPrevious(): void
  dispose(): void
}

/** Draws thumbnails and other pictures of pages. */
export interface PagePictures {
  /** Starts drawing in the background. Called when the first page has been drawn. */
  start(): void
  renderThumbnails(pageIndexes: number[]): void
  annotationsChanged(pageIndexes: number[]): void
  renderLinkPreview(position: RectsPosition): Promise<LinkPreview | undefined>
  /** Resolves to a PNG data URL, or to an empty text if the page cannot be drawn. */
  renderPage(pageIndex: number, scale: number): Promise<string>
  dispose(): void
}

export type PicturesHost = ViewHost & { readonly layer: Pick<PageLayer, 'annotations'> }

/** Creates the parts of a view that work on its pages. */
export interface ViewParts {
  createLayer(host: ViewHost): PageLayer
  createPictures(host: PicturesHost): PagePictures
  exportAnnotatedPDF(host: PicturesHost, fileName: string, authorName: string): Promise<ExportResult>
}

// Finding

export interface FindRequest {
  /** "again" continues from the current match. */
  type: 'find' | 'again'
  query: string | string[]
  phraseSearch: true
  caseSensitive: boolean
  entireWord: boolean
  highlightAll: boolean
  findPrevious: boolean
  pageIndex?: number
}

export interface MatchesCount {
  /** From 1; 0 when none is current. */
  current: number
  total: number
  currentPageIndex: number
  currentOffsetStart: number
  currentOffsetEnd: number
}

export enum FindState {
  FOUND,
  NOT_FOUND,
  WRAPPED,
  PENDING,
}

export interface FindUpdate {
  state: FindState
  previous?: boolean
  entireWord?: boolean
  matchesCount: MatchesCount
  rawQuery: string | string[] | null
}

export interface FindControllerCallbacks {
  onNavigate(position: RectsPosition): void
  onUpdateMatches(update: { matchesCount: MatchesCount }): void
  onUpdateState(update: FindUpdate): void
  /** Called until the next match is found, with the share of the pages that have been searched. */
  onProgress?(share: number): void
}

/** What the layer uses of the search. The view creates it, and the layer sets the callbacks. */
export interface FindController {
  callbacks: FindControllerCallbacks
  readonly highlightMatches: boolean
  readonly selected: { pageIdx: number; matchIdx: number }
  readonly state: FindRequest | null
  /** By page index; missing until the page has been searched. */
  readonly pageMatchesPosition: readonly (RectsPosition[] | undefined)[]
  find(request: FindRequest): void
  onClose(): void
}
