// What other areas may take from the PDF reader.

export { hexToRGBA } from '../../base/pdf/hex-colors'
export type {
  AnnotationComment,
  AnnotationPosition,
  AnnotationRecord,
  AnnotationType,
  NewAnnotation,
  Rect,
  TransientAnnotation,
} from '../../base/pdf/types'
export * from './constants'
export type { AnnotationStore } from './core/annotation-store'
export { isEditable } from './core/editable'
export type { AnnotationFilter, ReaderUIHandle, TagsPopupParams } from './core/reader'
export * from './page'
