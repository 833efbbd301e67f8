// Finds the position of text in the frame of a chapter, which contains all its pages side by side.
import { countWhile } from '../../../../base/count-while'
import type { Point } from './cfi'

const PICTURE_TAGS = new Set(['img', 'svg', 'video'])

/** Returns the box of the first character or picture that is drawn at the point or after it. */
export function boxAt({ node, offset }: Point): DOMRect | undefined {
  const own = isLeaf(node) ? boxesOf(node, offset)[0] : undefined
  if (own) return own
  const walker = leafWalker(node.ownerDocument as Document)
  walker.currentNode = node
  while (walker.nextNode()) {
    const [box] = boxesOf(walker.currentNode)
    if (box) return box
  }
}

/** Returns the first character or picture that is not on an earlier page. */
export function firstPointOnPage(content: Document, isEarlier: (box: DOMRect) => boolean): Point | undefined {
  const leaves: Node[] = []
  for (const walker = leafWalker(content); walker.nextNode(); ) leaves.push(walker.currentNode)
  const drawnFrom = (index: number) => leaves.find((leaf, at) => at >= index && boxesOf(leaf).length > 0)
  const isPast = (box: DOMRect | undefined) => box !== undefined && isEarlier(box)

  const node = drawnFrom(countWhile(leaves.length, (index) => isPast(boxesOf(drawnFrom(index)).at(-1))))
  if (!node) return undefined
  const length = node.nodeValue?.length ?? 0
  return { node, offset: countWhile(length, (offset) => isPast(boxesOf(node, offset)[0])) }
}

const leafWalker = (content: Document) =>
  content.createTreeWalker(content.documentElement, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT, (node) =>
    isLeaf(node) ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_SKIP,
  )

const isLeaf = (node: Node) =>
  node.nodeType === Node.TEXT_NODE
    ? /\S/.test(node.nodeValue ?? '')
    : PICTURE_TAGS.has((node as Element).localName)

/** Returns one box for each line from the offset on, and none for hidden content. */
function boxesOf(leaf: Node | undefined, offset = 0): DOMRect[] {
  if (!leaf) return []
  if (leaf.nodeType !== Node.TEXT_NODE) return [...(leaf as Element).getClientRects()]
  const range = (leaf.ownerDocument as Document).createRange()
  range.selectNodeContents(leaf)
  range.setStart(leaf, offset)
  return [...range.getClientRects()].filter(({ width, height }) => width > 0 && height > 0)
}
