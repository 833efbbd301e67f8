// The interface between the Reader and its screens, which read `ReaderState` and call `ReaderUICallbacks`.

import type { ReactNode } from 'react'
import type {
  AnnotationChange,
  AnnotationRecord,
  NewAnnotation,
  OutlineItem,
  ReaderTool,
  ReaderTools,
  ShownAnnotation,
  TextMarkup,
  TransientAnnotation,
  ViewerApplication,
} from '../../../base/pdf/types'
import type { ExportResult, LibraryFileRecord } from '../../common/types'
import type { AnnotationFilter } from './manager'
import type {
  AnnotationMenuParams,
  AnnotationPopup,
  OverlayPopup,
  SelectingEvent,
  SelectionPopup,
  Thumbnail,
  ViewFindState,
  ViewLocation,
  ViewState,
  ViewStats,
} from './view'

export type ReadingMode = 'original' | 'translated' | 'bilingual'
export type SidebarView = 'thumbnails' | 'outline' | 'fileInfo'
export type SelectionMode = TextMarkup | 'translate' | 'note' | 'comment' | 'explain' | 'chat'

export interface TagsPopupParams {
  /** Window coordinates. */
  x: number
  y: number
  annotation: AnnotationRecord
}

export interface ContextMenuItem {
  label?: string
  disabled?: boolean
  /** Shown even when disabled. */
  persistent?: boolean
  checked?: boolean
  color?: string
  eraser?: boolean
  slider?: boolean
  size?: number
  steps?: readonly number[]
  /** Sliders pass the chosen value. */
  onCommand(value?: number): void
}

export interface ContextMenuModel {
  /** Window coordinates. */
  x: number
  y: number
  internal?: boolean
  itemGroups: ContextMenuItem[][]
}

/**
 * Everything the reader's screens show. It is observable field by field (`observer` components draw again only for the
 * fields they read), and every field is replaced, never changed in place.
 */
export interface ReaderState {
  curFile: LibraryFileRecord
  application: ViewerApplication | null
  /** Why the document cannot be shown. */
  failure: 'missing' | 'damaged' | null
  failureCause: unknown
  annotations: ShownAnnotation[]
  selectedAnnotationIDs: string[]
  currentReadingMode?: ReadingMode
  filter: AnnotationFilter
  readOnly: boolean
  authorName: string
  useDarkModeForContent: boolean
  tool: ReaderTool
  thumbnails: Thumbnail[]
  /** Null until it has been requested and read. */
  outline: OutlineItem[] | null
  pageLabels: string[]
  sidebarOpen: boolean
  sidebarWidth: number
  sidebarView: SidebarView
  viewPopupWidth: number
  /** Set while the document needs a password. `isWrong` is true after one that did not open it. */
  passwordPopup: { isWrong: boolean } | null
  contextMenu: ContextMenuModel | null
  tagsPopup: TagsPopupParams | null
  primaryViewState: ViewState | null
  /** Empty until the first page is loaded. */
  primaryViewStats: Partial<ViewStats>
  primaryViewAnnotationPopup: AnnotationPopup | null
  primaryViewSelectionPopup: SelectionPopup | null
  primaryViewOverlayPopup: OverlayPopup | null
  primaryViewFindState: ViewFindState
  scale?: number
  annotationsViewOpen?: boolean
}

/** What the screens call. */
export interface ReaderUICallbacks {
  onSelectAnnotations(ids: string[], fromView?: boolean, event?: SelectingEvent): void
  /** Returns undefined if nothing was added, for example in a read-only reader. */
  onAddAnnotation(
    annotation: NewAnnotation | TransientAnnotation,
    select?: boolean,
  ): AnnotationRecord | undefined
  onUpdateAnnotations(changes: AnnotationChange[]): void
  onDeleteAnnotations(ids: string[]): void
  onChangeFilter(filter: Partial<AnnotationFilter>): void
  onSetDataTransferAnnotations(transfer: DataTransfer, annotation: AnnotationRecord): void

  onZoomIn(): void
  onZoomOut(): void
  onZoomReset(): void
  onZoom(scale: number): void
  onNavigate(location: ViewLocation): void
  onNavigateBack(): void
  onNavigateToPreviousPage(): void
  onNavigateToNextPage(): void
  /** The text as typed: a page label or a number. */
  onChangePageNumber(text: string): void
  onOpenLink(url: string): void

  onChangeTool(tool: Partial<ReaderTool>): void
  /**
   * Called with what the user does with the selected text. The popup closes if the text is sent to another part of the
   * window.
   */
  onChangeTextSelectionAnnotationMode(mode: SelectionMode): void

  onToggleFind(options?: { open?: boolean }): void
  onChangeFindState(state: ViewFindState): void
  onFindNext(): void
  onFindPrevious(): void

  onToggleSidebar(open: boolean): void
  onChangeSidebarView(view: SidebarView): void
  onResizeSidebar(width: number): void
  onUpdateOutline(outline: OutlineItem[]): void
  onRenderThumbnails(pageIndexes: number[]): void

  /** With an annotation, the field for its new comment gets the focus. */
  onToggleAnnotationsView(open?: boolean, annotation?: AnnotationRecord): void
  onResizeViewPopup(width: number): void

  onCloseOverlayPopup(): void
  onOpenTagsPopup(params: TagsPopupParams): void
  onCloseTagsPopup(): void
  onOpenColorContextMenu(params: { x: number; y: number }): void
  onOpenAnnotationContextMenu(params: AnnotationMenuParams): void
  onOpenSelectorContextMenu(params: { x: number; y: number; enableClearSelection: boolean }): void
  onOpenThumbnailContextMenu(params: { x: number; y: number; pageIndexes: number[] }): void
  onCloseContextMenu(): void
  onEnterPassword(password: string): void
  /** Opens the document again after a failure. */
  onRetry(): void
  onExportAnnotatedPdf(authorName: string): Promise<ExportResult>
}

/** What the Reader calls in its screens. `ReaderUI` provides it through its `ref`. */
export interface ReaderUIHandle {
  sidebarScrollAnnotationIntoView(id: string): void
  sidebarEditAnnotationText(id: string): void
}

/** The properties of `ReaderUI`, which the reading page draws inside its own element. */
export interface ReaderUIProps extends ReaderUICallbacks {
  type: 'pdf'
  state: ReaderState
  curFile: LibraryFileRecord
  /** The controls at the end of the toolbar that work on the whole document. */
  documentTools?: ReactNode
  /** Floats over the top of the pages. */
  modeSwitch?: ReactNode
  tools: ReaderTools
}

export type { AnnotationFilter }
