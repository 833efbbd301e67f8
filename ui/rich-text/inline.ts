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

/**
 * Returns the block with all signs that mark nothing, since they have a space on their inner side or stand between digits, as
 * in "a * b * c" and "10*20*30 cm".
 */
export function withPlainSigns(block: RichTextNode): RichTextNode {
  if (!block.content) return block
  const content: RichTextNode[] = []
  for (const node of block.content.map(withPlainSigns)) {
    const [sign = '', mark] = MARKERS.find(([, mark]) => mark === node.marks?.[0]?.type) ?? []
    const last = content.at(-1)
    const isProduct = mark === 'italic' && /\d$/.test(last?.text ?? '') && /^\d/.test(node.text ?? '')
    const isPlain = isProduct || (mark !== 'code' && /^\s|\s$/.test(node.text ?? ''))
    const plain = isPlain ? { type: 'text', text: sign + node.text + sign } : node
    // The editor has no two texts without marks beside each other.
    if (last?.text && plain.text && !last.marks && !plain.marks)
      content.splice(-1, 1, { ...last, text: last.text + plain.text })
    else content.push(plain)
  }
  return { ...block, content }
}
