import type { MouseEvent } from 'react'
import type { AnnotationRecord } from '../../../../base/pdf/types'
import { customEvents, eventBus } from '../../../common/events'
import type { LibraryFileRecord } from '../../../common/types'

/**
 * Opens the translation window beside the pressed control. The picture of an area is left out, because it would only
 * enlarge the history.
 */
export function translatePassage(
  { image, ...annotation }: AnnotationRecord,
  { fileId }: LibraryFileRecord,
  event: MouseEvent,
) {
  eventBus.emit(customEvents.selectedText, {
    ...annotation,
    type: 'translate',
    from: 'translate',
    fileId,
    event,
  })
}
