// What goes along when annotations or selected text are dragged out of the reader or copied.
import type { AnnotationRecord, NewAnnotation } from '../../../base/pdf/types'
import { getExistingAnnotationComments } from './author-rules'

type Carried = AnnotationRecord | NewAnnotation

/** `plain` for selected text, which is no quotation yet. */
export function fillTransfer(transfer: DataTransfer, annotations: Carried[], plain = false) {
  // The picture of one annotation would stand for all.
  if (annotations.length > 1 && !plain) transfer.setDragImage?.(emptyPicture(), 0, 0)
  transfer.clearData()
  // Without any text the browser drags nothing.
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
