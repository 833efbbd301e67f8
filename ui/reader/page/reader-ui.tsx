/*
 * Lays out what surrounds the pages of an open PDF, going by the observable reader state. An
 * optional sidebar, the bars with the view between them and an optional annotation list stand in
 * one container, followed by popups that exist while the state holds their parameters. Nothing
 * here writes the state: changes go out through the callbacks of `reader` and come back as a new
 * render. The outer component only gathers its props into one object; the inner observer reads the
 * state.
 */
import { observer } from 'mobx-react-lite'
import { type Ref, useImperativeHandle, useRef } from 'react'
import { cn } from '../../common/class-names'
import { SidebarResizer } from '../../kit'
import { ANNOTATIONS_VIEW_WIDTH } from '../constants'
import type { ReaderUIHandle, ReaderUIProps } from '../core/reader'
import { AnnotationsView } from './annotations/annotations-view'
import { TagsPopup } from './annotations/tags-popup'
import { ContextMenu } from './popups/context-menu'
import css from './reader-ui.module.css'
import { Sidebar } from './sidebar/sidebar'
import { FindPopup } from './toolbar/find-popup'
import { Toolbar } from './toolbar/toolbar'
import { ToolbarBottom } from './toolbar/toolbar-bottom'
import { View } from './view'

/**
 * The screens of one open PDF. They cover the frame with the pages. Bars and panels take the pointer, the area between
 * them lets it through.
 */
export function ReaderUI({ ref, ...reader }: ReaderUIProps & { ref?: Ref<ReaderUIHandle> }) {
  // The rest object is new on each render of `ReaderUI`. A state change renders `Screens` alone,
  // which keeps the `reader` it was given, so observers below it such as `Sidebar` see an
  // unchanged prop.
  return <Screens ref={ref} reader={reader} />
}

interface ScreensProps {
  ref?: Ref<ReaderUIHandle>
  /**
   * This object stays the same when the state changes, so that the bars with all their menus are drawn again only for
   * what they show.
   */
  reader: ReaderUIProps
}

const Screens = observer(function Screens({ ref, reader }: ScreensProps) {
  const { state, curFile } = reader
  const list = useRef<ReaderUIHandle>(null)
  // Both methods look up `list.current` when they are called, so they reach a list that was
  // mounted after the handle was made. While the annotation list is closed the ref is null and a
  // call does nothing.
  useImperativeHandle(ref, () => ({
    sidebarScrollAnnotationIntoView: (id) => list.current?.sidebarScrollAnnotationIntoView(id),
    sidebarEditAnnotationText: (id) => list.current?.sidebarEditAnnotationText(id),
  }))

  return (
    <div className={cn(css.screens, state.useDarkModeForContent && css.darkPages)}>
      {state.sidebarOpen && (
        <div className={`pdf-side-bar ${css.side}`} style={{ width: state.sidebarWidth }}>
          <Sidebar reader={reader} />
          <SidebarResizer className={css.rightEdge} onResize={reader.onResizeSidebar} />
        </div>
      )}
      <div id="pdf-viewer-container" className={`viewer-container ${css.middle}`}>
        <Toolbar reader={reader} />
        <View reader={reader} />
        {state.primaryViewFindState.popupOpen && <FindPopup reader={reader} />}
        <ToolbarBottom reader={reader} />
      </div>
      {state.annotationsViewOpen && (
        <div className={css.list} style={{ width: state.viewPopupWidth }}>
          <AnnotationsView
            ref={list}
            annotations={state.annotations}
            selectedIDs={state.selectedAnnotationIDs}
            filter={state.filter}
            authorName={state.authorName}
            readOnly={state.readOnly}
            curFile={curFile}
            onSelectAnnotations={reader.onSelectAnnotations}
            onUpdateAnnotations={reader.onUpdateAnnotations}
            onDelete={reader.onDeleteAnnotations}
            onChangeFilter={reader.onChangeFilter}
          />
          <SidebarResizer
            dir="rtl"
            className="annotation-sidebar"
            minWidth={ANNOTATIONS_VIEW_WIDTH}
            adjustContainer="ai-sidebar"
            onResize={reader.onResizeViewPopup}
          />
        </div>
      )}
      {state.tagsPopup && (
        <TagsPopup
          params={state.tagsPopup}
          onUpdateAnnotations={reader.onUpdateAnnotations}
          onClose={reader.onCloseTagsPopup}
        />
      )}
      {state.contextMenu && <ContextMenu params={state.contextMenu} onClose={reader.onCloseContextMenu} />}
    </div>
  )
})
