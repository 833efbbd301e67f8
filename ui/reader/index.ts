// The exports of the PDF reader for other areas.

export type { AnnotationRecord } from '../../base/pdf/types'
export * from './constants'
export type { AnnotationStore } from './core/annotation-store'
export { hasComments } from './core/author-rules'
export { isEditable } from './core/editable'
export type { AnnotationFilter, ReaderUIHandle, TagsPopupParams } from './core/reader'
export * from './page'
export { readerKinds, textMarkupTypes } from './reader-kinds'
