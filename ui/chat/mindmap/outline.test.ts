/*
 * Checks the path from an answer to a mind map: finding the fences, cutting the answer into parts,
 * bringing an outline into form and building the tree. Tables of named cases cover detection,
 * normalizing and splitting, while the tests of the order of parts and of the tree each follow one
 * longer text.
 */
import { expect, test } from 'vitest'
import {
  looksLikeMindMapMarkdown,
  normalizeMindMapMarkdown,
  partitionMindMapMarkdown,
  splitMindMapNarrative,
} from './outline'
import { type MindMapNode, toTree } from './tree'

const fence = (label: string, body: string) => `\`\`\`${label}\n${body}\n\`\`\``
/**
 * The smallest kind of outline that counts: one `#`, two `##`, and `### Krill` as the leaf. The
 * single item `- fin` would not do, since items count as leaves only from two on.
 */
const outline = '# Whale\n## Body\n- fin\n## Food\n### Krill'

// The case with one branch has two items and so enough leaves. It fails only because it has one
// `##` where two are needed.
test.each([
  ['a labelled fence', fence('mindmap', 'anything'), true],
  ['a label in capitals', fence('MAP', 'anything'), true],
  ['Markdown that is a tree', fence('md', outline), true],
  ['a second such fence', `${fence('md', 'a')}\n${fence('markdown', outline)}`, true],
  ['one branch only', fence('md', '# Whale\n## Body\n- fin\n- tail'), false],
  ['an outline that is no code', outline, false],
  ['other code', fence('js', outline), false],
])('a mind map or not: %s', (_name, text, isMindMap) => {
  expect(looksLikeMindMapMarkdown(text)).toBe(isMindMap)
})

test('text, code and mind maps of an answer keep their order', () => {
  // This fence has neither a mind map label nor an outline, so it stays inside the text around it.
  const code = fence('js', 'let a')
  const text = `Before\n${fence('mindmap', 'A')}\nBetween ${code}\n${fence('markmap', 'B')}\nAfter`
  expect(partitionMindMapMarkdown(text)).toEqual([
    { kind: 'markdown', body: 'Before' },
    { kind: 'mindmap', body: 'A' },
    { kind: 'markdown', body: `Between ${code}` },
    { kind: 'mindmap', body: 'B' },
    { kind: 'markdown', body: 'After' },
  ])
})

test.each([
  ['words before the first heading', 'Here it is\n# Whale\nlives long', '# Whale\n- lives long'],
  ['words without any heading', 'A line', '- A line'],
  ['an item with two sentences', '  - One! Two', '  - One\n  - Two'],
])('an outline is brought into form: %s', (_name, text, expected) => {
  // The result is trimmed as a whole, so the first line loses its indentation and the second keeps
  // it.
  expect(normalizeMindMapMarkdown(text)).toBe(expected.trim())
})

// The Latin line has 82 characters, over the limit of 72. The Chinese one has only 41, but its
// limit is 32. Full stops are no marks to split at.
test.each([
  ['a short question', 'Why?', ['Why']],
  ['full stops', 'A. B.', ['A. B.']],
  ['long, without marks', 'x'.repeat(100), ['x'.repeat(100)]],
  ['long, with commas', `${'x'.repeat(40)}, ${'y'.repeat(40)}`, ['x'.repeat(40), 'y'.repeat(40)]],
  ['Chinese is long earlier', `${'鲸'.repeat(20)}，${'鱼'.repeat(20)}`, ['鲸'.repeat(20), '鱼'.repeat(20)]],
])('long texts become several nodes: %s', (_name, text, segments) => {
  expect(splitMindMapNarrative(text)).toEqual(segments)
})

test('headings and items become a tree in which nothing can run or load', () => {
  const flat = ({ content, children }: MindMapNode): unknown[] => [content, ...children.map(flat)]
  // The `<` of the title must come out escaped, while the tags for bold and code, added after
  // escaping, stay real.
  const text = '# A <img src=x onerror=alert(1)>\n## **B**\n- c\n  - d\n- ![e](https://f.invalid/)\n## `G`'
  expect(flat(toTree(text) as MindMapNode)).toEqual([
    'A &#60;img src=x onerror=alert(1)&#62;',
    ['<strong>B</strong>', ['c', ['d']], ['e']],
    ['<code>G</code>'],
  ])
  // Two topics keep the root without text, so both are its children.
  expect(toTree('- a\n- b')?.children).toHaveLength(2)
  expect(toTree(' ')).toBeUndefined()
})
