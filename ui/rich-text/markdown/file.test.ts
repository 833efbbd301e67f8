/*
 * Checks that writing an edited document back to its Markdown file leaves the rest of the source
 * untouched. The cases build a document from a source, change its nodes, and pass it to
 * `writeMarkdownFile` with the same source. The expected text is that source with at most one
 * string replaced, so reformatting anywhere else fails the test.
 */
import { expect, test } from 'vitest'
import { buildMarkdownRichTextDocument } from '../build'
import type { RichTextDocument, RichTextNode } from '../document'
import { buildRichTextFileDocument, writeMarkdownFile } from './file'

const SOURCE = `---
title: x
---
<!-- hidden -->
Title
=====

A wrapped *paragraph* of two
lines, see [there][1].
* one
* two

+ three

<!-- one
     two -->

[1]: https://a.example

***

<div align="center">
  <b>x</b>
</div>

| a|b |
|--|--|
| 1 | 2 |

***
Last \\* words
`

/** Changes the document and adds an empty last line, as the editor does. */
function edited(source: string, change: (blocks: RichTextNode[]) => void): RichTextDocument {
  // The title must equal the one passed to `writeMarkdownFile`, which leaves out a title that the
  // file lacks only if the two match.
  const { content } = buildRichTextFileDocument(source, 'Name')
  // The change works on the array in place and its return value is ignored. It runs before the
  // empty line is added, so `splice(-1, 1)` hits the file's own last block.
  change(content)
  // The extra paragraph makes the document differ from a freshly read one, so even the unedited
  // cases get past the writer's early return.
  return { type: 'doc', content: [...content, { type: 'paragraph' }] }
}
const paragraph = (text: string) => ({ type: 'paragraph', content: [{ type: 'text', text }] })

test.each([SOURCE, SOURCE.replaceAll('\n', '\r\n'), '\n\nNo title  \n- a', '', '# Only\n\n\n'])(
  'a file that nobody has edited stays as it is: %j',
  (source) => {
    expect(
      writeMarkdownFile(
        edited(source, () => {}),
        source,
        'Name',
      ),
    ).toBe(source)
  },
)

// Positions count shown blocks with the title moved to the front: 0 is the title, 1 the
// properties, 2 the wrapped paragraph, 3 the list with "one" and "two". Comments and link
// definitions have no position.
test.each([
  [
    'a new title',
    (blocks) => blocks.splice(0, 1, { ...paragraph('New'), type: 'titleHeading' }),
    'Title\n=====',
    'New\n=====',
  ],
  ['a changed line', (blocks) => blocks.splice(-1, 1, paragraph('New')), '\nLast \\* words', '\n\nNew'],
  [
    'a rule more',
    (blocks) => blocks.splice(3, 0, { type: 'horizontalRule' }),
    'lines, see [there][1].\n',
    'lines, see [there][1].\n\n---\n\n',
  ],
  [
    'a word more in a wrapped paragraph',
    (blocks) => blocks[2]?.content?.push({ type: 'text', text: ' One more.' }),
    ' [there][1].\n',
    ' [there][1]. One more.\n',
  ],
  [
    'an item more',
    (blocks) => blocks[3]?.content?.splice(1, 0, { type: 'listItem', content: [paragraph('New')] }),
    '* one\n',
    '* one\n* New\n',
  ],
  [
    'a paragraph less',
    (blocks) => blocks.splice(2, 1),
    'A wrapped *paragraph* of two\nlines, see [there][1].\n',
    '',
  ],
] satisfies [string, (blocks: RichTextNode[]) => void, string, string][])(
  '%s changes nothing else',
  (_, change, before, after) => {
    expect(writeMarkdownFile(edited(SOURCE, change), SOURCE, 'Name')).toBe(SOURCE.replace(before, after))
  },
)

test('links in bold stay as they are written, although the editor sorts marks in its own order', () => {
  const source = 'See [**here**](https://a.example) and **[there](https://b.example)**.\n\nLast\n'
  const document = edited(source, (blocks) => {
    for (const text of blocks[1]?.content ?? [])
      text.marks?.sort((one, other) => (one.type < other.type ? 1 : -1))
    // Without a real edit, the writer could return the whole source once both documents give the
    // same Markdown, and the links would not be tested.
    blocks.splice(-1, 1, paragraph('New'))
  })
  expect(writeMarkdownFile(document, source, 'Name')).toBe(source.replace('Last', 'New'))
})

/** Replaces the word "one" in the document by "two". */
const withTwo = (document: RichTextDocument) =>
  JSON.parse(JSON.stringify(document).replace(/\bone\b/, 'two')) as RichTextDocument

// Each source contains "one" exactly once, since `withTwo` and `replace` both change only the
// first match.
test.each([
  '* a\n\n      code\n* b\n\n  | c |\n  |---|\n* one',
  '1) a\n\n   > __b__\n\n2) one [c][d]\n\n[d]: e',
  '|a|*b*|\n|--|:-:|\n| c_d | one |',
  '一行目、one\n二行目 \\* 3',
  'Not \\[a](b), but one',
  'A formula $a\nb$ and one',
  '$$\\begin{a}\nx\n\\end{a}$$\n\none',
  '$$\nnot closed\n\n- one',
  '[](#anchor)\n\n# one',
])('one word changed in %j is the only change', (source) => {
  const document = withTwo(buildRichTextFileDocument(source, 'Name'))
  expect(writeMarkdownFile(document, source, 'Name')).toBe(source.replace('one', 'two'))
})

test('a file that an older version has read line by line is written as Markdown, with each definition once', () => {
  const source = `See [**here**](https://a.example/b_c "d") and ![e][1],
wrapped * for <kbd>one</kbd> and https://a.example/b_c.

1. f
   - g

[1]: h.png
`
  const document = buildMarkdownRichTextDocument(source, { mode: 'markdown-file', fallbackTitle: 'Name' })
  expect(writeMarkdownFile(withTwo(document), source, 'Name')).toBe(source.replace('one', 'two'))
})

test('a paragraph that is split at its line breaks leaves all escapes in the file', () => {
  const source = 'one\ntwo\nthree\n\n\\# no heading, \\*not* bold\n'
  // The source has no heading, so block 0 is the title "Name" and block 1 the paragraph of three
  // lines.
  const document = edited(source, (blocks) => blocks.splice(1, 1, ...['one', 'two', 'three'].map(paragraph)))
  expect(writeMarkdownFile(document, source, 'Name')).toBe(source.replace('one\ntwo\n', 'one\n\ntwo\n\n'))
})
