// Merges a text of the rich-text editor that two people have changed. Its blocks, such as paragraphs, items of lists and
// cells of tables, are merged one by one. Only of a block that both have changed one version gives way.
import { isEqual, pickBy } from 'es-toolkit'
import { listDifferences } from '../../../../base/list-differences'
import { isRecord } from '../../../../base/values'
import { mergeKeyed } from './merge-keyed'

export interface TextNode {
  type: string
  attrs?: Record<string, unknown>
  content?: TextNode[]
  text?: string
  marks?: TextNode[]
}

/** Both sides descend from `base`. */
interface TextVersions {
  base: TextNode
  local: TextNode
  remote: TextNode
}

/** Nodes that consist of blocks. */
const CONTAINERS = [
  ...['bulletList', 'orderedList', 'listItem', 'taskList', 'taskItem'],
  ...['blockquote', 'details', 'detailsContent'],
  ...['table', 'tableRow', 'tableCell', 'tableHeader'],
]

/** Other programs write into the library too, so any part of a text may be missing. */
export const isText = (value: unknown): value is TextNode =>
  isNode(value) && value.type === 'doc' && value.content !== undefined

const isNode = (value: unknown): value is TextNode =>
  isRecord(value) &&
  (value.attrs === undefined || isRecord(value.attrs)) &&
  [value.content, value.marks].every(
    (nodes) => nodes === undefined || (Array.isArray(nodes) && nodes.every(isNode)),
  )

/** `choose` returns one of the versions of a block that both sides have changed. */
export function mergeTexts(
  { base, local, remote }: TextVersions,
  choose: (local: TextNode, remote: TextNode) => TextNode,
): TextNode {
  const keyed = {
    base: new Map(blocksOf(base).map((block, index) => [`${index}`, block])),
    local: keyBlocks(base, local),
    remote: keyBlocks(base, remote),
  }
  const content = mergeKeyed<TextNode>(keyed, {
    isSame: isSameNode,
    resolve(here, there, before) {
      if (before?.type === 'paragraph' && !before.content?.length) return [there, here] // Each has filled an empty line.
      const isDivisible = before && CONTAINERS.includes(before.type) && haveSameShape(before, here, there)
      return [
        isDivisible ? mergeTexts({ base: before, local: here, remote: there }, choose) : choose(here, there),
      ]
    },
  })
  // The editor refuses an empty list, and an item that doesn't begin with a paragraph.
  if (content[0]?.type !== local.content?.[0]?.type) return choose(local, remote)
  const { content: _, ...frame } = isEqual(attributesOf(local), attributesOf(base)) ? remote : local
  return { ...frame, content }
}

const blocksOf = ({ content = [] }: TextNode) => content

/** Returns false for a table that has got or lost columns, because rows of different lengths would leave holes in it. */
function haveSameShape(...versions: TextNode[]): boolean {
  const lengths = versions.flatMap((node) =>
    node.type === 'table' ? blocksOf(node).map((row) => blocksOf(row).length) : [],
  )
  return new Set(lengths).size <= 1 && versions.every(({ type }) => type === versions[0]?.type)
}

const isSameNode = (one: TextNode, other: TextNode): boolean =>
  one.type === other.type &&
  one.text === other.text &&
  (one.attrs === other.attrs || isEqual(attributesOf(one), attributesOf(other))) && // Texts have none.
  areSameNodes(one.marks, other.marks) &&
  areSameNodes(one.content, other.content)

const areSameNodes = (some: TextNode[] = [], others: TextNode[] = []) =>
  some.length === others.length && some.every((node, index) => isSameNode(node, others[index] as TextNode))

/** Each editor gives blocks ids of its own, and adds attributes without a value. */
const attributesOf = ({ attrs = {} }: TextNode) =>
  pickBy(attrs, (value, name) => value !== null && name !== 'id' && name !== 'data-toc-id')

/**
 * Gives each block the index of its earlier version in `base` as its key. The key of a new block tells its place and its
 * words, because both sides may have received it from elsewhere.
 */
function keyBlocks(base: TextNode, version: TextNode): Map<string, TextNode> {
  const keyed = new Map<string, TextNode>()
  let index = 0 // The next block of `base`.
  let removedCount = 0
  let added: WordedBlock[] = []
  const keyAdded = () => {
    const start = index - removedCount
    for (const [position, { block, words }] of added.entries()) {
      // As many blocks as before are the same ones, rewritten. A text has only one title, which comes first.
      const isRewritten = added.length === removedCount || block.type === 'titleHeading'
      let key = isRewritten ? `${start + position}` : `after ${start}: ${words}`
      while (keyed.has(key)) key += ' again'
      keyed.set(key, block)
    }
    removedCount = 0
    added = []
  }
  for (const part of listDifferences(
    blocksOf(base).map(toWorded),
    blocksOf(version).map(toWorded),
    isSameBlock,
  )) {
    if (part.added) {
      added.push(...part.value)
      continue
    }
    if (part.removed) removedCount += part.count
    else {
      keyAdded()
      for (const [offset, { block }] of part.value.entries()) keyed.set(`${index + offset}`, block)
    }
    index += part.count
  }
  keyAdded()
  return keyed
}

interface WordedBlock {
  block: TextNode
  words: string
}

const toWorded = (block: TextNode): WordedBlock => ({
  block,
  words: `${block.type} ${textIn(block) || JSON.stringify(attributesOf(block))}`,
})

const textIn = (node: TextNode): string => node.text ?? blocksOf(node).map(textIn).join('')

const isSameBlock = (one: WordedBlock, other: WordedBlock) =>
  one.words === other.words || (Boolean(one.block.attrs?.id) && one.block.attrs?.id === other.block.attrs?.id)
