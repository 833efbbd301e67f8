// The popups beside selected text or an annotation.
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { isTextMarkup } from '../../../../base/pdf/annotation-kinds'
import type { NewAnnotation, TransientAnnotation } from '../../../../base/pdf/types'
import { customEvents, eventBus } from '../../../common/events'
import { generateObjectKey } from '../../../common/ids'
import type { LibraryFileRecord } from '../../../common/types'
import {
  AnnotationMorePopup,
  SELECTION_TRANSLATE_COLOR,
  SelectionPopup,
  TagsPopup,
  type TagsPopupParams,
  ViewPopup,
} from '../../../reader'
import type { Passage } from './book-annotation'
import type { BookAnnotations } from './book-annotations'
import type { WindowPoint } from './frame-selection'

/**
 * The popups are placed relative to the area, while the popup's own point is in window
 * coordinates. popupRect converts between them.
 */
interface AnnotationPopupsProps {
  annotations: BookAnnotations
  file: LibraryFileRecord
  /** The positioned element that contains the popups. */
  area: HTMLElement
  onComment(id: string): void
}

/**
 * Presses there do not close the popup. A frame reports every press to the window, and handles what the press means
 * itself.
 */
const KEEPS_POPUP = 'iframe, .tool-toggle, .tags-popup, .annotation-popover'

/**
 * The kind of the open popup decides between the selection popup and that of a mark, so the two
 * never show together. The tags popup has its own state and stays open when the other closes.
 */
export const AnnotationPopups = observer(({ annotations, file, area, onComment }: AnnotationPopupsProps) => {
  const { popup } = annotations
  const [tagsPopup, setTagsPopup] = useState<TagsPopupParams>()
  // The listener exists only while a popup is open. It runs in the capture phase, so a handler
  // further down that stops the event cannot keep the popup open.
  useEffect(() => {
    if (!popup) return
    const closeOutside = ({ target }: MouseEvent) => {
      if (!(target as Element).closest(KEEPS_POPUP)) annotations.closePopup()
    }
    document.addEventListener('mousedown', closeOutside, { capture: true })
    return () => document.removeEventListener('mousedown', closeOutside, { capture: true })
  }, [popup, annotations])

  // Handles what the selection popup asks for. A translation request is sent out as an event, a
  // text markup is stored, and another type only ends the selection. Clearing the selection also
  // closes the popup.
  const take = (passage: Passage, request: NewAnnotation | TransientAnnotation) => {
    if (request.type === 'translate') emitPassage(request, file)
    else if (isTextMarkup(request.type)) annotations.mark(passage, request.type, request.color)
    annotations.clearSelection()
    return undefined
  }
  // The popup holds only an id, so the record is looked up at each rendering. An edit therefore
  // shows at once, and after a deletion nothing is found and the popup disappears.
  const annotation = popup?.kind === 'mark' ? annotations.find(popup.id) : undefined
  return (
    <>
      {popup?.kind === 'selection' && (
        <SelectionPopup
          params={{ rect: popupRect(popup.at, area), annotation: popup.passage as Passage & NewAnnotation }}
          canMark={popup.isOriginal && !annotations.isReadOnly}
          onAddAnnotation={(request) => take(popup.passage, request)}
          onChangeTextSelectionAnnotationMode={(mode) => mode === 'chat' && annotations.clearSelection()}
        />
      )}
      {popup && annotation && (
        <ViewPopup key={annotation.id} className="selection-more-popup" rect={popupRect(popup.at, area)}>
          <AnnotationMorePopup
            annotation={annotation}
            curFile={file}
            onChange={(change) => {
              // This closes the popup before the change is stored. The change carries its own id,
              // so update finds the record without the selection.
              annotations.clearSelection()
              annotations.update([change])
            }}
            onDelete={annotations.delete}
            onOpenTagsPopup={setTagsPopup}
            onToggleAnnotationsView={() => onComment(annotation.id)}
          />
        </ViewPopup>
      )}
      {tagsPopup && (
        <TagsPopup
          params={tagsPopup}
          onUpdateAnnotations={annotations.update}
          onClose={() => setTagsPopup(undefined)}
        />
      )}
    </>
  )
})

/** The passage contains its place, so that the note or the translation history can lead back to it. */
function emitPassage(
  { event, ...request }: TransientAnnotation,
  { fileId, name: fileName }: LibraryFileRecord,
) {
  // The new id, colour and file id come after the request's fields and override them. The event is
  // taken out first, because only the selectedText message passes it on.
  const passage = { ...request, id: generateObjectKey(), color: SELECTION_TRANSLATE_COLOR, fileId }
  if (request.from === 'note') eventBus.emit(customEvents.insertContent, { ...passage, fileName })
  else eventBus.emit(customEvents.selectedText, { ...passage, event })
}

/** Returns a rectangle to the right of the pointer, so that the popup is not under the next press. */
function popupRect(at: WindowPoint, area: HTMLElement): [number, number, number, number] {
  // With the pointer at (500, 300) and the area's corner at (100, 50), the point in the area is
  // (400, 250) and the result is [420, 220, 550, 260].
  const { left, top } = area.getBoundingClientRect()
  const [x, y] = [at.x - left, at.y - top]
  return [x + 20, y - 30, x + 150, y + 10]
}
