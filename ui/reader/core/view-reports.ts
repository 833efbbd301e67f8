/*
 * Turns what the PDF view reports into changes of the reader's state, calls on the reader and its
 * parts, and calls of the handlers that the host may have put in the options. Most reports take
 * effect at once. Changes of place and of statistics are debounced, and the two context menus wait
 * for a timer. The owner of the returned object has to call stop at the end, so that debounced
 * reports still waiting are delivered.
 */
import { debounce } from 'es-toolkit'
import { DEBOUNCE_STATE_CHANGE, DEBOUNCE_STATS_CHANGE } from '../constants'
import { readerKinds } from '../reader-kinds'
import { createAnnotationContextMenu, createViewContextMenu } from './menus'
import type { Reader, ViewReports } from './reader'
import type { PDFViewCallbacks, ViewState, ViewStats } from './view'

export function createViewReports(reader: Reader): ViewReports {
  const { options } = reader
  // A burst of changes, as while scrolling, reaches the reader as one call with the last state,
  // once no change has come for the set delay.
  const changeState = debounce((state: ViewState) => reader.onPlaceChange(state), DEBOUNCE_STATE_CHANGE)
  // The statistics have a timer of their own, so frequent changes of place do not hold them back.
  const changeStats = debounce((primaryViewStats: ViewStats) => {
    reader.update({ primaryViewStats })
  }, DEBOUNCE_STATS_CHANGE)

  const callbacks: PDFViewCallbacks = {
    onChangeViewState: changeState,
    onChangeViewStats: changeStats,
    onSetPageLabels: (pageLabels) => reader.update({ pageLabels }),
    // A reader that was suspended keeps its outline, in which the user may have expanded items.
    onSetOutline: (outline) => reader.update({ outline: reader.state.outline ?? outline }),
    onSetThumbnails: (thumbnails) => reader.update({ thumbnails }),
    onSetScale: (scale) => reader.update({ scale }),
    // The retired view is dropped here as on a failure, because otherwise that waits for
    // onPagesDrawn.
    onRequestPassword(isWrong) {
      reader.dropRetiredView()
      reader.update({ passwordPopup: { isWrong } })
    },
    onFailure(reason, error) {
      console.error('A PDF could not be opened:', reason, error)
      reader.dropRetiredView()
      reader.update({ failure: reason, failureCause: error })
    },
    onFirstPage: () => options.onFirstPage?.(),
    onPagesDrawn: () => reader.dropRetiredView(),
    onFocus() {
      closeFloatingMenus()
      reader.focusView()
      reader.focus.closeFindPopupIfEmpty()
    },

    onAddAnnotation(annotation, select) {
      // What follows works with the annotation that the reader returns, not with the one passed
      // in. If the reader adds none, selection, tool and comments stay as they are.
      const added = reader.addAnnotation(annotation)
      if (!added) return undefined
      if (select) reader.setSelectedAnnotations([added.id], true)
      const { isAddedOnce, isComment } = readerKinds[annotation.type]
      if (isAddedOnce) reader.setTool({ type: 'pointer' })
      if (isComment) reader.toggleAnnotationsView(true, added)
      return added
    },
    mayEdit: (annotation) => reader.manager.mayEdit(annotation),
    onUpdateAnnotations: (changes) => reader.updateAnnotations(changes),
    onDeleteAnnotations: (ids) => reader.deleteAnnotations(ids, { isErased: true }),
    onSelectAnnotations: (ids, event) => reader.setSelectedAnnotations(ids, true, event),
    onSetDataTransferAnnotations: (transfer, annotation, plain) =>
      reader.setDataTransferAnnotations(transfer, annotation, plain),

    // Called without an argument, this and the next two store null, which clears the popup.
    onSetSelectionPopup: (popup = null) => reader.update({ primaryViewSelectionPopup: popup }),
    onSetAnnotationPopup: (popup = null) => reader.update({ primaryViewAnnotationPopup: popup }),
    onSetOverlayPopup: (popup = null) => reader.update({ primaryViewOverlayPopup: popup }),
    onSetFindState: (primaryViewFindState) => reader.update({ primaryViewFindState }),
    onOpenLink: (url) => options.onOpenLink?.(url),
    onCopyText: (text) => options.onCopyText?.(text),
    // The menu opens only after the event, because the press that asks for it would close it.
    onOpenViewContextMenu: (params) =>
      setTimeout(() => reader.openContextMenu(createViewContextMenu(reader, params))),
    onOpenAnnotationContextMenu: (params) =>
      setTimeout(() => reader.openContextMenu(createAnnotationContextMenu(reader, params))),

    onKeyDown: (event) => reader.keyboard.handleViewKeyDown(event),
    onKeyUp: (event) => reader.keyboard.handleViewKeyUp(event),
    onTabOut: (backwards) => reader.focus.tabToGroup(backwards),
    getApplication(application) {
      reader.update({ application })
      options.getApplication?.(application)
    },
    getIframeWindow: (window) => options.getIframeWindow?.(window),
  }
  return {
    callbacks,
    // Runs the waiting calls at once instead of cancelling them, so the last place and statistics
    // are not lost when the view ends within the delay.
    stop() {
      changeState.flush()
      changeStats.flush()
    },
  }
}

/** Menus of the window close when something else is pressed, but presses in the frame do not reach the window. */
const closeFloatingMenus = () => document.body.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }))
