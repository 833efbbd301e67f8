import { formulaAt } from '../common/formulas'
import { buildText, type RichTextNode } from './document'

/** Longer markers come first, or "**" would be read as two italic markers. */
const MARKERS = [
  ['**', 'bold'],
  ['*', 'italic'],
  ['`', 'code'],
  ['~~', 'strike'],
] as const

/**
 * Parses text with four simple marks, which do not nest. Markers that are not closed are plain text, and so are those inside
 * formulas, where they have another meaning.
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
    if (end < 0) break // The rest is plain text.
    nodes.push(...buildText(text.slice(plainStart, index)))
    for (const node of buildText(text.slice(start, end))) nodes.push({ ...node, marks: [{ type: mark }] })
    index = end + marker.length
    plainStart = index
  }
  return [...nodes, ...buildText(text.slice(plainStart))]
}
