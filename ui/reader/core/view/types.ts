// The view of one open PDF, as three parts see it:
//
// - The Reader makes a view from `PDFViewOptions`, tells it what changed, and hears of everything through the options'
//   callbacks. A view never changes annotations itself.
// - The hosting (`hosting.ts`) keeps the viewer page in its frame: document, places, zoom, history, labels, page data.
//   It is the `PDFView`, and the `ViewHost` of the layer.
// - The layer (`PageLayer`) is all of ours that lies over the pages: annotations, selected text, popups' places, focus,
//   marks of found text, pointer and keys. It paints plain records on page views.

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

/** Where and how the document is shown; a new view starts from that of the last. */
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

/** Where to go. The first field that is there counts, in this order. */
export interface ViewLocation {
  annotationID?: string
  dest?: Destination
  position?: AnnotationPosition
  pageIndex?: number
  pageLabel?: string
  /** As typed: a label, else the number of a page. */
  pageNumber?: string | number
}

export interface FindResult {
  total: number
  /** −1 when none is current. */
  index: number
  /** What highlighting the current match would make; follows a moment later. */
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
  /** Only this page is searched. */
  pageIndex?: number
  /** Begun from a translated paragraph; such a search has no result to show. */
  isTranslate?: boolean
}

/** [left, top, right, bottom] in CSS pixels of the view's box. */
export type ClientRect = Rect

export interface SelectionPopup {
  rect: ClientRect
  /** What highlighting the selection would make. It holds the text of two pages at most. */
  annotation: NewAnnotation
  /** The text of all selected pages. It has to be waited for while some of them are still read. */
  getText?(): string | Promise<string>
}

export interface AnnotationPopup {
  rect: ClientRect
  annotation: AnnotationRecord
}

/** A picture of where a link leads, with the target's centre in it. */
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

/** What selects: a press or a key, in the frame or beside it. */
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
  /** `readData` answered null or failed, or gave what is no PDF. */
  onFailure(reason: 'missing' | 'damaged', error?: unknown): void
  /** The first page stands on the screen. */
  onFirstPage(): void
  /** The page that is being read has been drawn for the first time, in a spread also its neighbour. */
  onPagesDrawn(): void
  onFocus(): void
  /** Undefined in a read-only reader. */
  onAddAnnotation(annotation: NewAnnotation, select?: boolean): AnnotationRecord | undefined
  /** Returns false for annotations of other authors, which can't be moved, reshaped or typed into. */
  mayEdit(annotation: AnnotationRecord): boolean
  onUpdateAnnotations(changes: AnnotationChange[]): void
  onDeleteAnnotations(ids: string[]): void
  onSelectAnnotations(ids: string[], event?: SelectingEvent): void
  /** Without a popup: it closes. */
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
  /** Reads the document, anew for each call: nobody keeps 90 MB. Call it before the frame has loaded. */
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

/** What the Reader does with a view. */
export interface PDFView {
  /** Settles once the viewer page has opened the document. Never, when it cannot be read. */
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

  /** A view whose tab is hidden gives up its pictures, and nothing else. */
  setShown(isShown: boolean): void
  focus(): void
  /** Leaves the pages standing as a picture over the next view. From then on it reports nothing and obeys nothing. */
  retire(): void
  /** Closes the document; takes the frame and every listener away. */
  destroy(): void
}

/** What the hosting offers to the layer. */
export interface ViewHost {
  readonly options: PDFViewOptions
  readonly window: ViewerWindow
  readonly application: ViewerApplication
  /** It scrolls the pages: the element "viewerContainer". */
  readonly scrollContainer: HTMLElement
  /** Pages with a drawn canvas, by index. */
  readonly pageViews: ReadonlyMap<number, ViewerPageView>
  /** Of pages that have been near the screen. */
  readonly pages: PagesData
  readonly useDarkMode: boolean
  readonly find: FindController
  ensurePageData(pageIndex: number): Promise<PageData | undefined>
  /** Keeps the data of these pages, and no longer those of earlier calls. */
  pinPageData(pageIndexes: readonly number[]): void
  navigate(location: ViewLocation): Promise<void>
  /** Centres it, without a point in the history. */
  navigateToPosition(position: AnnotationPosition): void
  navigateToPreviousPage(): void
  navigateToNextPage(): void
  /** For a new annotation: goes on from the numbers that the user gave to earlier ones. */
  getNewPageLabel(pageIndex: number): string
  /** Undefined when the target has no area. */
  renderLinkPreview(position: RectsPosition): Promise<LinkPreview | undefined>
  /** Their thumbnails and pictures are drawn again, as far as they were drawn. */
  annotationsChanged(pageIndexes: number[]): void
  reportStats(): void
}

/** What the layer offers to the hosting. It listens to the frame's pointer and keys by itself. */
export interface PageLayer {
  readonly annotations: readonly AnnotationRecord[]
  readonly canCopy: boolean
  /** The canvas of the page has been drawn, perhaps anew. */
  attachPage(page: ViewerPageView): void
  detachPage(page: ViewerPageView): void
  /** Paints the pages in sight again, or those of the list; at most once a frame. */
  render(pageIndexes?: number[]): void
  /** The characters of the page are known now. */
  charactersArrived(pageIndex: number): void
  /** Marks it for a moment after one has been led there. */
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

/** Thumbnails and other small pictures, drawn beside the pages on the screen. */
export interface PagePictures {
  /** The first page stands on the screen: from now on there is time for others. */
  start(): void
  renderThumbnails(pageIndexes: number[]): void
  annotationsChanged(pageIndexes: number[]): void
  renderLinkPreview(position: RectsPosition): Promise<LinkPreview | undefined>
  /** Returns a PNG data URL; empty when the page cannot be drawn. */
  renderPage(pageIndex: number, scale: number): Promise<string>
  dispose(): void
}

export type PicturesHost = ViewHost & { readonly layer: Pick<PageLayer, 'annotations'> }

/** What works on the pages that the hosting holds. */
export interface ViewParts {
  createLayer(host: ViewHost): PageLayer
  createPictures(host: PicturesHost): PagePictures
  exportAnnotatedPDF(host: PicturesHost, fileName: string, authorName: string): Promise<ExportResult>
}

// Finding

export interface FindRequest {
  /** "again" goes on from the current match. */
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
  /** While the next match is awaited: the share of the pages that has been searched. */
  onProgress?(share: number): void
}

/** What the layer needs of the search; the hosting makes it and lets the layer set the callbacks. */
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
