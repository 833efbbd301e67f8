import { formulaAt } from '../common/formulas'
import { buildText, type RichTextNode } from './document'

/** Longer markers first: "**" is no pair of italics. */
const MARKERS = [
  ['**', 'bold'],
  ['*', 'italic'],
  ['`', 'code'],
  ['~~', 'strike'],
] as const

/**
 * Text with its four simple marks, which do not nest. A marker that nothing closes is text like any other, and so are
 * those within formulas, where they mean something else.
 */
export function parseInlineMarkdown(text: string): RichTextNode[] {
  const nodes: RichTextNode[] = []
  let plainStart = 0
  for (let index = 0; index < text.length; ) {
    const [marker, mark] = MARKERS.find(([marker]) => text.startsWith(marker, index)) ?? []
    if (!marker) {
      index += (text[index] === '$' && formulaAt(text, index)?.length) || 1
      continue
    }
    const start = index + marker.length
    const end = text.indexOf(marker, start)
    if (end < 0) break // the rest is plain
    nodes.push(...buildText(text.slice(plainStart, index)))
    for (const node of buildText(text.slice(start, end))) nodes.push({ ...node, marks: [{ type: mark }] })
    index = end + marker.length
    plainStart = index
  }
  return [...nodes, ...buildText(text.slice(plainStart))]
}
