/*
 * Checks how toMarkdown nests list entries and what stands between them. The items get a dummy box
 * and no lines, since the Markdown follows from type, marker, spans and indent alone.
 */
import { expect, test } from 'vitest'
import type { Item, ItemContent } from './items'
import { toMarkdown } from './markdown'

const spansOf = (text: string) => [{ text, style: 'plain' as const }]
const toItem = (content: ItemContent): Item => ({ ...content, box: [0, 0, 1, 1], lines: [] })

/** `x` is where the entry begins, from the edge of its column unless `edge` is given. */
const entry = (marker: string, text: string, x: number, edge = 0) =>
  toItem({ type: 'listItem', marker, spans: spansOf(text), indent: { x, em: (x - edge) / 10 } })
const footnote = toItem({ type: 'footnote', spans: spansOf('Note') })

// In the last case "b" has an em of 3 and "a" one of 1, but both have an x of 30, so depthOf takes
// them as alike. "c" has another x, and its em of 1 isn't deeper than 3.
test.each<[string, Item[], string]>([
  [
    'lists within lists',
    [
      entry('1.', 'a', 20),
      entry('•', 'b', 40),
      entry('–', 'c', 60),
      entry('•', 'd', 40),
      entry('2.', 'e', 20),
    ],
    '1. a\n   - b\n     - c\n   - d\n2. e\n',
  ],
  [
    'a list within an entry that goes on from another page',
    [entry('•', 'a', 20), entry('2.', 'b', 40), entry('3.', 'c', 40)],
    '- a\n\n  2. b\n  3. c\n',
  ],
  [
    'a footnote stays within the list that it interrupts, and ends no other',
    [entry('•', 'a', 20), entry('•', 'b', 40), footnote, entry('•', 'c', 40), footnote],
    '- a\n  - b\n\n  > Note\n\n  - c\n\n> Note\n',
  ],
  [
    'a column that seems to begin elsewhere does not change the level',
    [entry('•', 'a', 30, 20), entry('•', 'b', 30, 0), entry('•', 'c', 330, 320)],
    '- a\n- b\n- c\n',
  ],
])('%s', (_, items, markdown) => {
  expect(toMarkdown(items)).toBe(markdown)
})
