// Fills the clipboard or the data of a drag with annotations or selected text.
import type { AnnotationRecord, NewAnnotation } from '../../../base/pdf/types'
import { getExistingAnnotationComments } from './author-rules'

type Carried = AnnotationRecord | NewAnnotation

/** `plain` leaves out the quotation marks, for selected text that is not an annotation. */
export function fillTransfer(transfer: DataTransfer, annotations: Carried[], plain = false) {
  // The drag image shows only one annotation, so several get an empty one.
  if (annotations.length > 1 && !plain) transfer.setDragImage?.(emptyPicture(), 0, 0)
  transfer.clearData()
  // Browsers start no drag without text.
  transfer.setData('text/plain', toText(annotations, plain) || ' ')
}

export function toText(annotations: Carried[], plain = false): string {
  return annotations
    .map((annotation) => {
      const quote = annotation.text?.trim() ?? ''
      const remark = commentsOf(annotation)
      const quoted = quote && !plain ? `“${quote}”` : quote
      return [quoted, remark].filter(Boolean).join(remark.includes('\n') ? '\n' : ' ')
    })
    .filter(Boolean)
    .join('\n\n')
}

const commentsOf = (annotation: Carried) =>
  'id' in annotation
    ? getExistingAnnotationComments(annotation)
        .map(({ text }) => text?.trim())
        .filter(Boolean)
        .join('\n')
    : ''

function emptyPicture(): HTMLElement {
  const id = 'drag-multi'
  const existing = document.getElementById(id)
  if (existing) return existing
  const picture = document.createElement('div')
  picture.id = id
  document.body.append(picture)
  return picture
}
