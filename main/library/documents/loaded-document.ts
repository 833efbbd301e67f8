/**
 * Pairs a piece of text with its source and further metadata.
 */
export interface LoadedDocument {
  pageContent: string
  metadata: { source: string; [key: string]: unknown }
}
