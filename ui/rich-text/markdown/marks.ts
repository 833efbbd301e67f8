// Converts each mark of the editor to Markdown and back.
import type { Nodes, PhrasingContent } from 'mdast'
import { textOf } from '../../../base/values'
import type { MarkType } from '../kinds'
import type { Attributes, MarkConversion } from './conversion'

/**
 * The order of the entries counts: reading tries them from the top and takes the first that
 * returns an object. An empty object is a match for a mark without attributes, while undefined
 * passes the node on.
 */
export const markConversions: Record<MarkType, MarkConversion> = {
  bold: { toMarkdown: (children) => emphasize('strong', children), fromMarkdown: { strong: () => ({}) } },
  italic: {
    toMarkdown: (children) => emphasize('emphasis', children),
    fromMarkdown: { emphasis: () => ({}) },
  },
  strike: { toMarkdown: (children) => emphasize('delete', children), fromMarkdown: { delete: () => ({}) } },
  underline: asElement('u'),
  subscript: asElement('sub'),
  superscript: asElement('sup'),

  highlight: {
    // Text between equals signs reaches the reader as a mark element, so both spellings are read,
    // and both are written with signs.
    toMarkdown: (children) => between('text', '==', children, '=='),
    fromMarkdown: asElement('mark').fromMarkdown,
  },

  code: {
    isLiteral: true,
    toMarkdown: (children) => [{ type: 'inlineCode', value: sourceOf(children) }],
    fromMarkdown: { inlineCode: () => ({}) },
  },

  link: {
    toMarkdown: (children, { href, title }) => [
      { type: 'link', url: textOf(href), title: textOf(title), children } as PhrasingContent,
    ],
    fromMarkdown: {
      link: ({ url, title }) => ({ href: url, ...(title && { title }) }),
      // The mark takes over the address of the definition, so a reference is written again as a
      // link with its own address.
      linkReference: (node, read) => {
        const address = read.addressOf(node)
        return address && { href: address.url, ...(address.title && { title: address.title }) }
      },
    },
  },

  textStyle: {
    toMarkdown: (children, attrs) => {
      const [name, property] = STYLES.find(([name]) => attrs[name]) ?? []
      if (!name) return children
      return between('html', `<span style="${property}: ${attrs[name]}">`, children, '</span>')
    },
    fromMarkdown: { element: ({ opening }) => readStyle(opening.value) },
  },

  /** Markdown that the editor has no mark for, such as other HTML and footnotes. It is shown and written as in the file. */
  rawMarkdown: {
    isLiteral: true,
    toMarkdown: (children) => [{ type: 'html', value: sourceOf(children) }],
    fromMarkdown: { html: () => ({}) },
  },
}

/** If a text has several of these styles, only the first one is written. */
const STYLES = [
  ['color', 'color'],
  ['fontSize', 'font-size'],
  ['fontFamily', 'font-family'],
] as const

function readStyle(opening: string): Attributes | undefined {
  // The whole tag has to match, with a single property. A semicolon or quote in the value, or a
  // second attribute, makes the result undefined, and the span is kept as source text.
  const [, property, value] =
    /^<span style="(color|font-size|font-family): ([\w #%,.()-]+)">$/.exec(opening) ?? []
  const [name] = STYLES.find((style) => style[1] === property) ?? []
  return name && { [name]: value }
}

/**
 * Reads only the bare tag: with any attribute the opening differs, and the element is not taken
 * for this mark.
 */
function asElement(name: string): MarkConversion {
  return {
    toMarkdown: (children) => between('html', `<${name}>`, children, `</${name}>`),
    fromMarkdown: { element: ({ opening }) => (opening.value === `<${name}>` ? {} : undefined) },
  }
}

const between = (
  type: 'html' | 'text',
  start: string,
  children: PhrasingContent[],
  end: string,
): PhrasingContent[] => [{ type, value: start }, ...children, { type, value: end }]

/** Moves spaces at the edges outside, since a closing sign behind a space would be read as an opening one. */
function emphasize(type: 'strong' | 'emphasis' | 'delete', children: PhrasingContent[]): PhrasingContent[] {
  const first = children[0]
  const last = children.at(-1)
  const [before = ''] = first?.type === 'text' ? (/^\s+/.exec(first.value) ?? []) : []
  // A blank first child moves out whole and the rest is tried again. If nothing else is left, no
  // signs are written at all.
  if (first?.type === 'text' && before === first.value)
    return [first, ...(children.length > 1 ? emphasize(type, children.slice(1)) : [])]
  const [after = ''] = last?.type === 'text' ? (/\s+$/.exec(last.value) ?? []) : []
  // A lone blank child has already returned above, so at least one child remains for the call.
  if (last?.type === 'text' && after === last.value) return [...emphasize(type, children.slice(0, -1)), last]
  const inner = children.map((child) => {
    if (child.type !== 'text') return child
    // With a single child both cuts apply to it: " a " has one space on each side, so slice(1, 2)
    // leaves "a".
    const start = child === first ? before.length : 0
    return {
      ...child,
      value: child.value.slice(start, child === last ? child.value.length - after.length : undefined),
    }
  })
  return [...buildBlank(before), { type, children: inner }, ...buildBlank(after)]
}

const buildBlank = (value: string): PhrasingContent[] => (value ? [{ type: 'text', value }] : [])

/**
 * Breaks become newlines again, since reading puts a hard break between the lines of literal
 * source. Other nodes without a value add nothing.
 */
const sourceOf = (nodes: Nodes[]): string =>
  nodes.map((node) => (node.type === 'break' ? '\n' : 'value' in node ? node.value : '')).join('')
