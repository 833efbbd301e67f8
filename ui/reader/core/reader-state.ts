// What the screens of the reader see of it: they read `ReaderState` and call `ReaderUICallbacks`.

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
  /** Sliders give the chosen value. */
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
  annotations: ShownAnnotation[]
  selectedAnnotationIDs: string[]
  currentReadingMode?: ReadingMode
  filter: AnnotationFilter
  readOnly: boolean
  authorName: string
  useDarkModeForContent: boolean
  tool: ReaderTool
  thumbnails: Thumbnail[]
  /** Null until it has been asked for and read. */
  outline: OutlineItem[] | null
  pageLabels: string[]
  sidebarOpen: boolean
  sidebarWidth: number
  sidebarView: SidebarView
  viewPopupWidth: number
  /** The document asks for a password; `isWrong` after one that did not open it. */
  passwordPopup: { isWrong: boolean } | null
  contextMenu: ContextMenuModel | null
  tagsPopup: TagsPopupParams | null
  primaryViewState: ViewState | null
  /** Empty until the first page is there. */
  primaryViewStats: Partial<ViewStats>
  primaryViewAnnotationPopup: AnnotationPopup | null
  primaryViewSelectionPopup: SelectionPopup | null
  primaryViewOverlayPopup: OverlayPopup | null
  primaryViewFindState: ViewFindState
  scale?: number
  annotationsViewOpen?: boolean
}

/** What the screens ask for. */
export interface ReaderUICallbacks {
  onSelectAnnotations(ids: string[], fromView?: boolean, event?: SelectingEvent): void
  /** Undefined in a read-only reader, or for what is passed on instead of stored. */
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
  /** As typed: a label or a number. */
  onChangePageNumber(text: string): void
  onOpenLink(url: string): void

  onChangeTool(tool: Partial<ReaderTool>): void
  /** Says what is done with the selected text; its popup closes when it goes elsewhere. */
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

  /** With an annotation its new comment takes the caret. */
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
  onExportAnnotatedPdf(authorName: string): Promise<ExportResult>
}

/** What the Reader asks of its screens; `ReaderUI` offers it through its `ref`. */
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
