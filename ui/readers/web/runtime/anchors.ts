// Describes a text selection so that it can be found again even after small changes of the page, and finds it.
import { buildDomPath, collapseWhitespace, findContentRoot } from './dom'
import { collectTextNodes, rangeFromOffsets } from './text-nodes'
import type { TextQuoteAnchor } from './types'

const CONTEXT_CHARS = 32
/**
 * One matching side weighs more than a perfect position, which adds at most 2, so the surrounding
 * text decides before the distance does.
 */
const CONTEXT_SCORE = 4
/** The score of an occurrence at the stored position. It decreases to zero over the distance below. */
const POSITION_SCORE = 2
const POSITION_REACH_CHARS = 200

export function captureSelectionAnchor(): TextQuoteAnchor | null {
  const selection = getSelection()
  const selected = selection?.toString() ?? ''
  const exact = selected.trim()
  if (!selection?.rangeCount || selection.isCollapsed || !exact) return null
  const range = selection.getRangeAt(0)
  const container = containerOf(range)
  if (!container) return null

  const before = document.createRange()
  before.selectNodeContents(container)
  before.setEnd(range.startContainer, range.startOffset)
  // The range starts where the selection starts, but `exact` is trimmed, so the leading whitespace
  // is added. With a range that starts at 14 and " cat sat " selected, this gives 14 + 9 - 8 = 15,
  // and the end is 15 + 7 = 22.
  const startOffset = before.toString().length + selected.length - selected.trimStart().length
  const endOffset = startOffset + exact.length
  const prefix = container.textContent.slice(Math.max(0, startOffset - CONTEXT_CHARS), startOffset)
  const suffix = container.textContent.slice(endOffset, endOffset + CONTEXT_CHARS)
  return {
    type: 'text-quote',
    exact,
    ...(prefix && { prefix }),
    ...(suffix && { suffix }),
    domPath: buildDomPath(container),
    startOffset,
    endOffset,
  }
}

export function resolveAnchorRange(anchor: TextQuoteAnchor): Range | undefined {
  // The places go from narrow to wide, and the set keeps an element that fills two of these roles
  // from being searched twice.
  for (const root of new Set([elementAt(anchor.domPath), findContentRoot(), document.body])) {
    const range = root && findQuoteRange(root, anchor)
    if (range) return range
  }
  return undefined
}

export const containerOf = ({ commonAncestorContainer: node }: Range): Element | null =>
  node instanceof Element ? node : node.parentElement

function elementAt(domPath: string | undefined): Element | null {
  try {
    return domPath ? document.querySelector(domPath) : null
  } catch {
    return null // A path through a tag such as "o:p" is no valid selector.
  }
}

function findQuoteRange(root: Element, anchor: TextQuoteAnchor): Range | undefined {
  const { exact, startOffset, endOffset } = anchor
  const nodes = collectTextNodes(root)
  // `exact` comes from the selection as rendered, the range from raw text nodes, so their
  // whitespace can differ and is collapsed on both sides.
  const quoteAt = (start: number, end: number) => {
    const range = rangeFromOffsets(nodes, start, end)
    return collapseWhitespace(range?.toString()) === collapseWhitespace(exact) ? range : undefined
  }
  // The type checks let an offset of 0 count as stored.
  const stored =
    typeof startOffset === 'number' && typeof endOffset === 'number' && quoteAt(startOffset, endOffset)
  if (stored) return stored

  const text = nodes.map(({ data }) => data).join('')
  let best: { position: number; score: number } | undefined
  // `exact` must not be empty, or the search would never advance. `restoreAnnotationMarks` leaves
  // out such annotations.
  for (let at = text.indexOf(exact); at >= 0; at = text.indexOf(exact, at + exact.length)) {
    const score = scoreQuoteCandidate(text, at, anchor)
    // Of equal scores the earliest occurrence wins.
    if (!best || score > best.score) best = { position: at, score }
  }
  return best && quoteAt(best.position, best.position + exact.length)
}

function scoreQuoteCandidate(text: string, position: number, anchor: TextQuoteAnchor): number {
  const { exact, prefix, suffix, startOffset } = anchor
  let score = 0
  if (prefix && text.endsWith(prefix, position)) score += CONTEXT_SCORE
  if (suffix && text.startsWith(suffix, position + exact.length)) score += CONTEXT_SCORE
  if (typeof startOffset === 'number') {
    // An occurrence 50 characters away gets 2 * (1 - 50 / 200) = 1.5, and one 200 or more away
    // gets nothing.
    score += POSITION_SCORE * Math.max(0, 1 - Math.abs(startOffset - position) / POSITION_REACH_CHARS)
  }
  return score
}
