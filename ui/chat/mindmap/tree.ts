import { normalizeMindMapMarkdown } from './outline'

export interface MindMapNode {
  /** HTML that is built from escaped text, so that a service cannot add elements of its own. */
  content: string
  children: MindMapNode[]
}

/** Returns undefined for an empty outline. Several topics get a common root without text. */
export function toTree(outline: string): MindMapNode | undefined {
  const root: MindMapNode = { content: '', children: [] }
  const open = [{ node: root, depth: -1 }]
  for (const line of normalizeMindMapMarkdown(outline).split('\n')) {
    const [, signs, title] = /^(#+) (.*)$/.exec(line) ?? []
    const [, indent = '', item] = /^(\s*)(?:[-*+]|\d+\.)\s+(.*)$/.exec(line) ?? []
    const text = title ?? item
    if (text === undefined) continue
    // Items lie below the heading before them, however far they are indented.
    const depth = signs ? signs.length : ITEM_DEPTH + indent.replaceAll('\t', '    ').length
    while ((open.at(-1)?.depth ?? -1) >= depth) open.pop()
    const node = { content: toHtml(text), children: [] }
    open.at(-1)?.node.children.push(node)
    open.push({ node, depth })
  }
  return root.children.length > 1 ? root : root.children[0]
}

const ITEM_DEPTH = 10

const toHtml = (text: string): string =>
  text
    .replace(/!?\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`)
    .replace(/`([^`]+)`/g, '<code>$1</code>')
    .replace(/(\*\*|__)(.+?)\1/g, '<strong>$2</strong>')
