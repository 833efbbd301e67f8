// What other areas may take from the PDF reader.

export type { AnnotationRecord } from '../../base/pdf/types'
export * from './constants'
export type { AnnotationStore } from './core/annotation-store'
export { isEditable } from './core/editable'
export type { AnnotationFilter, ReaderUIHandle, TagsPopupParams } from './core/reader'
export * from './page'
export { readerKinds, textMarkupTypes } from './reader-kinds'
