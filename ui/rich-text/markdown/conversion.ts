// What the tables of nodes and marks say about Markdown.
import type { BlockContent, Html, Nodes, PhrasingContent } from 'mdast'
import type { RichTextNode } from '../document'

/** An HTML element with Markdown in it, which the parser knows only as two tags with something between them. */
export interface HtmlElement {
  type: 'element'
  /** The markup before the content. */
  opening: Html
  children: MarkdownNode[]
  closing: Html
}

export type MarkdownNode = Nodes | HtmlElement

/** By the types of Markdown's syntax tree. What returns undefined leaves the node to others. */
export type Readers<Result> = {
  [Type in MarkdownNode['type']]?: (
    node: Extract<MarkdownNode, { type: Type }>,
    read: MarkdownReader,
  ) => Result | undefined
}

export interface MarkdownReader {
  blocks(nodes: readonly MarkdownNode[]): RichTextNode[]
  inline(nodes: readonly MarkdownNode[]): RichTextNode[]
  /** The address to which the label of a link or picture refers. */
  addressOf(node: { identifier: string }): { url: string; title?: string | null } | undefined
}

export interface MarkdownWriter {
  /** `Block` is what the content becomes by its own entries in the table. */
  blocks<Block extends Nodes = BlockContent>(content: RichTextNode['content']): Block[]
  inline(content: RichTextNode['content']): PhrasingContent[]
  /** Joins lines with blanks, for headings and other places that can't hold a line break. */
  oneLine(content: RichTextNode['content']): PhrasingContent[]
}

export interface NodeConversion {
  /** It stands in a line of text. */
  isInline?: boolean
  toMarkdown(node: RichTextNode, write: MarkdownWriter): Nodes[]
  /** Empty for nodes that Markdown doesn't know, which come back as the node that their Markdown stands for. */
  fromMarkdown: Readers<RichTextNode>
}

export type Attributes = Record<string, unknown>

export interface MarkConversion {
  /** Markdown inside its text is not parsed, so it must be the innermost mark. */
  isLiteral?: boolean
  toMarkdown(children: PhrasingContent[], attrs: Attributes): PhrasingContent[]
  /** The attributes of the mark that all text in the node gets. */
  fromMarkdown: Readers<Attributes>
}
