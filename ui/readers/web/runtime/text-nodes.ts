// The text in which quotes are searched, and the way from positions in it back to nodes.
import { NON_TEXT_SELECTOR } from './dom'

export const ANNOTATION_ID_ATTRIBUTE = 'data-sivu-annotation-id'

const UNSEARCHED_SELECTOR = `${NON_TEXT_SELECTOR}, [${ANNOTATION_ID_ATTRIBUTE}]`

/** Leaves out blank nodes and those that are highlighted already. */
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

/** A position between two nodes is the end of the first. */
function locateTextOffset(nodes: Text[], position: number): { node: Text; offset: number } | undefined {
  let offset = Math.max(0, position)
  for (const node of nodes) {
    if (node.length >= offset) return { node, offset }
    offset -= node.length
  }
  const last = nodes.at(-1)
  return last && { node: last, offset: last.length }
}
