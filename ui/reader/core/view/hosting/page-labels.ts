import type { AnnotationRecord } from '../../../../../base/pdf/types'

const NUMBERS = /^(\d+)(?:[-–]\d+)?$/ // one, or a range of two

/** Returns the label in the document or, without one, the page number. */
export const getPageLabel = (labels: readonly string[], pageIndex: number) =>
  labels[pageIndex] ?? String(pageIndex + 1)

/**
 * Returns the page label for a new annotation. It continues the number that the user gave to an earlier annotation, for
 * example in an excerpt from a book.
 */
export function getNewPageLabel(
  labels: readonly string[],
  annotations: readonly AnnotationRecord[],
  pageIndex: number,
): string {
  const own = getPageLabel(labels, pageIndex)
  const earlier = annotations.findLast(
    ({ readOnly, pageLabel, position }) => !readOnly && pageLabel !== '-' && position.pageIndex <= pageIndex,
  )
  // A label from the document says nothing about later pages, where the numbering may start again.
  if (!earlier || earlier.pageLabel === getPageLabel(labels, earlier.position.pageIndex)) return own
  const [, number] = NUMBERS.exec(earlier.pageLabel) ?? []
  return number ? String(pageIndex - earlier.position.pageIndex + Number(number)) : own
}
