/*
 * Turns what the user does on the screens into calls on one Reader. Changes of plain state go
 * through `reader.update`, which passes them on to the view and reports them; actions with further
 * effects go to a Reader method, and paging and zoom steps mostly go straight to the view. Context
 * menus are built from the reader and the parameters at the moment they are opened.
 */
import {
  createAnnotationContextMenu,
  createColorContextMenu,
  createSelectorContextMenu,
  createThumbnailContextMenu,
} from './menus'
import type { Reader } from './reader'
import type { ReaderUICallbacks } from './reader-state'

/** Connects the callbacks of the screens to the Reader. */
export function createUICallbacks(reader: Reader): ReaderUICallbacks {
  const { options } = reader
  return {
    onSelectAnnotations: (ids, fromView, event) => reader.setSelectedAnnotations(ids, fromView, event),
    onAddAnnotation(annotation, select) {
      const added = reader.addAnnotation(annotation)
      // A refused annotation leaves the selection as it was. Setting the state directly skips
      // `setSelectedAnnotations`, so nothing scrolls and the last selected ID stays.
      if (added) reader.update({ selectedAnnotationIDs: select ? [added.id] : [] })
      return added
    },
    onUpdateAnnotations(changes) {
      reader.updateAnnotations(changes)
      // Once the annotation has been edited, Delete in a comment that has become empty again must
      // not delete it. The next selection decides anew.
      reader.enableAnnotationDeletionFromComment = false
    },
    onDeleteAnnotations: (ids) => reader.deleteAnnotations(ids),
    onChangeFilter: (filter) => reader.manager.setFilter(filter),
    onSetDataTransferAnnotations: (transfer, annotation) =>
      reader.setDataTransferAnnotations(transfer, annotation),

    // The view is looked up at each call, because `reload`, `reopen` and `suspend` replace it; a
    // stored one would be a destroyed view.
    onZoomIn: () => reader.view.zoomIn(),
    onZoomOut: () => reader.view.zoomOut(),
    onZoomReset: () => reader.zoomReset(),
    onZoom: (scale) => reader.view.zoom(scale),
    onNavigate: (location) => reader.navigate(location),
    onNavigateBack: () => reader.view.navigateBack(),
    onNavigateToPreviousPage: () => reader.view.navigateToPreviousPage(),
    onNavigateToNextPage: () => reader.view.navigateToNextPage(),
    onChangePageNumber: (pageNumber) => reader.navigate({ pageNumber }),
    onOpenLink: (url) => options.onOpenLink?.(url),

    onChangeTool: (tool) => reader.setTool(tool),
    onChangeTextSelectionAnnotationMode: (mode) => reader.setTextSelectionAnnotationMode(mode),

    onToggleFind: (params) => reader.toggleFindPopup(params),
    // Needs a new object: `update` compares by identity and ignores the same object with altered
    // fields.
    onChangeFindState: (primaryViewFindState) => reader.update({ primaryViewFindState }),
    onFindNext: () => reader.view.findNext(),
    onFindPrevious: () => reader.view.findPrevious(),

    onToggleSidebar: (open) => reader.toggleSidebar(open),
    onChangeSidebarView: (sidebarView) => reader.update({ sidebarView }),
    onResizeSidebar(sidebarWidth) {
      reader.update({ sidebarWidth })
      options.onChangeSidebarWidth?.(sidebarWidth)
    },
    onUpdateOutline: (outline) => reader.update({ outline }),
    onRenderThumbnails: (pageIndexes) => reader.view.renderThumbnails(pageIndexes),

    onToggleAnnotationsView: (open, annotation) => reader.toggleAnnotationsView(open, annotation),
    onResizeViewPopup: (viewPopupWidth) => reader.update({ viewPopupWidth }),

    onCloseOverlayPopup: () => reader.update({ primaryViewOverlayPopup: null }),
    onOpenTagsPopup: (params) => reader.openTagsPopup(params),
    onCloseTagsPopup: () => reader.closeTagsPopup(),
    onOpenColorContextMenu: (params) => reader.openContextMenu(createColorContextMenu(reader, params)),
    onOpenAnnotationContextMenu: (params) =>
      reader.openContextMenu(createAnnotationContextMenu(reader, params)),
    onOpenSelectorContextMenu: (params) => reader.openContextMenu(createSelectorContextMenu(reader, params)),
    onOpenThumbnailContextMenu: (params) =>
      reader.openContextMenu(createThumbnailContextMenu(reader, params)),
    onCloseContextMenu: () => reader.closeContextMenu(),
    // The Reader keeps the password, so views created later get it too.
    onEnterPassword: (password) => reader.enterPassword(password),
    onRetry: () => reader.reopen(),
    onExportAnnotatedPdf: (authorName) => reader.exportAnnotatedPDF(authorName),
  }
}
