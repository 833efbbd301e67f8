// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { blockText, findTextBlocks } from './text-blocks'

test.each([
  ['headings and paragraphs', '<h2>A</h2><p> B\n  <i>c</i> </p><p> </p>', ['A', 'B c']],
  ['a quotation and its paragraphs', '<blockquote><p>A</p> <p>B</p></blockquote>', ['A B', 'A', 'B']],
  ['the paragraph of a list item, not the item', '<ul><li><p>A</p></li><li>B</li></ul>', ['A', 'B']],
  ['only the innermost div', '<div>A<div><span>B</span></div></div>', ['B']],
  ['hidden text too', '<p hidden>A</p><pre>B</pre>', ['A']],
])('the blocks are %s', (_, markup, texts) => {
  const { body } = new DOMParser().parseFromString(markup, 'text/html')
  expect(findTextBlocks(body).map(blockText)).toEqual(texts)
})
