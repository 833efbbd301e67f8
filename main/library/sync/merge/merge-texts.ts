// Merges a text of the rich-text editor that two people have changed. Its blocks, such as paragraphs, items of lists and
// cells of tables, are merged one by one. Only of a block that both have changed one version gives way.
import { isEqual, once, pickBy, uniqBy } from 'es-toolkit'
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
      // One side may have changed only the attributes, such as the level of a heading, and the other one only the words.
      const isDivisible =
        before?.type === here.type &&
        here.type === there.type &&
        (CONTAINERS.includes(here.type) ||
          ([here, there].some(({ content }) => areSameNodes(content, before.content)) &&
            [here, there].some((node) => isEqual(attributesOf(node), attributesOf(before)))))
      return [
        isDivisible ? mergeTexts({ base: before, local: here, remote: there }, choose) : choose(here, there),
      ]
    },
  })
  // The editor refuses an empty list, and an item that doesn't begin with a paragraph.
  if (content[0]?.type !== local.content?.[0]?.type || hasUnequalRows(content)) return choose(local, remote)
  const { content: _, ...frame } = isEqual(attributesOf(local), attributesOf(base)) ? remote : local
  return { ...frame, content }
}

/**
 * Returns the blocks that both versions have, for a text whose earlier version is not known. Of a block to which one side has
 * only added words, it contains the shorter version.
 */
export const commonText = (local: TextNode, remote: TextNode): TextNode => {
  const theirs = keyBlocks(local, remote)
  const content = blocksOf(local).flatMap((here, index) => {
    const there = theirs.get(`${index}`)
    if (there?.type !== here.type) return []
    if (CONTAINERS.includes(here.type)) return [commonText(here, there)]
    const [shorter, longer] = textIn(here).length > textIn(there).length ? [there, here] : [here, there]
    const isTitle = here.type === 'titleHeading' // A text has only one.
    return isTitle || isSameNode(here, there) || hasWordsOf(longer, shorter) ? [shorter] : []
  })
  return { ...local, content }
}

/** Returns whether a block has all words of the other one in their order. */
function hasWordsOf(block: TextNode, other: TextNode): boolean {
  const words = wordsIn(other)
  let found = 0
  for (const word of wordsIn(block)) if (word === words[found]) found++
  return words.length > 0 && found === words.length
}

const blocksOf = ({ content = [] }: TextNode) => content

/** Tables get such holes when one side has added a column and the other one a row. */
const hasUnequalRows = (blocks: TextNode[]) =>
  uniqBy(
    blocks.filter(({ type }) => type === 'tableRow'),
    (row) => blocksOf(row).length,
  ).length > 1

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
  const present = toWorded(version)
  // Ids come last, because editors that receive the same new paragraphs give them different ids.
  const gaps = [{ start: 0, earlier: toWorded(base), present }]
    .flatMap((gap) => matchBlocks(gap, haveSameWordsAndPlace))
    .flatMap((gap) => (isLong(gap) ? gap : matchBlocks(gap, haveSharedWords)))
    .flatMap((gap) => matchBlocks(gap, haveSameWords))
    .flatMap((gap) => matchBlocks(gap, haveSameId))
  for (const gap of gaps) keyUnmatched(gap)

  const keyed = new Map<string, TextNode>()
  for (let { key, block } of present) {
    while (keyed.has(key)) key += ' again' // Several new blocks, such as empty lines, can have the same words.
    keyed.set(key, block)
  }
  return keyed
}

/** Neighbouring blocks that are not matched yet. `start` is the index of the first earlier one in `base`. */
interface Gap {
  start: number
  earlier: WordedBlock[]
  present: WordedBlock[]
}

/** Comparing the words of two blocks takes some microseconds, and the host can do nothing else meanwhile. */
const isLong = ({ earlier, present }: Gap) => earlier.length * present.length > 10_000

/** Sets the keys of the blocks that are the same ones as before. Returns the gaps between them. */
function matchBlocks({ start, earlier, present }: Gap, isSame: Comparison): Gap[] {
  let gap: Gap = { start, earlier: [], present: [] }
  const gaps = [gap]
  let index = start
  for (const part of listDifferences(earlier, present, isSame)) {
    if (part.added) {
      gap.present.push(...part.value)
      continue
    }
    if (part.removed) gap.earlier.push(...part.value)
    else {
      for (const [offset, worded] of part.value.entries()) worded.key = `${index + offset}`
      gap = { start: index + part.count, earlier: [], present: [] }
      gaps.push(gap)
    }
    index += part.count
  }
  return gaps
}

function keyUnmatched({ start, earlier, present }: Gap) {
  for (const [position, worded] of present.entries()) {
    // As many blocks as before are the same ones, rewritten. A text has only one title, which comes first.
    const isTitle = [worded, earlier[position]].every((one) => one?.block.type === 'titleHeading')
    const isRewritten = isTitle || present.length === earlier.length
    worded.key = isRewritten ? `${start + position}` : `after ${start}: ${worded.words}`
  }
}

type Comparison = (one: WordedBlock, other: WordedBlock) => boolean

interface WordedBlock {
  block: TextNode
  words: string
  /** The words of the block before, if this one has no text. */
  place: string
  key: string
  getVocabulary(): ReadonlySet<string>
}

function toWorded(node: TextNode): WordedBlock[] {
  let before = ''
  return blocksOf(node).map((block) => {
    const text = textIn(block)
    const words = `${block.type} ${text || JSON.stringify(attributesOf(block))}`
    const place = text ? '' : before
    before = words
    return { block, words, place, key: '', getVocabulary: once(() => new Set(wordsIn(block))) }
  })
}

const textIn = (node: TextNode): string => node.text ?? blocksOf(node).map(textIn).join('')

/** Chinese and Japanese have no spaces, so each of their characters counts as a word. */
const WORDS = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]|[\p{L}\p{N}]+/gu

const wordsIn = (node: TextNode): string[] => node.text?.match(WORDS) ?? blocksOf(node).flatMap(wordsIn)

const haveSameWords: Comparison = (one, other) => one.words === other.words

/** All empty lines are alike. One that is taken for another parts a changed paragraph from its earlier version. */
const haveSameWordsAndPlace: Comparison = (one, other) =>
  haveSameWords(one, other) && one.place === other.place

const haveSameId: Comparison = ({ block: { attrs } }, other) =>
  Boolean(attrs?.id) && attrs?.id === other.block.attrs?.id

/** Returns whether one of the blocks has at least half of the words of the other. */
function haveSharedWords(one: WordedBlock, other: WordedBlock): boolean {
  if (one.block.type !== other.block.type) return false
  const [some, others] = [one.getVocabulary(), other.getVocabulary()]
  const sharedCount = [...some].filter((word) => others.has(word)).length
  return sharedCount > 0 && sharedCount * 2 >= Math.min(some.size, others.size)
}
