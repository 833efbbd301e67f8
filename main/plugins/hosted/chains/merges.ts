// Merges two partial summaries or mind maps by the similarity of their headings and words.
// Only tests use this module so far.
import { intersection, uniq } from 'es-toolkit'

const MAX_FILLER_WORD_CHARS = 3
const SIMILAR_HEADING_SHARE = 0.5
/**
 * Both similarity limits are exclusive. Two texts that share four of five distinct long words
 * reach 0.8, which makes them the same statement but not the same line.
 */
const SAME_STATEMENT_SIMILARITY = 0.7
const SAME_LINE_SIMILARITY = 0.8

const BULLET = /^[-*] /
const TITLE_LINE = /^#[ \t]+\S.*$/m
/**
 * The lookahead consumes nothing, so a split leaves each heading at the start of its part. `###`
 * does not match and stays in the text of its section.
 */
const SECTION_START = /^(?=##[ \t]+\S)/m

/** Returns how many of their longer words two texts have in common, from 0 to 1. */
export function calculateTextSimilarity(a: string, b: string): number {
  const wordsA = uniq(longWords(a))
  const wordsB = uniq(longWords(b))
  const common = intersection(wordsA, wordsB).length
  // Shared words are divided by all distinct words: "whales dive deep" and "whales sing" give 1 /
  // (3 + 2 - 1) = 0.25. The `common &&` returns 0 where two texts without long words would give 0
  // / 0.
  return common && common / (wordsA.length + wordsB.length - common)
}

export function isSimilarHeading(a: string, b: string): boolean {
  if (headingText(a) === headingText(b)) return true
  const wordsA = longWords(headingText(a))
  const wordsB = longWords(headingText(b))
  const shorter = Math.min(wordsA.length, wordsB.length)
  // Dividing by the shorter heading lets "Feeding habits" match "Feeding habits of whales" with 2
  // / 2. Without the check for zero, headings of short words would divide by zero.
  return shorter > 0 && intersection(wordsA, wordsB).length / shorter > SIMILAR_HEADING_SHARE
}

/**
 * Prose and bullets are compared separately, and all bullets end up in one block behind the
 * paragraphs.
 */
export function mergeSectionContent(a: string, b: string): string {
  const paragraphs = addNew(paragraphsOf(a), paragraphsOf(b))
  const bullets = addNew(bulletsOf(a), bulletsOf(b))
  return [...paragraphs, bullets.join('\n')].filter(Boolean).join('\n\n')
}

/**
 * The title of `a` decides the method: without one, the texts are joined and repeated lines
 * dropped. With one, the title of `b` and any text before the first section of either summary are
 * left out.
 */
export function mergeSummaries(a: string, b: string): string {
  if (!a || !b) return a || b
  const title = TITLE_LINE.exec(a)?.[0]
  if (!title) return deduplicateContent(`${a}\n\n${b}`)
  const sections = sectionsOf(a)
  for (const section of sectionsOf(b)) {
    const similar = sections.find(({ heading }) => isSimilarHeading(heading, section.heading))
    // The heading of the earlier section is kept. Added sections join the list, so a later section
    // of `b` can merge into them too.
    if (similar) similar.text = mergeSectionContent(similar.text, section.text)
    else sections.push(section)
  }
  return [title, ...sections.map(({ heading, text }) => `${heading}\n${text}`)].join('\n\n')
}

/**
 * The tree is a flat list in reading order, where a node's branch runs until the next node of the
 * same or a smaller level.
 */
interface MindMapNode {
  level: number
  text: string
  content: string[]
}

/**
 * A new node is added below the node with which its parent was merged, so that every branch keeps its place in the
 * tree.
 */
export function mergeMindMapContent(a: string, b: string): string {
  const nodes = nodesOf(a)
  let ancestors: MindMapNode[] = []
  for (const node of nodesOf(b)) {
    ancestors = ancestors.filter(({ level }) => level < node.level)
    const similar = nodes.find(({ level, text }) => level === node.level && isSimilarHeading(text, node.text))
    if (similar) similar.content = addNew(similar.content, node.content)
    else nodes.splice(endOfBranch(nodes, ancestors.at(-1)), 0, node)
    // The merged node is stored instead of the one from `b`, because `endOfBranch` looks up the
    // parent by identity in `nodes`.
    ancestors.push(similar ?? node)
  }
  return nodes
    .map(({ level, text, content }) => [`${'#'.repeat(level)} ${text}`, ...content].join('\n'))
    .join('\n\n')
    .trim()
}

/**
 * Keeps the first of several similar lines. Blank lines have no words and all survive, and an
 * earlier heading never displaces a later line of text.
 */
export function deduplicateContent(text: string): string {
  const taken: string[] = []
  const repeats = (line: string) => (earlier: string) =>
    !earlier.trim().startsWith('#') && calculateTextSimilarity(earlier, line) > SAME_LINE_SIMILARITY
  for (const line of text.split('\n')) {
    if (!taken.some(repeats(line))) taken.push(line)
  }
  return taken.join('\n')
}

const longWords = (text: string): string[] =>
  text
    .toLowerCase()
    .split(/\s+/)
    .filter((word) => word.length > MAX_FILLER_WORD_CHARS)

/**
 * Section headings still carry their `##`, while mind map nodes arrive without marks.
 */
const headingText = (heading: string): string =>
  heading
    .replace(/^##\s*/, '')
    .toLowerCase()
    .trim()

/** Bullet markers don't affect the comparison, because they are too short to count as words. */
function addNew(statements: string[], more: string[]): string[] {
  // The copy leaves the caller's list unchanged. As it grows, repeats within `more` are caught as
  // well.
  const taken = [...statements]
  for (const statement of more) {
    const isKnown = taken.some((one) => calculateTextSimilarity(one, statement) > SAME_STATEMENT_SIMILARITY)
    if (!isKnown) taken.push(statement)
  }
  return taken
}

const bulletsOf = (text: string): string[] =>
  text
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => BULLET.test(line))

const paragraphsOf = (text: string): string[] =>
  text
    .split(/\n\s*\n/)
    .map((block) => block.trim())
    .filter((block) => block && !BULLET.test(block))

/**
 * Drops what precedes the first `##` heading, and sections without text.
 */
function sectionsOf(summary: string): { heading: string; text: string }[] {
  return summary
    .replace(TITLE_LINE, '')
    .split(SECTION_START)
    .filter((part) => part.search(SECTION_START) === 0)
    .map((part) => {
      const [heading = '', ...lines] = part.split('\n')
      return { heading: heading.trim(), text: lines.join('\n').trim() }
    })
    .filter(({ text }) => text)
}

/**
 * Blank lines are skipped, and lines before the first heading are lost because no node can hold
 * them yet.
 */
function nodesOf(mindMap: string): MindMapNode[] {
  const nodes: MindMapNode[] = []
  for (const line of mindMap.split('\n')) {
    const [, marks, text] = /^(#+)\s+(\S.*)/.exec(line) ?? []
    if (marks && text) nodes.push({ level: marks.length, text: text.trim(), content: [] })
    else if (line.trim()) nodes.at(-1)?.content.push(line)
  }
  return nodes
}

/**
 * Returns the index at which a new last descendant of `parent` belongs. For levels 1, 2, 2 and the
 * first level 2 node as parent, that is 2.
 */
function endOfBranch(nodes: MindMapNode[], parent?: MindMapNode): number {
  if (!parent) return nodes.length
  const start = nodes.indexOf(parent)
  const end = nodes.findIndex(({ level }, index) => index > start && level <= parent.level)
  return end < 0 ? nodes.length : end
}
