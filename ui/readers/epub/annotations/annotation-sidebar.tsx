// The list of a book's annotations beside its pages.
import { observer } from 'mobx-react-lite'
import { type RefObject, useEffect, useLayoutEffect, useMemo, useState } from 'react'
import { panelRoom } from '../../../common/panel-room'
import type { LibraryFileRecord } from '../../../common/types'
import { SidebarResizer } from '../../../kit'
import {
  ANNOTATIONS_VIEW_WIDTH,
  type AnnotationFilter,
  AnnotationsView,
  type ReaderUIHandle,
} from '../../../reader'
import css from '../epub-reader.module.css'
import { matchesFilter } from './book-annotation'
import type { BookAnnotations } from './book-annotations'

/**
 * isOpen says whether the list is to be drawn now. It can be false after setOpen(true), when the
 * list is folded for lack of room.
 */
export interface SidebarState {
  isOpen: boolean
  width: number
  setOpen(isOpen: boolean): void
  resize(width: number): void
}

/** While the book is visible, the list shares the width of the window with the other panels and may be folded away. */
export function useAnnotationSidebar(isShown: boolean): SidebarState {
  // What the user wants is kept apart from what is shown, so a folded list can return without
  // being opened again.
  const [isWanted, setWanted] = useState(false)
  const [width, setWidth] = useState(ANNOTATIONS_VIEW_WIDTH)
  // Claims the width while the book is shown and the list wanted. The cleanup gives the width back
  // when either ends, and also runs before each new width is claimed.
  useLayoutEffect(() => {
    if (!isShown || !isWanted) return
    panelRoom.setWidth('annotations', width)
    panelRoom.request('annotations')
    return () => panelRoom.setWidth('annotations', 0)
  }, [isShown, isWanted, width])
  return {
    isOpen: isWanted && !(isShown && panelRoom.isFolded('annotations')),
    width,
    resize: setWidth,
    setOpen(isOpen) {
      setWanted(isOpen)
      // If the list is wanted already, setWanted changes nothing and the effect does not run
      // again. A folded list would then stay folded without this request.
      if (isOpen && isWanted) panelRoom.request('annotations')
    },
  }
}

interface AnnotationSidebarProps {
  annotations: BookAnnotations
  file: LibraryFileRecord
  sidebar: SidebarState
  list: RefObject<ReaderUIHandle | null>
  /**
   * Called only for an id that differs from the first selected one, so choosing the current
   * annotation again has no effect.
   */
  onChoose(id: string): void
}

/**
 * An empty list of colours, tags or authors sets no condition in matchesFilter.
 */
const NO_FILTER: AnnotationFilter = { query: '', colors: [], tags: [], authors: [] }

/**
 * The filter lives here and narrows only what is listed. The marks in the pages still come from
 * the full list.
 */
export const AnnotationSidebar = observer(
  ({ annotations, file, sidebar, list, onChoose }: AnnotationSidebarProps) => {
    const [filter, setFilter] = useState(NO_FILTER)
    const { list: all, selectedIds } = annotations
    // Comparing the list by reference is enough, because BookAnnotations replaces it at each
    // update and does not change it in place.
    const shown = useMemo(() => all.filter((annotation) => matchesFilter(annotation, filter)), [all, filter])
    const [selectedId] = selectedIds
    // Follows a selection made elsewhere, such as a click on a mark in the page. With several
    // selected, the first one is scrolled to.
    useEffect(() => {
      if (selectedId) list.current?.sidebarScrollAnnotationIntoView(selectedId)
    }, [selectedId, list])
    return (
      <div className={css.sidebar} style={{ width: sidebar.width }}>
        <AnnotationsView
          ref={list}
          annotations={shown}
          selectedIDs={selectedIds}
          filter={filter}
          readOnly={annotations.isReadOnly}
          curFile={file}
          onSelectAnnotations={([id]) => id && id !== selectedId && onChoose(id)}
          onUpdateAnnotations={annotations.update}
          onDelete={annotations.delete}
          onChangeFilter={setFilter}
        />
        <SidebarResizer
          dir="rtl"
          minWidth={ANNOTATIONS_VIEW_WIDTH}
          adjustContainer="ai-sidebar"
          onResize={sidebar.resize}
        />
      </div>
    )
  },
)
