import type { AnnotationRecord } from '../../../../../base/pdf/types'

const NUMBERS = /^(\d+)(?:[-–]\d+)?$/ // one, or a range of two

/** The document's own, else the plain number. */
export const getPageLabel = (labels: readonly string[], pageIndex: number) =>
  labels[pageIndex] ?? String(pageIndex + 1)

/** Goes on from the number that the user has given to an earlier annotation, for instance in an excerpt from a book. */
export function getNewPageLabel(
  labels: readonly string[],
  annotations: readonly AnnotationRecord[],
  pageIndex: number,
): string {
  const own = getPageLabel(labels, pageIndex)
  const earlier = annotations.findLast(
    ({ readOnly, pageLabel, position }) => !readOnly && pageLabel !== '-' && position.pageIndex <= pageIndex,
  )
  // The document's own label says nothing about the pages behind it: numbers may begin anew.
  if (!earlier || earlier.pageLabel === getPageLabel(labels, earlier.position.pageIndex)) return own
  const [, number] = NUMBERS.exec(earlier.pageLabel) ?? []
  return number ? String(pageIndex - earlier.position.pageIndex + Number(number)) : own
}
