// The screens that the reader of books shares. Nothing here may load the PDF engine.
export { AnnotationMorePopup } from './annotation-more-popup'
export { AnnotationsView } from './annotations-view'
export { closeAnnotations, openAnnotations } from './document-annotations'
export { ScaleMenu } from './scale-menu'
export { SelectionPopup } from './selection-popup'
export { SelectionTool } from './selection-tool'
export { TagsPopup } from './tags-popup'
export { ViewPopup } from './view-popup'
