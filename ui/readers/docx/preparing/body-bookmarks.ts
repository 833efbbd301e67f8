// The renderer drops bookmarks that stand between paragraphs. Many programs put those of headings there, so that the
// links of a table of contents would lead nowhere.

interface ParsedBlock {
  type: string
  children?: object[]
}

const BLOCK_TAGS = new Set(['p', 'tbl', 'altChunk'])

/** Moves each into the next paragraph. `blocks` are what the renderer has parsed from `source`, in the same order. */
export function keepBodyBookmarks(source: Document, blocks: ParsedBlock[]) {
  const body = source.getElementsByTagNameNS('*', 'body').item(0)
  const names: (string | null)[] = []
  let index = 0
  for (const element of body ? bodyElements(body) : []) {
    if (element.localName === 'bookmarkStart')
      names.push(element.getAttributeNS(element.namespaceURI, 'name'))
    const block = BLOCK_TAGS.has(element.localName) ? blocks[index++] : undefined
    if (block?.type !== 'paragraph') continue
    block.children?.unshift(...names.splice(0).map((name) => ({ type: 'bookmarkStart', name })))
  }
}

/** The renderer unwraps content controls. */
const bodyElements = ({ children }: Element): Element[] =>
  [...children].flatMap((child) => (/^sdt(Content)?$/.test(child.localName) ? bodyElements(child) : child))
