// Splits a range into pieces of text nodes. Annotations are made and drawn from these, so that they never include a
// translation.
import { collapseSpace } from '../../../../base/cut-text'
import { isInTranslation } from '../translating/chapter-translation'

/** Returns one range for each text node that the range covers, in document order. */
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

/**
 * Returns the text as it is displayed. In the source of a book, lines can end anywhere, and paragraphs may have no line
 * end between them.
 */
export function textOfPieces(pieces: Range[]): string {
  const lines: { text: string; isKept: boolean }[] = []
  let before: { piece: Range; block: Element | null } | undefined
  for (const piece of pieces) {
    const block = blockOf(piece.startContainer)
    const line = before?.block === block && !hasBreakBetween(before.piece, piece) && lines.at(-1)
    if (line) line.text += piece
    else lines.push({ text: String(piece), isKept: isPreformatted(block) })
    before = { piece, block }
  }
  return lines
    .map(({ text, isKept }) => (isKept ? text.trimEnd() : collapseSpace(text)))
    .filter(Boolean)
    .join('\n')
    .trim()
}

function blockOf(text: Node): Element | null {
  let element = text.parentElement
  while (element && /^(inline|contents|ruby)/.test(getComputedStyle(element).display))
    element = element.parentElement
  return element
}

const isPreformatted = (block: Element | null) =>
  block !== null && /^(pre|break-spaces)/.test(getComputedStyle(block).whiteSpace)

function hasBreakBetween(before: Range, after: Range): boolean {
  const between = before.cloneRange()
  between.setStart(before.endContainer, before.endOffset)
  between.setEnd(after.startContainer, after.startOffset)
  return between.cloneContents().querySelector('br') !== null
}

export const boxesOfPieces = (pieces: Range[]): DOMRect[] =>
  pieces
    .flatMap((piece) => [...piece.getClientRects()])
    .filter(({ width, height }) => width > 0 && height > 0)

export const isInside = ({ clientX: x, clientY: y }: MouseEvent, boxes: DOMRect[]) =>
  boxes.some(({ left, right, top, bottom }) => x >= left && x <= right && y >= top && y <= bottom)
