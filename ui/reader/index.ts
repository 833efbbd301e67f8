// What other areas may take from the PDF reader.
export type {
  AnnotationComment,
  AnnotationPosition,
  AnnotationRecord,
  AnnotationType,
  NewAnnotation,
  Rect,
  TransientAnnotation,
} from './core/types'
export * from './page/constants'
