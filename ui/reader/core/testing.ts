// Records for the tests of the reader.
import type { AnnotationRecord } from '../../../base/pdf/types'

/**
 * Builds a complete highlight that sorts first. The given fields are spread last and replace
 * defaults whole, so a new `position` keeps the default `sortIndex`.
 */
export const annotation = (id: string, fields: Partial<AnnotationRecord> = {}): AnnotationRecord => ({
  id,
  type: 'highlight',
  color: '#C41E3A',
  sortIndex: '00000|000000|00000',
  position: { pageIndex: 0, rects: [[0, 0, 10, 10]] },
  pageLabel: '1',
  text: '',
  comment: '',
  tags: [],
  authorName: '',
  dateCreated: '2026-01-01',
  dateModified: '2026-01-01',
  fileId: 'doc',
  ...fields,
})
