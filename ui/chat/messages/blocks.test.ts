/*
 * Checks where Markdown is split, and that no line is lost or moved by it.
 */
import { expect, test } from 'vitest'
import { splitBlocks } from './blocks'

test.each([
  ['paragraphs', 'a\nb\n\nc', 2],
  ['a list with gaps', '- a\n\n- b\n\n  c\n\nd', 2],
  ['code with gaps', '```\na\n\nb\n```\n\nc', 2],
  ['an inner fence', '````\n```\n\na\n```\n\nb\n````', 1],
  ['a formula with gaps', '$$\na\n\nb\n$$\n\nc', 2],
  ['a table', '| a |\n| - |\n| b |\n\nc', 2],
  ['definitions hold for all', '[a][1]\n\nb\n\n[1]: https://c.invalid', 1],
  ['a gap at the start', '\n\na', 1],
])('an answer is split only between complete blocks: %s', (_name, text, count) => {
  // With a minimum of 0, no blocks are joined for being short, so each possible cut shows.
  const blocks = splitBlocks(text, 0)
  expect(blocks.join('\n')).toBe(text)
  expect(blocks.filter((block) => block.trim())).toHaveLength(count)
})

test('short blocks stay together, and a growing text is cut at the same places', () => {
  // Each paragraph counts 5 characters without its line breaks. The limit of 12 is reached after
  // three of them (15), so nine paragraphs make three blocks.
  const text = 'a b c\n\n'.repeat(9)
  expect(splitBlocks(text, 12)).toHaveLength(3)
  expect(splitBlocks(text.slice(0, 40), 12)[0]).toBe(splitBlocks(text, 12)[0])
})
