// The requests to the page runtime, and their results.

export interface WebPageMeta {
  url: string
  /** As given in the page, not resolved. */
  canonicalUrl?: string
  title: string
  description?: string
  textContent: string
}

export interface WebPageBlock {
  /** The same after a reload, as long as the block keeps its place and the start of its text. */
  blockId: string
  role: 'heading' | 'paragraph' | 'list-item' | 'quote' | 'code' | 'table-cell' | 'text'
  text: string
  /** The inner markup without scripts, styles and frames. */
  html: string
  domPath: string
}

/** The part of a block that is needed for translating it. */
export type BlockMarkup = Pick<WebPageBlock, 'blockId' | 'html'>

export interface WebPageDocument {
  pageId: string
  versionId: string
  url: string
  title: string
  capturedAt: number
  blockCount: number
  blocks: WebPageBlock[]
  articleText: string
  articleHtml: string
}

export interface WebPageSnapshot {
  meta: WebPageMeta
  document: WebPageDocument
}

export interface WebPageTranslation {
  blockId: string
  /** Untrusted markup, see `translated-markup.ts`. */
  text: string
}

export interface TextQuoteAnchor {
  type: 'text-quote'
  exact: string
  prefix?: string
  suffix?: string
  /** The path of the innermost element that contains the whole quotation. The offsets refer to its text. */
  domPath?: string
  startOffset?: number
  endOffset?: number
}

export interface WebPageAnnotation {
  id: string
  /** "note" has a style of its own. */
  type: string
  color?: string
  comment?: string
  anchor: TextQuoteAnchor
}

export interface AnnotationRestoreResult {
  requestedCount: number
  appliedCount: number
}

export interface PageRuntimeResults {
  'ensure-link-policy': number
  'get-meta': WebPageMeta
  'extract-document': WebPageDocument
  'extract-block-markup': BlockMarkup[]
  'get-snapshot': WebPageSnapshot
  'apply-translations': number
  'restore-original-content': number
  'get-selection-anchor': TextQuoteAnchor | null
  'restore-annotations': AnnotationRestoreResult
  'print-page': true
}

export interface PageRuntimeRequest<Action extends string = string> {
  action: Action
  payload?: WebPageTranslation[] | WebPageAnnotation[]
}
