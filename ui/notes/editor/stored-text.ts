import type { RichTextNode } from '../../rich-text'

/** Removes empty text nodes, which older versions have stored and which the editor refuses. */
export const withoutEmptyTexts = (node: RichTextNode): RichTextNode =>
  node.content
    ? {
        ...node,
        content: node.content.filter((one) => one.type !== 'text' || one.text).map(withoutEmptyTexts),
      }
    : node
