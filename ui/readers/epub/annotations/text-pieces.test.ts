// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { textOfPieces, textPieces } from './text-pieces'

// In the listing, three text nodes share the `pre` and join into one line that keeps its inner
// spaces. Its final line end is trimmed, so only the "\n" put between lines separates it from the
// paragraph, whose own break collapses.
test.each([
  [
    'lines of the source',
    '<p>A source\n  package <i>holds</i>\n  files.</p>',
    'A source package holds files.',
  ],
  ['paragraphs without space between them', '<h1>Fog</h1><p>It comes in.</p>', 'Fog\nIt comes in.'],
  ['verse', '<p>The fog comes<br/><i>on little</i> cat feet.</p>', 'The fog comes\non little cat feet.'],
  ['a listing', '<pre>if x:\n  <b>run</b>()\n</pre><p>That is\nall.</p>', 'if x:\n  run()\nThat is all.'],
])('%s: the words are taken as they stand on the page', (_, markup, words) => {
  document.body.innerHTML = markup
  const range = document.createRange()
  range.selectNodeContents(document.body)
  expect(textOfPieces(textPieces(range))).toBe(words)
})
