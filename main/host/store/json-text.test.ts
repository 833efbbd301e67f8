/*
 * Holds the sliced code to the built-in one: jsonSlices must join to the text of JSON.stringify,
 * and parseJson must return or throw as JSON.parse does. Most inputs exceed 64 KiB, because
 * parseJson hands shorter ones straight to parseText.
 */
import { expect, test } from 'vitest'
import { jsonSlices, parseJson } from './json-text'

/** Longer than a slice, and full of characters that could be mistaken for the end of an item. */
const longList = Array.from({ length: 9000 }, (_, i) => ({
  name: `"[{,}]" \\ ${i} – 论文`,
  nested: [[i], { a: [] }, '],['],
  time: new Date(i),
  absent: undefined,
}))
const longText = JSON.stringify(longList)
/**
 * Each item alone fills a slice, so 20 items give 20 slices and a last one with the closing
 * bracket.
 */
const largeItems = Array.from({ length: 20 }, () => 'x'.repeat(100_000))

test.each([0, 2] as const)('writes what JSON.stringify writes, indented by %i', (indent) => {
  const others = [[undefined, Number.NaN, null, []], [], {}, { a: [1] }, 'text', null]
  for (const value of [longList, largeItems, ...others]) {
    expect([...jsonSlices(value, indent)].join('')).toBe(JSON.stringify(value, null, indent))
  }
  expect([...jsonSlices(longList, indent)].length).toBeGreaterThan(2)
  expect([...jsonSlices(largeItems, indent)].length).toBeGreaterThanOrEqual(largeItems.length)
  expect(() => [...jsonSlices(undefined, indent)]).toThrow(TypeError)
})

/**
 * The "é" takes two bytes, so the second item has 1.4 million and the read buffer of 262,144 must
 * double three times.
 */
const longItems = JSON.stringify([1, 'é'.repeat(700_000), { a: 'y'.repeat(300_000) }])

test.each([
  longText,
  longItems,
  JSON.stringify(longList, null, 2),
  `${longText}\n`,
  `{"list":${longText}}`,
  ' [1] ',
])('reads what JSON.parse reads', async (text) =>
  expect(await parseJson(Buffer.from(text))).toEqual(JSON.parse(text)),
)

// For the long texts parseList returns undefined, and the error comes from parseText, which parses
// the whole text again.
test.each([
  ['cut off between items', longText.slice(0, longText.lastIndexOf(',{'))],
  ['cut off in an item', longText.slice(0, -20)],
  ['a comma too many', longText.replace(/]$/, ',]')],
  ['closed by the wrong bracket', longText.replace(/]$/, '}')],
  ['two lists', longText + longText],
  ['empty', ''],
])('fails like JSON.parse: %s', (_, text) =>
  expect(parseJson(Buffer.from(text))).rejects.toThrow(SyntaxError),
)
