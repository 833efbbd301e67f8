/*
 * Tests how book texts are split, how chapters are merged and how plain text is taken from the
 * stored forms of a file. The expected lengths rest on the default limits of 8000 characters and
 * 24 chunks.
 */
import { expect, test } from 'vitest'
import { storedText } from '../../../../base/stored-text'
import { normalizeFrameworkSections } from './book-sections'
import { splitTextIntoChunks } from './chunks'

const paragraphs = (count: number, length: number) => Array(count).fill('x'.repeat(length)).join('\n\n')

// Joining costs two characters for the blank line: 3000 + 2 + 3000 = 6002 fits, but a third
// paragraph would make 9004. Two of 5000 would make 10,002, so each stays alone.
test.each([
  ['one paragraph', paragraphs(1, 20_000), [8000, 8000, 4000]],
  ['paragraphs that don’t fit together', paragraphs(3, 5000), [5000, 5000, 5000]],
  ['small paragraphs', paragraphs(3, 3000), [6002, 3000]],
  ['more than is read', paragraphs(30, 7000), Array(24).fill(7000)],
  ['nothing', ' \n\n ', []],
])('%s', (_name, text, lengths) => {
  expect(splitTextIntoChunks(text).map((chunk) => chunk.length)).toEqual(lengths)
})

// Each 𝑥 takes two UTF-16 units. A cut at 4 would fall inside the second one, so the first piece
// has only 3 units.
test('a cut never parts the halves of a character', () => {
  expect(splitTextIntoChunks(`x${'𝑥'.repeat(3)}`, 4)).toEqual(['x𝑥', '𝑥𝑥'])
})

test('chapters of one title are one section', () => {
  const chapter = { knowledgeClues: ['a'], chunkIndexes: [1, 1], coverageNote: '' }
  const sections = normalizeFrameworkSections([
    { ...chapter, title: 'Waves', summary: 'First' },
    { ...chapter, title: '', summary: 'Lost' },
    { ...chapter, title: 'WAVES', summary: 'Second', knowledgeClues: ['b', 'a'], chunkIndexes: [1, 2, 3] },
  ])
  // toEqual ignores properties that are undefined, so the missing coverageNote needs no mention.
  expect(sections).toEqual([
    { title: 'Waves', summary: 'First；Second', knowledgeClues: ['a', 'b'], chunkCount: 3 },
  ])
})

// Only text comes out: timestamps, node types and image data are left out, and empty parts add no
// blank line.
test.each([
  ['a text', ' x ', 'x'],
  ['a transcript', [{ timestamps: { from: '0' }, text: 'a' }, { text: '' }, { text: 'b' }], 'a\nb'],
  [
    'a document of the editor',
    {
      type: 'doc',
      content: [
        { type: 'paragraph', content: [{ type: 'text', text: 'a' }] },
        { type: 'image', attrs: { src: 'data:image/png;base64,AAAA' } },
        { type: 'horizontalRule' },
      ],
    },
    'a',
  ],
  ['a record of another form', { pages: ['a', { lines: ['b'] }] }, 'a\nb'],
  ['nothing', null, ''],
])('the text in %s', (_name, stored, text) => {
  expect(storedText(stored)).toBe(text)
})
