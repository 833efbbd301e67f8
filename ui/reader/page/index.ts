// The components that the EPUB reader shares. Nothing here may load the PDF engine.
export { AnnotationMorePopup } from './annotations/annotation-more-popup'
export { AnnotationsView } from './annotations/annotations-view'
export { TagsPopup } from './annotations/tags-popup'
export { closeAnnotations, openAnnotations } from './document/document-annotations'
export { SelectionPopup } from './popups/selection-popup'
export { ViewPopup } from './popups/view-popup'
export { ScaleMenu } from './toolbar/scale-menu'
export { SelectionTool } from './toolbar/selection-tool'
