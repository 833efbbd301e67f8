/*
 * Checks how Markdown is read into editor blocks and marks, how a file's text becomes a document
 * with a title, and how the helpers judge table lines, Markdown-like text and blank notes. Results
 * of the parsers pass through a one-line notation first, so an expected value is a short string
 * instead of a nested tree. That notation leaves out attribute names and shows only their values.
 */
import { expect, test } from 'vitest'
import type { NoteData } from '../common/types'
import {
  buildCodeBlockNoteDocument,
  isBlankNoteData,
  isMarkdownTableSeparator,
  looksLikeMarkdownContent,
  parseInlineMarkdown,
  parseMarkdownToRichTextFragment,
  type RichTextNode,
  splitMarkdownTableRow,
} from '.'
import { buildRichTextFileDocument } from './markdown'

/** Writes a node on one line: its type, the values of its attributes, its content, and texts with their marks. */
function brief({ type, attrs, content = [], text, marks = [] }: RichTextNode): string {
  if (type === 'text') return marks.map((mark) => `${mark.type}:`).join('') + text
  // Values follow the order of the attributes, and null is printed too: a code block without a
  // language reads codeBlock.null.
  const values = Object.values(attrs ?? {}).map((value) => `.${value}`)
  return `${type}${values.join('')}(${content.map(brief).join(', ')})`
}
/**
 * Gives one string per top-level block. Without a mode, headings move one level down, so '#
 * Report' is expected as heading.2.
 */
const fragment = (markdown: string, mode?: 'note' | 'markdown-file') =>
  parseMarkdownToRichTextFragment(markdown, { mode }).map(brief)

// Seven signs give heading.6(# x): at most six are taken as the marker, the seventh stays as text,
// and the level is capped at 6. Blank lines end a list, so '2. b' after one starts a new list at
// 2. Table rows take the width of the header: a missing cell is added empty and a surplus one
// dropped.
test.each([
  ['# Report\n\nText', ['heading.2(Report)', 'paragraph(Text)']],
  ['first\r\nsecond', ['paragraph(first)', 'paragraph(second)']],
  ['####### x', ['heading.6(# x)']],
  ['## Title ##', ['heading.3(Title ##)']],
  [
    '- a * b * c ** d ** e\n- *f* ` g `',
    ['bulletList(listItem(paragraph(a * b * c ** d ** e)), listItem(paragraph(italic:f,  , code: g )))'],
  ],
  ['10*20*30 cm *5*', ['paragraph(10*20*30 cm , italic:5)']],
  ['- a\n* b\n+ c', ['bulletList(listItem(paragraph(a)), listItem(paragraph(b)), listItem(paragraph(c)))']],
  ['- a\n3. b', ['bulletList(listItem(paragraph(a)))', 'orderedList.3(listItem(paragraph(b)))']],
  ['1. a\n\n2. b', ['orderedList(listItem(paragraph(a)))', 'orderedList.2(listItem(paragraph(b)))']],
  ['$$\na*b\n$$\n$$c$$\n$$\nopen', ['$$ a*b $$', '$$c$$', '$$', 'open'].map((text) => `paragraph(${text})`)],
  [
    '- a\n> q\n- b',
    ['bulletList(listItem(paragraph(a)))', 'blockquote(paragraph(q))', 'bulletList(listItem(paragraph(b)))'],
  ],
  ['> a\n>\n> b\n\n> c', ['blockquote(paragraph(a), paragraph(b))', 'blockquote(paragraph(c))']],
  ['>\ntext\n\n>', ['paragraph(text)']],
  ['```js\na\n\n  b\n```\nc', ['codeBlock.js(a\n\n  b)', 'paragraph(c)']],
  ['```\nto the end', ['codeBlock.null(to the end)']],
  ['```\n```', ['codeBlock.null()']],
  ['- [ ] task', ['bulletList(listItem(paragraph([ ] task)))']],
  ['~~~\n---\n![a](b)', ['paragraph(~~~)', 'paragraph(---)', 'paragraph(![a](b))']],
  [
    '| a | b |\n|---|:---:|\n| 1 |\n| 2 | 3 | 4 |\nend',
    [
      `table(tableRow(tableHeader(paragraph(a)), tableHeader(paragraph(b))), ${[
        'tableRow(tableCell(paragraph(1)), tableCell(paragraph()))',
        'tableRow(tableCell(paragraph(2)), tableCell(paragraph(3)))',
      ].join(', ')})`,
      'paragraph(end)',
    ],
  ],
  ['a | b\n---', ['table(tableRow(tableHeader(paragraph(a)), tableHeader(paragraph(b))))']],
  ['a | b\n--', ['paragraph(a | b)', 'paragraph(--)']],
  [' \n ', []],
])('%j becomes blocks', (markdown, expected) => {
  expect(fragment(markdown)).toEqual(expected)
})

test('a Markdown file keeps the levels of its headings', () => {
  // The same input gives heading.2 when no mode is passed.
  expect(fragment('# T', 'markdown-file')).toEqual(['heading.1(T)'])
})

// Stars inside a formula stay as they are, while the dollar signs of '$5 *or* $6' form no formula,
// so the emphasis between them is read. Empty pairs such as '****' vanish but still split the text
// around them.
test.each([
  ['**abc', '**abc'],
  ['a * b * c', 'a |italic: b | c'],
  ['**a `b`** ~~c~~`d`', 'bold:a `b`| |strike:c|code:d'],
  ['****', ''],
  ['x **** ``y', 'x | |y'],
  ['$x^*y^*$ *z*', '$x^*y^*$ |italic:z'],
  ['$5 *or* $6', '$5 |italic:or| $6'],
  ['a_b_ [c](d) \\*', 'a_b_ [c](d) \\*'],
])('%j has these marks', (text, expected) => {
  // The bar marks the borders between text nodes, so a wrongly split or merged text fails even if
  // its characters are right.
  expect(parseInlineMarkdown(text).map(brief).join('|')).toBe(expected)
})

// Only a heading at the start, after blank lines at most, becomes the title; otherwise the file
// name does. A title with nothing below it still gets an empty paragraph. The format is matched
// regardless of case, as 'JSON' shows.
test.each([
  ['\n# Report \n\nText', 'md', 'titleHeading.1(Report), paragraph(Text)'],
  ['#Heading', 'md', 'titleHeading.1(File), paragraph(#Heading)'],
  ['Text\n# Later', 'markdown', 'titleHeading.1(File), paragraph(Text), heading.1(Later)'],
  ['# Only', 'md', 'titleHeading.1(Only), paragraph()'],
  ['', 'md', 'titleHeading.1(File), paragraph()'],
  ['{}', 'JSON', 'titleHeading.1(File), codeBlock.json({})'],
  ['', 'txt', 'titleHeading.1(File), codeBlock.plaintext()'],
])('%j as a file of the format %s', (text, format, expected) => {
  expect(buildRichTextFileDocument(text, 'File', format).content.map(brief).join(', ')).toBe(expected)
})

test('tables: separators and escaped bars', () => {
  // A separator needs a bar and three dashes in a column, so ' --- ' and '|--|--|' are refused.
  // Yet '---' below 'a | b' does complete a table in the block cases above.
  expect(['|:---|---:|', ' --- ', '|--|--|', '| |', '---|'].map(isMarkdownTableSeparator)).toEqual([
    ...[true, true, false, false, true],
  ])
  // An escaped bar stays in its cell without the backslash, and the outer bars add no empty cells.
  expect(splitMarkdownTableRow('| a \\| b | c |')).toEqual(['a | b', 'c'])
})

// A block sign counts on a later line too, as in 'text\n| a | b |', whereas bold text counts at
// the beginning but not in the middle of a sentence.
test.each([
  ...['# T', '- x', '\n\n## T', 'text\n| a | b |', '**b** c', '3. x', '```', '[a](b)', '![](b)'].map(
    (text) => [text, true] as const,
  ),
  ...['plain text with **bold** inside', '', ' \n', '#T', '-x', 'a | b'].map(
    (text) => [text, false] as const,
  ),
])('%j looks like Markdown: %s', (text, expected) => {
  expect(looksLikeMarkdownContent(text)).toBe(expected)
})

test('a note is blank until something is written into it', () => {
  // By default the body is one paragraph without content, so each case varies a single thing.
  const note = (title: string, nodes: RichTextNode[] = [{ type: 'paragraph' }], quotes?: unknown[]) =>
    ({ content: { type: 'doc', content: [{ type: 'titleHeading' }, ...nodes] }, title, quotes }) as NoteData
  expect(isBlankNoteData(undefined)).toBe(true)
  expect(isBlankNoteData(note('Untitled'))).toBe(true)
  expect(isBlankNoteData(note('Plan'))).toBe(false)
  // A quote block counts as content even without text.
  expect(isBlankNoteData(note('', [{ type: 'blockquote' }]))).toBe(false)
  // Passing undefined selects the default paragraph, which leaves the quotes entry as the only
  // difference from a blank note.
  expect(isBlankNoteData(note('', undefined, [{}]))).toBe(false)
  // There is no title here, so the empty code block alone keeps the note from being blank.
  expect(isBlankNoteData({ content: buildCodeBlockNoteDocument('') } as unknown as NoteData)).toBe(false)
})
