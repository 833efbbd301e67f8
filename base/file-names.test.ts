/*
 * Runs `cleanFileName` over a table of texts, rules and expected names.
 */
import { expect, test } from 'vitest'
import { cleanFileName } from './file-names'

// "书" takes 3 bytes in UTF-8, so 200 bytes hold 66, or 65 before ".docx". The emoji needs 4 and no
// longer fits after 199.
test.each([
  ['a/b: c?\t\n d', {}, 'a-b- c- d'],
  [' a/b: "c" ', { replacement: ' ' }, 'a b c'],
  ['Gru\u0308\u00dfe \u1112\u1161\u11ab.png', {}, 'Gr\u00fc\u00dfe \ud55c.png'],
  ['..a. .', {}, '..a. .'],
  ['..a. .', { trimsDots: true }, 'a'],
  ['.. nul.txt', { trimsDots: true }, '_nul.txt'],
  ['书'.repeat(85), {}, '书'.repeat(66)],
  [`${'书'.repeat(85)}.docx`, {}, `${'书'.repeat(65)}.docx`],
  [`${'a'.repeat(199)}🙂`, {}, 'a'.repeat(199)],
  [`${'a'.repeat(199)}. b`, { trimsDots: true }, 'a'.repeat(199)],
  ['\n', {}, ''],
] as const)('%j with %j becomes the file name %j', (text, rules, name) => {
  expect(cleanFileName(text, rules)).toBe(name)
})
