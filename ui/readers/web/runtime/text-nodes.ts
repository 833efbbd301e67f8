// Collects the text in which quotations are searched, and converts positions in it to ranges.
import { NON_TEXT_SELECTOR } from './dom'

export const ANNOTATION_ID_ATTRIBUTE = 'data-sivu-annotation-id'

const UNSEARCHED_SELECTOR = `${NON_TEXT_SELECTOR}, [${ANNOTATION_ID_ATTRIBUTE}]`

/** Returns the text nodes, without blank ones and those that are already highlighted. */
export function collectTextNodes(root: Node): Text[] {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  const nodes = root instanceof Text ? [root] : []
  while (walker.nextNode()) nodes.push(walker.currentNode as Text)
  return nodes.filter(
    ({ data, parentElement }) => data.trim() && parentElement && !parentElement.closest(UNSEARCHED_SELECTOR),
  )
}

export function rangeFromOffsets(nodes: Text[], start: number, end: number): Range | undefined {
  const from = locateTextOffset(nodes, start)
  const to = locateTextOffset(nodes, end)
  if (!from || !to || end <= start) return undefined
  const range = document.createRange()
  range.setStart(from.node, from.offset)
  range.setEnd(to.node, to.offset)
  return range.collapsed ? undefined : range
}

/** Finds the node at a position. A position between two nodes counts as the end of the first. */
function locateTextOffset(nodes: Text[], position: number): { node: Text; offset: number } | undefined {
  let offset = Math.max(0, position)
  for (const node of nodes) {
    if (node.length >= offset) return { node, offset }
    offset -= node.length
  }
  const last = nodes.at(-1)
  return last && { node: last, offset: last.length }
}
