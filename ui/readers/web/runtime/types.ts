// The requests that the runtime takes, and what it answers.

export interface WebPageMeta {
  url: string
  /** As the page writes it, not resolved. */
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

/** What translating needs of a block. */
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
  /** Markup from outside; see `translated-markup.ts`. */
  text: string
}

export interface TextQuoteAnchor {
  type: 'text-quote'
  exact: string
  prefix?: string
  suffix?: string
  /** Of the innermost element that holds the whole quote. The offsets count in its text. */
  domPath?: string
  startOffset?: number
  endOffset?: number
}

export interface WebPageAnnotation {
  id: string
  /** "note" has a look of its own. */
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
