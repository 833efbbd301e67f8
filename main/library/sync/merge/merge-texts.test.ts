/*
 * Checks the merge of rich texts with short strings: `parse` turns them into node trees,
 * `mergeTexts` joins these, and `print` turns the result back into a string. Ids and attributes
 * don't appear in the printed form, so the tests of headings and pictures build their trees by
 * hand and compare them whole. One test plays two editors that save the same text in turn, and the
 * last ones get their base from `commonText`.
 */
import { expect, test } from 'vitest'
import { commonText, mergeTexts, type TextNode } from './merge-texts'

/** Each line is a paragraph, a title with "#", or an item of a list with "-". A cell of the table ends with "|". */
function parse(text: string): TextNode {
  // An empty line becomes a paragraph without `content`, which is how `mergeTexts` recognizes one
  // that both sides may fill. The "#" stays in the words, so `print` needs no case for titles.
  const paragraph = (words: string) => ({
    type: words.startsWith('#') ? 'titleHeading' : 'paragraph',
    ...(words && { content: [{ type: 'text', text: words }] }),
  })
  const content: TextNode[] = []
  for (const line of text.split('\n')) {
    const isItem = line.startsWith('-')
    const isRow = line.endsWith('|')
    if (!isItem && !isRow) content.push(paragraph(line))
    else {
      const [outer, inner] = isItem ? ['bulletList', 'listItem'] : ['table', 'tableRow']
      // The part after the last "|" is empty and no cell: `a|b|` splits into "a", "b" and "",
      // which leaves two cells.
      const cells = line.split('|').slice(0, -1)
      const row = isItem
        ? [paragraph(line.slice(1))]
        : cells.map((cell) => ({ type: 'tableCell', content: [paragraph(cell)] }))
      // Neighbouring lines of the same kind share one list or table; a line of another kind
      // between them starts a new one.
      const last = content.at(-1)
      const block = { type: inner, content: row }
      if (last?.type === outer) last.content?.push(block)
      else content.push({ type: outer, content: [block] })
    }
  }
  return { type: 'doc', content }
}

/**
 * Several paragraphs in one item or cell are joined by "/", so an unexpected extra one shows up in
 * the comparison.
 */
function print({ type, text, content = [] }: TextNode): string {
  if (text) return text
  if (type === 'tableCell') return `${content.map(print).join('/')}|`
  if (type === 'listItem') return `-${content.map(print).join('/')}`
  const isLine = type === 'paragraph' || type === 'tableRow'
  return content.map(print).join(isLine ? '' : '\n')
}

/** Gives the blocks ids, like an editor that has opened the text. */
function withIds(node: TextNode, prefix: string): TextNode {
  return {
    ...node,
    attrs: { id: prefix, textAlign: null },
    content: node.content?.map((child, index) => (child.text ? child : withIds(child, `${prefix}.${index}`))),
  }
}

/**
 * The columns are name, base, local, remote, expected text and, for a conflict, the two versions
 * given to `choose`. "a1" is a single word that shares nothing with "a", so such blocks are
 * matched by their position, but "b 1" is found by its word "b". Where both add a paragraph after
 * "a", the remote one comes first, because it is inserted right behind their common neighbour.
 */
const cases: [string, string, string, string, string, string[]?][] = [
  ['neighbouring paragraphs', 'a\nb', 'a1\nb', 'a\nb2', 'a1\nb2'],
  ['a paragraph beside a new one', 'a\nb', 'a1\nnew\nb', 'a\nb2', 'a1\nnew\nb2'],
  ['new paragraphs in one place', 'a', 'a\nhere', 'a\nthere', 'a\nthere\nhere'],
  ['new paragraphs at the beginning', 'a', 'here\na', 'there\na', 'there\nhere\na'],
  ['an empty line', 'a\n', 'a\nhere', 'a\nthere', 'a\nthere\nhere'],
  ['a paragraph that one has removed', 'a\nb\nc', 'a\nc', 'a\nb\nc2', 'a\nc2'],
  ['a paragraph that one has removed and the other changed', 'a\nb\nc', 'a\nc', 'a\nb2\nc', 'a\nb2\nc'],
  ['the same new paragraph', 'a\nb', 'a\nnew\nb1', 'a\nnew\nb', 'a\nnew\nb1'],
  ['the same paragraph', 'a\nb', 'a1\nb', 'a2\nb2', 'a1\nb2', ['a1', 'a2']],
  [
    'the same paragraph between empty lines',
    '\nb\n\nc',
    'a\nb 1\n\nc',
    '\nb 2\n\nc',
    'a\nb 1\n\nc',
    ['b 1', 'b 2'],
  ],
  ['a title, and a new paragraph below it', '#a\nb', '#a1\nnew\nb', '#a2\nb', '#a1\nnew\nb', ['#a1', '#a2']],
  ['items of a list', 'a\n-b\n-c', 'a\n-b1\n-c', 'a\n-b\n-c2\n-d', 'a\n-b1\n-c2\n-d'],
  ['a list of which each has removed a part', '-a\n-b', '-a', '-b', '-a', ['-a', '-b']],
  ['cells of a table', 'a|b|\nc|d|', 'a1|b|\nc|d|', 'a|b2|\nc|d|\ne|f|', 'a1|b2|\nc|d|\ne|f|'],
  [
    'a list below a changed and a new paragraph',
    'a\n-b\n-c',
    'a1 a\nd\n-b\n-c 1',
    'a\n-b 2\n-c',
    'a1 a\nd\n-b 2\n-c 1',
  ],
  ['a cell of a table with a new column', 'a|\nb|', 'a|1|\nb|2|', 'a|\nb3|', 'a|1|\nb3|2|'],
  [
    'a table with a new column and a new row',
    'a|\nb|',
    'a|1|\nb|2|',
    'a|\nb|\nc|',
    'a|1|\nb|2|',
    ['a|1|\nb|2|', 'a|\nb|\nc|'],
  ],
]

test.each(cases)('%s', (_, base, local, remote, expected, conflict) => {
  const conflicts: string[] = []
  const choose = (here: TextNode, there: TextNode) => {
    conflicts.push(print(here), print(there))
    return here
  }
  // Only the local side gets ids and an empty `textAlign`, which must not count as changes.
  const versions = { base: parse(base), local: withIds(parse(local), 'here'), remote: parse(remote) }
  expect(print(mergeTexts(versions, choose))).toBe(expected)
  // Without a conflict the list has to be empty, so a needless call of `choose` fails even if the
  // text is right.
  expect(conflicts).toEqual(conflict ?? [])
})

test('what two people write in the same empty line stays, in whichever order they save', () => {
  const withBlockIds = (lines: string[], ids: string[]): TextNode => ({
    type: 'doc',
    content: parse(lines.join('\n')).content?.map((block, index) => ({
      ...block,
      attrs: { id: ids[index] },
    })),
  })
  // Each bit of `order` tells who saves: 5 is 101 in binary, so "a" makes the saves 0 and 2, and
  // "b" the other four.
  for (let order = 0; order < 2 ** 6; order++) {
    let disk = withBlockIds(['title', ''], ['title', 'line'])
    // What each editor has loaded last is the base of its next save. The other one may have saved
    // since then, so `disk` can be ahead of it.
    const loaded = { a: disk, b: disk }
    const typed = { a: '', b: '' }
    for (let save = 0; save < 6; save++) {
      const name = (order >> save) & 1 ? 'a' : 'b'
      const base = loaded[name]
      const lines = print(base).split('\n')
      // Before the first save of an editor this finds the empty line, and later the paragraph with
      // all that its user has typed.
      const own = lines.indexOf(typed[name])
      typed[name] += `${name}${save} `
      // Each editor keeps the id of the line for the paragraph of its own user, and gives other paragraphs new ids.
      const ids = lines.map((_, index) => (index === own ? 'line' : `${name}${index}`))
      // Once both have written, the id "line" can stand for different paragraphs in `local` and
      // `disk`, so ids alone don't tell which one is meant.
      const local = withBlockIds(lines.with(own, typed[name]), ids)
      disk = mergeTexts({ base, local, remote: disk }, (here) => here)
      loaded[name] = disk
    }
    // In the orders 0 and 63 one editor never saves, and its empty string is no paragraph.
    const written = Object.values(typed).filter(Boolean)
    expect(print(disk).split('\n').slice(1).sort()).toEqual(written.sort())
  }
})

test('a heading gets its new level from one side and its new words from the other', () => {
  const heading = (level: number, text: string) => ({
    type: 'doc',
    content: [{ type: 'heading', attrs: { level }, content: [{ type: 'text', text }] }],
  })
  const choose = (here: TextNode) => here
  const [levelled, worded] = [heading(2, 'a'), heading(1, 'a b')]
  // `choose` would return a heading that lacks either the new level or the new words, so the
  // expected one can only come from a merge of attributes and content apart.
  for (const [local, remote] of [
    [levelled, worded],
    [worded, levelled],
  ] as const)
    expect(mergeTexts({ base: heading(1, 'a'), local, remote }, choose)).toEqual(heading(2, 'a b'))
})

test('of a picture that both sides have replaced, one version is chosen', () => {
  const picture = (absolutePath: string) => ({
    type: 'doc',
    content: [{ type: 'imageUpload', attrs: { absolutePath } }],
  })
  // Neither side has kept the attributes of the base, so the block can't be divided. Choosing the
  // remote one shows that the answer of `choose` is used.
  const versions = { base: picture('a'), local: picture('b'), remote: picture('c') }
  expect(mergeTexts(versions, (_, there) => there)).toEqual(picture('c'))
})

// "b 1" and "b 2" each lack a word of the other, so `commonText` leaves the paragraph out, and
// both stay as new ones. A title is kept in the base even with other words: "#a" is no longer than
// "#c", so the local one counts as the earlier version and the remote one as its change.
test.each([
  ['unchanged on one side', 'a\nb', 'a 1\nb\nc', 'a 1\nb\nc'],
  ['with more words in different paragraphs', '#a\nb 1\nc\n-d', '#a\nb\nc 2\n-d 2', '#a\nb 1\nc 2\n-d 2'],
  ['with other words in the same paragraph', 'a\nb 1\nc', 'a\nb 2\nc', 'a\nb 2\nb 1\nc'],
  ['with a new title on one side', '#a\nb', '#c\nb 1', '#c\nb 1'],
])('a text without a known earlier version, %s', (_, here, there, expected) => {
  const [local, remote] = [parse(here), withIds(parse(there), 'there')]
  // Any call of `choose` would put a "?" into the result.
  expect(print(mergeTexts({ base: commonText(local, remote), local, remote }, () => parse('?')))).toBe(
    expected,
  )
})
