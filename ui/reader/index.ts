// What other areas may take from the PDF reader.

export * from './constants'
export { hexToRGBA } from './core/colors'
export type {
  AnnotationComment,
  AnnotationPosition,
  AnnotationRecord,
  AnnotationType,
  NewAnnotation,
  Rect,
  TransientAnnotation,
} from './core/types'
