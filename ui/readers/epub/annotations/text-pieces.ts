// A range as pieces of text nodes. Marks are made and drawn from these, so that they never include a translation.
import { isInTranslation } from '../translating/chapter-translation'

/** One range for each text node that the range covers, in document order. */
export function textPieces(range: Range): Range[] {
  const { commonAncestorContainer: root, startContainer, endContainer } = range
  const content = root.ownerDocument as Document
  const walker = content.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  walker.currentNode = startContainer
  const pieces: Range[] = []
  for (let node: Node | null = startContainer; node; node = walker.nextNode()) {
    if (node.nodeType !== Node.TEXT_NODE) continue
    const side = range.intersectsNode(node) ? 0 : range.comparePoint(node, 0)
    if (side > 0) break
    if (side < 0) continue
    const piece = content.createRange()
    piece.selectNodeContents(node)
    if (node === startContainer) piece.setStart(node, range.startOffset)
    if (node === endContainer) piece.setEnd(node, range.endOffset)
    if (!piece.collapsed) pieces.push(piece)
  }
  return pieces
}

export const originalPieces = (range: Range) =>
  textPieces(range).filter(({ startContainer }) => !isInTranslation(startContainer))

export const textOfPieces = (pieces: Range[]) => pieces.join('').trim()

export const boxesOfPieces = (pieces: Range[]): DOMRect[] =>
  pieces
    .flatMap((piece) => [...piece.getClientRects()])
    .filter(({ width, height }) => width > 0 && height > 0)

export const isInside = ({ clientX: x, clientY: y }: MouseEvent, boxes: DOMRect[]) =>
  boxes.some(({ left, right, top, bottom }) => x >= left && x <= right && y >= top && y <= bottom)
