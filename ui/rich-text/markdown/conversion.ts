// The types of the tables that convert nodes and marks from and to Markdown.
import type { BlockContent, Html, Nodes, PhrasingContent } from 'mdast'
import type { RichTextNode } from '../document'

/** An HTML element with Markdown inside. The parser itself returns only its two tags and the nodes between them. */
export interface HtmlElement {
  type: 'element'
  /** The markup before the content. */
  opening: Html
  children: MarkdownNode[]
  closing: Html
}

export type MarkdownNode = Nodes | HtmlElement

/** Functions by the types of Markdown's syntax tree. If one returns undefined, the next entry of the table is tried. */
export type Readers<Result> = {
  [Type in MarkdownNode['type']]?: (
    node: Extract<MarkdownNode, { type: Type }>,
    read: MarkdownReader,
  ) => Result | undefined
}

export interface MarkdownReader {
  blocks(nodes: readonly MarkdownNode[]): RichTextNode[]
  inline(nodes: readonly MarkdownNode[]): RichTextNode[]
  /** Looks up the address for a link or picture that refers to a definition. */
  addressOf(node: { identifier: string }): { url: string; title?: string | null } | undefined
}

export interface MarkdownWriter {
  /** `Block` is the type that the content's entries in the table return. */
  blocks<Block extends Nodes = BlockContent>(content: RichTextNode['content']): Block[]
  inline(content: RichTextNode['content']): PhrasingContent[]
  /** Replaces line breaks by spaces, for headings and other places that can't contain any. */
  oneLine(content: RichTextNode['content']): PhrasingContent[]
}

export interface NodeConversion {
  /** The node is part of a line of text. */
  isInline?: boolean
  toMarkdown(node: RichTextNode, write: MarkdownWriter): Nodes[]
  /** Empty for nodes that Markdown lacks. Their Markdown is read as other nodes. */
  fromMarkdown: Readers<RichTextNode>
}

export type Attributes = Record<string, unknown>

export interface MarkConversion {
  /** Markdown inside the text is not parsed, so this must be the innermost mark. */
  isLiteral?: boolean
  toMarkdown(children: PhrasingContent[], attrs: Attributes): PhrasingContent[]
  /** Returns the attributes of the mark that all text in the node gets. */
  fromMarkdown: Readers<Attributes>
}
