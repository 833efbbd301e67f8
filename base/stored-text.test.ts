/*
 * Runs storedText on editor nodes, a converted page and a transcript, and compares the plain text
 * that comes out.
 */
import { expect, test } from 'vitest'
import { storedText } from './stored-text'

const text = (words: string) => ({ type: 'text', text: words })
/**
 * Neighbouring nodes with this same address count as one link, so the address is expected once,
 * after the last piece.
 */
const link = (words: string) => ({
  ...text(words),
  marks: [{ type: 'link', attrs: { href: 'https://a.example' } }],
})

// Inline nodes of one paragraph join without a separator, while blocks and list entries each
// become a line.
test.each([
  [
    'styled words',
    { type: 'paragraph', content: [text('This is '), text('bold'), text('.')] },
    'This is bold.',
  ],
  [
    'a document',
    {
      type: 'doc',
      content: [
        { type: 'heading', content: [text('One')] },
        { type: 'paragraph', content: [text('Two')] },
      ],
    },
    'One\nTwo',
  ],
  ['a line break', { type: 'paragraph', content: [text('a'), { type: 'hardBreak' }, text('b')] }, 'a\nb'],
  [
    'a link in two pieces',
    { type: 'paragraph', content: [text('See '), link('the '), link('site'), text('.')] },
    'See the site (https://a.example).',
  ],
  ['blocks of a converted page', [text('One'), text('Two')], 'One\nTwo'],
  [
    'a transcript',
    [
      { start: 0, text: 'One' },
      { start: 1, text: 'Two' },
    ],
    'One\nTwo',
  ],
])('the text of %s', (_, stored, expected) => expect(storedText(stored)).toBe(expected))
