// Parses chapters. Drawing, translating and exporting all use this, so that they find the same blocks.

export const XHTML = 'http://www.w3.org/1999/xhtml'

const SELF_CLOSED_TAG =
  /<(?!(?:area|base|br|col|hr|img|input|link|meta|source|wbr)\b)([a-z][\w:-]*)(\s[^<>]*)?\/>/gi

/**
 * Parses the markup as XML, or as HTML if it is not well-formed XHTML. The document is inert: it runs and loads
 * nothing.
 */
export function parseChapter(markup: string): Document {
  const text = markup.replace(/^\uFEFF/, '')
  const xml = new DOMParser().parseFromString(text, 'application/xhtml+xml')
  if (xml.body && !xml.querySelector('parsererror')) return xml
  // In HTML an empty <title/> or <script/> would swallow the rest of the chapter.
  return new DOMParser().parseFromString(text.replace(SELF_CLOSED_TAG, '<$1$2></$1>'), 'text/html')
}
