import type { RichTextNode } from '../../rich-text'

/** Texts without characters were stored once, and the editor refuses them. */
export const withoutEmptyTexts = (node: RichTextNode): RichTextNode =>
  node.content
    ? {
        ...node,
        content: node.content.filter((one) => one.type !== 'text' || one.text).map(withoutEmptyTexts),
      }
    : node
