/*
 * Checks that Markdown is read into the expected blocks and that these blocks are written back as
 * expected. Each row of the table is parsed once, and the resulting blocks are flattened to one
 * line for comparison with the second column. The same blocks are then converted to Markdown
 * again, without the source at hand. A row with two columns therefore demands that the source
 * survives the round trip unchanged. The rows share no state, so a new case needs only a new row.
 */
import { expect, test } from 'vitest'
import type { RichTextNode } from '../document'
import { readMarkdown } from './read'
import { convertRichTextToMarkdown } from './write'

/** Writes a node on one line: its type, the values of its attributes, its content, and texts with their marks. */
function brief({ type, attrs = {}, content = [], text, marks = [] }: RichTextNode): string {
  // Unset values are left out, so a code block whose language is null appears as codeBlock(a).
  // False is kept, which is why an open task shows as taskItem.false. The values stand in the
  // order in which the reader sets the attributes.
  const values = Object.values(attrs).filter((value) => value !== null && value !== undefined)
  // Inner marks come first, because the reader adds the mark of a parent after those of its
  // children: italic text in a link gives italic:link.c.d:a.
  const prefix = marks.map((mark) => `${[mark.type, ...Object.values(mark.attrs ?? {})].join('.')}:`).join('')
  if (type === 'text') return prefix + text
  const name = [type, ...values].join('.')
  // An empty node has no parentheses, as the paragraph that is added before a code block in a list
  // item shows. The prefix matters here too, since hard breaks in literal source carry a mark.
  return prefix + (content.length ? `${name}(${content.map(brief).join(', ')})` : name)
}

/** The third column is the Markdown that is written again, if it differs from the source. */
test.each([
  ['One paragraph\non two lines', 'paragraph(One paragraph on two lines)', 'One paragraph on two lines'],
  ['中文\n换行', 'paragraph(中文换行)', '中文换行'],
  ['one  \ntwo', 'paragraph(one, hardBreak, two)'],
  ['T\n=\n\n#x', 'heading.1(T), paragraph(#x)', '# T\n\n#x'],
  [
    '1. a\n\n   b\n   - c\n     - d\n2. e',
    'orderedList(listItem(paragraph(a), paragraph(b), bulletList(listItem(paragraph(c), bulletList(listItem(paragraph(d)))))), listItem(paragraph(e)))',
  ],
  ['- a\n\n* b', 'bulletList(listItem(paragraph(a))), bulletList(listItem(paragraph(b)))'],
  ['- [x] a\n  - [ ] b', 'taskList(taskItem.true(paragraph(a), taskList(taskItem.false(paragraph(b)))))'],
  ['- [x] a\n- b', 'bulletList(listItem(paragraph([x] a)), listItem(paragraph(b)))'],
  ['- ```\n  a\n  ```', 'bulletList(listItem(paragraph, codeBlock(a)))'],
  ['> a\n>\n> b\n>\n> > c', 'blockquote(paragraph(a), paragraph(b), blockquote(paragraph(c)))'],
  ['---', 'horizontalRule'],
  [
    '| a | b |\n| :---: | --- |\n| `x` | y<br/>z |',
    'table(tableRow(tableHeader(paragraph.center(a)), tableHeader(paragraph(b))), tableRow(tableCell(paragraph.center(code:x)), tableCell(paragraph(y, hardBreak, z))))',
  ],
  [
    '[*a* `b`](c "d") ![e](f)',
    'paragraph(italic:link.c.d:a, link.c.d: , code:link.c.d:b,  , inlineImage.f.e)',
  ],
  ['[a][b] ![c][b]\n\n[b]: d', 'paragraph(link.d:a,  , inlineImage.d.c)', '[a](d) ![c](d)'],
  ['![a](b)', 'image.b.a'],
  [
    '<u>a</u> ==b== <kbd>c</kbd> d[^1]\n\n[^1]: e',
    'paragraph(underline:a,  , highlight:b,  , rawMarkdown:<kbd>, c, rawMarkdown:</kbd>,  d, rawMarkdown:[^1]), paragraph(rawMarkdown:[^1]: e)',
  ],
  [
    '<div align="center">\n\n**a**\n\n</div>',
    'paragraph(rawMarkdown:<div align="center">), paragraph(bold:a), paragraph(rawMarkdown:</div>)',
  ],
  ['<b>a\nb</b>\n\n<!-- c -->', 'paragraph(rawMarkdown:<b>, a b, rawMarkdown:</b>)', '<b>a b</b>'],
  [
    '<p>\n  a\n</p>',
    'paragraph(rawMarkdown:<p>, rawMarkdown:hardBreak, rawMarkdown:  a, rawMarkdown:hardBreak, rawMarkdown:</p>)',
  ],
  [
    '<details>\n<summary>a &amp; b</summary>\n\nc\n\n</details>',
    'details(detailsSummary(a & b), detailsContent(paragraph(c)))',
  ],
  ['a\n\n<br />\n\nb', 'paragraph(a), paragraph(rawMarkdown:<br />), paragraph(b)'],
  ['は**「a」**は~~（b）~~は', 'paragraph(は, bold:「a」, は, strike:（b）, は)'],
  [
    '看https://a.example/b**「c」**，https://a.example查看 https://a.example/wiki/もち d',
    'paragraph(看, link.https://a.example/b:https://a.example/b, bold:「c」, ，, link.https://a.example:https://a.example, 查看 , link.https://a.example/wiki/もち:https://a.example/wiki/もち,  d)',
    '看<https://a.example/b>**「c」**，<https://a.example>查看 <https://a.example/wiki/もち> d',
  ],
  ['$$\n- a\n$$', 'paragraph($$\n- a\n$$)'],
  [
    '$$\\begin{a}\n+ b\n\\end{a}$$\n\nc',
    'paragraph($$\\begin{a}\n+ b\n\\end{a}$$), paragraph(c)',
    '$$\n\\begin{a}\n+ b\n\\end{a}\n$$\n\nc',
  ],
  ['$x^*y^*$ costs $5 *or* $6', 'paragraph($x^*y^*$ costs $5 , italic:or,  $6)'],
  [
    '\\*a\\* &lt;b> snake_case 2 * 3',
    'paragraph(*a* <b> snake_case 2 * 3)',
    '\\*a\\* \\<b> snake_case 2 \\* 3',
  ],
])('%j', (source, blocks, written = source) => {
  const read = readMarkdown(source)
  expect(read.map(brief).join(', ')).toBe(blocks)
  // Whatever the blocks don't hold is lost here, such as wrapped lines, comments and link
  // definitions. Rows with these need a third column.
  expect(convertRichTextToMarkdown(read)).toBe(written)
})
