import type { AnnotationRecord } from '../../../../base/pdf/types'
import { customEvents, eventBus } from '../../../common/events'
import type { LibraryFileRecord } from '../../../common/types'

/** Inserts a passage into the note beside the document, with a link back to its place. */
export const addToNote = (annotation: AnnotationRecord, { fileId, name: fileName }: LibraryFileRecord) =>
  eventBus.emit(customEvents.insertContent, { ...annotation, from: 'note', fileId, fileName })
