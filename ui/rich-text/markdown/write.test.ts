/*
 * Builds small trees of editor nodes with nesting helpers and compares the Markdown written for
 * them with exact strings. The table of cases passes one node at a time; the last test covers a
 * whole document and missing input. Spaces and line breaks in the expected strings count, so a
 * change in escaping or list layout shows up here.
 */
import { expect, test } from 'vitest'
import type { RichTextNode } from '../document'
import { convertRichTextToMarkdown } from './write'

/**
 * Marks built here carry only a type. A case that needs mark attributes replaces the marks
 * afterwards, as the one with textStyle does.
 */
const text = (text: string, ...marks: string[]): RichTextNode => ({
  type: 'text',
  text,
  marks: marks.map((type) => ({ type })),
})
/**
 * Strings in the content become text nodes without marks, and attrs is an object even when none
 * are given.
 */
const node = (type: string, content: (RichTextNode | string)[] = [], attrs?: object): RichTextNode => ({
  type,
  attrs: { ...attrs },
  content: content.map((one) => (typeof one === 'string' ? text(one) : one)),
})
const p = (...content: (RichTextNode | string)[]) => node('paragraph', content)
const li = (...content: RichTextNode[]) => node('listItem', content)

// In 'a $x +', break, '- y$' the formula starts at 2 and the break sits at 6, inside it, so the
// pieces are joined and written on one line. An unclosed '$$' after a break is escaped instead,
// because it would open a formula.
test.each([
  [node('heading', ['a']), '## a'],
  [node('codeBlock', ['x']), '```\nx\n```'],
  [node('codeBlock', ['```'], { language: 'md' }), '````md\n```\n````'],
  [
    node('bulletList', [li(p('a'), node('orderedList', [li(p('x')), li(p('y'))])), li(p('b'))]),
    '- a\n  1. x\n  2. y\n- b',
  ],
  [node('orderedList', [li(p('b'))], { start: 2 }), '2. b'],
  [node('bulletList', [li(p('a'), p('b'))]), '- a\n\n  b'],
  [
    node('taskList', [
      node('taskItem', [p('a'), node('taskList', [node('taskItem', [p('b')])])], { checked: true }),
    ]),
    '- [x] a\n  - [ ] b',
  ],
  [
    node('table', [
      node('tableRow', [node('tableCell', [p('a|b')])]),
      node('tableRow', [
        node('tableCell', [p('x', node('hardBreak'), 'y')]),
        node('tableCell', [p('1'), p('2')]),
        node('tableCell', [p()]),
      ]),
    ]),
    '| a\\|b |  |  |\n| --- | --- | --- |\n| x<br/>y | 1<br/>2 |  |',
  ],
  [node('quoteNode', [p('q')], { source: 'Book, p. 3' }), '> q\n\n> 引用来源: Book, p. 3'],
  [node('quoteNode', [p('q')]), '> q'],
  [node('imageUpload', [], { absolutePath: '\\note\\abc\\pic.png' }), '![图片](images/pic.png)'],
  [node('imageUpload'), ''],
  [node('image', [], { src: 'https://a.example/b.png', alt: 'B' }), '![B](https://a.example/b.png)'],
  [text('x', 'bold', 'italic'), '***x***'],
  [
    { ...text('x'), marks: [{ type: 'textStyle', attrs: { fontSize: '20px', color: 'red' } }] },
    '<span style="color: red">x</span>',
  ],
  [
    node('details', [node('detailsSummary', ['more']), node('detailsContent', [p('a'), p('b')])]),
    '<details>\n<summary>more</summary>\n\na\n\nb\n\n</details>',
  ],
  [
    p('See [', text('it', 'bold'), '](https://a.example/b_c), ![d](e_f.png), https://a.example/g_h and *x*'),
    'See [**it**](https://a.example/b_c), ![d](e_f.png), https://a.example/g_h and \\*x\\*',
  ],
  [p('a $$', node('hardBreak'), 'x', node('hardBreak'), '$$ b'), 'a\n\n$$\nx\n$$\n\nb'],
  [p('a', node('hardBreak'), '$$ b'), 'a  \n\\$$ b'],
  [p('a $x +', node('hardBreak'), '- y$'), 'a $x + - y$'],
  [node('heading', ['$$\nx\n$$']), '## $$ x $$'],
])('node %#', (given, expected) => {
  expect(convertRichTextToMarkdown(given)).toBe(expected)
})

test('blocks stand apart, and nothing gives nothing', () => {
  expect(convertRichTextToMarkdown(node('doc', [node('titleHeading', ['Plan']), p('a')]))).toBe('# Plan\n\na')
  // Without a document the root has no children, and the result is an empty string.
  expect(convertRichTextToMarkdown(undefined)).toBe('')
})
