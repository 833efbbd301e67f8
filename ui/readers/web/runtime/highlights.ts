// Draws annotations in the page. The window's theme does not reach there, so all styles are given here.
import { containerOf, resolveAnchorRange } from './anchors'
import { ANNOTATION_ID_ATTRIBUTE, collectTextNodes } from './text-nodes'
import type { AnnotationRestoreResult, WebPageAnnotation } from './types'

const TYPE_ATTRIBUTE = 'data-sivu-annotation-type'
const COLOR_PROPERTY = '--sivu-annotation-color'
const STYLE_ID = 'sivu-web-annotation-style'
/**
 * Requires the attribute, so that `mark` elements of the site itself are neither styled nor
 * removed.
 */
const MARK_SELECTOR = `mark[${ANNOTATION_ID_ATTRIBUTE}]`

const HIGHLIGHT_COLOR = 'rgba(250, 204, 21, 0.28)'
const NOTE_COLOR = 'rgba(251, 191, 36, 0.34)'
const STYLE = `
${MARK_SELECTOR} {
  padding: 0 0.08em;
  border-radius: 0.18em;
  background: var(${COLOR_PROPERTY}, ${HIGHLIGHT_COLOR});
  box-shadow: inset 0 -1px 0 rgba(202, 138, 4, 0.35);
  color: inherit;
}
${MARK_SELECTOR}[${TYPE_ATTRIBUTE}="note"] {
  background: var(${COLOR_PROPERTY}, ${NOTE_COLOR});
  box-shadow: inset 0 -1px 0 rgba(194, 65, 12, 0.28);
}`

/** Removes all existing marks and draws the given annotations. */
export function restoreAnnotationMarks(annotations: (WebPageAnnotation | null)[]): AnnotationRestoreResult {
  ensureAnnotationStyle()
  // The old marks go first, so that anchors are resolved against joined text and repeated calls do
  // not nest marks.
  removeMarks()
  let appliedCount = 0
  for (const annotation of annotations) {
    // An entry that is null, or has no id or no quotation, is skipped but still counts as
    // requested.
    if (annotation?.id && annotation.anchor?.exact && paint(annotation)) appliedCount++
  }
  return { requestedCount: annotations.length, appliedCount }
}

function ensureAnnotationStyle() {
  // The style element stays in the page after the marks are removed, so later calls find it by its
  // id.
  if (document.getElementById(STYLE_ID)) return
  document.head.append(Object.assign(document.createElement('style'), { id: STYLE_ID, textContent: STYLE }))
}

function removeMarks() {
  for (const mark of document.querySelectorAll(MARK_SELECTOR)) {
    // The parent is read before the replacement, because the mark has none afterwards.
    const parent = mark.parentNode
    mark.replaceWith(...mark.childNodes)
    // Joins the pieces into which `wrapTextSegment` has split the text. Otherwise each drawing
    // would leave the page with more text nodes.
    parent?.normalize()
  }
}

/** Returns false if the page does not contain the quotation. */
function paint(annotation: WebPageAnnotation): boolean {
  const range = resolveAnchorRange(annotation.anchor)
  const container = range && containerOf(range)
  if (!range || !container) return false
  // All pieces are computed before the first is wrapped, because a range is live and its ends move
  // when their nodes are replaced. A node that the range only touches at its edge yields an empty
  // piece and is dropped.
  const pieces = collectTextNodes(container)
    .filter((node) => range.intersectsNode(node))
    .map((node) => ({
      node,
      start: node === range.startContainer ? range.startOffset : 0,
      end: node === range.endContainer ? range.endOffset : node.length,
    }))
    .filter(({ start, end }) => end > start)
  // Each piece has a text node of its own, so wrapping one leaves the offsets of the others valid.
  for (const { node, start, end } of pieces) wrapTextSegment(node, start, end, annotation)
  return pieces.length > 0
}

function wrapTextSegment(node: Text, start: number, end: number, annotation: WebPageAnnotation) {
  const { id, type, color, comment } = annotation
  const mark = document.createElement('mark')
  mark.textContent = node.data.slice(start, end)
  mark.setAttribute(ANNOTATION_ID_ATTRIBUTE, id)
  mark.setAttribute(TYPE_ATTRIBUTE, type)
  // An empty color counts as none, and the default then depends on the type.
  mark.style.setProperty(COLOR_PROPERTY, color || (type === 'note' ? NOTE_COLOR : HIGHLIGHT_COLOR))
  if (comment) mark.title = comment
  // Strings become new text nodes here, and empty ones are left out. "Ein Wal singt" with 4 and 7
  // becomes "Ein ", the mark with "Wal", and " singt". The old node leaves the document.
  node.replaceWith(...[node.data.slice(0, start), mark, node.data.slice(end)].filter(Boolean))
}
