/*
 * Pins down when headings count as similar, and how summaries and mind maps are merged on that
 * basis, with the first argument setting the order and the wording.
 */
import { expect, test } from 'vitest'
import { isSimilarHeading, mergeMindMapContent, mergeSummaries } from './merges'

// "Feeding grounds" shares one of two words, and exactly half is not enough. "Tax" is too short to
// count as a word, so only an equal heading would match it.
test.each([
  ['## Key Points', 'key points', true],
  ['Feeding habits', 'Feeding habits of whales', true],
  ['Feeding habits', 'Feeding grounds', false],
  ['Tax', 'Tax rules', false],
])('%s and %s are similar headings: %s', (a, b, isSimilar) => {
  expect(isSimilarHeading(a, b)).toBe(isSimilar)
})

test.each([
  ['', 'other', 'other'],
  [
    'whales dive deep\n## whales sing',
    'Whales dive deep\nwhales sing',
    'whales dive deep\n## whales sing\n\nwhales sing',
  ],
  [
    '# One\nintro\n## Food\nWhales feed often.\n\n- mostly krill\n## Empty\n',
    '# Two\n## Songs\nLong ones.\n## food\nwhales feed often.\n\n* mostly krill\n- small fish',
    '# One\n\n## Food\nWhales feed often.\n\n- mostly krill\n- small fish\n\n## Songs\nLong ones.',
  ],
])('summaries are merged by section: %j', (a, b, merged) => {
  expect(mergeSummaries(a, b)).toBe(merged)
})

// "Hunting" exists only in the second map and must land at the end of the "Food" branch, before
// "Body". "Here:" is dropped because it precedes the first heading.
test('a merged mind map keeps each branch below its parent', () => {
  const a = 'Here:\n# Whale\n## Food\n- mostly krill\n## Body\n### Fins'
  const b = '# Whale\n## Food\n- mostly krill\n- small fish\n### Hunting\n#### Bubbles\n## Songs'
  expect(mergeMindMapContent(a, b).split('\n\n')).toEqual([
    '# Whale',
    '## Food\n- mostly krill\n- small fish',
    '### Hunting',
    '#### Bubbles',
    '## Body',
    '### Fins',
    '## Songs',
  ])
})
