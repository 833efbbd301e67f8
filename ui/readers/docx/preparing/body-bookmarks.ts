// Keeps the bookmarks between paragraphs, which the renderer drops. Many programs put those of headings there, and
// without them the links of a table of contents would lead nowhere.

interface ParsedBlock {
  type: string
  children?: object[]
}

const BLOCK_TAGS = new Set(['p', 'tbl', 'altChunk'])

/**
 * Moves each bookmark into the next paragraph. `blocks` are what the renderer has parsed from `source`, in the same
 * order.
 */
export function keepBodyBookmarks(source: Document, blocks: ParsedBlock[]) {
  const body = source.getElementsByTagNameNS('*', 'body').item(0)
  const names: (string | null)[] = []
  let index = 0
  for (const element of body?.children ?? []) {
    if (element.localName === 'bookmarkStart')
      names.push(element.getAttributeNS(element.namespaceURI, 'name'))
    const block = BLOCK_TAGS.has(element.localName) ? blocks[index++] : undefined
    if (block?.type !== 'paragraph') continue
    block.children?.unshift(...names.splice(0).map((name) => ({ type: 'bookmarkStart', name })))
  }
}
