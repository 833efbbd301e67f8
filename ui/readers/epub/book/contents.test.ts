/*
 * Checks the contents with plain labels instead of a real book. The cases go from building the
 * entries to choosing the opening place, recognising numbers and flattening for the menu, and end
 * with the two path functions that turn addresses into hrefs and zip paths.
 */
import { expect, test } from 'vitest'
import { normalizeHref, resolveAddress } from './book-paths'
import type { ChapterTarget } from './chapter'
import { buildContents, firstTarget, haveNumbers, menuEntries } from './contents'

test.each([
  [['Cover', 'Discovery', 'Two'], 'Discovery'],
  [['Protocols', 'Two'], 'Protocols'],
  [['封面', 'Table of Contents', 'One'], 'One'],
  [['表紙', '目次', '一'], '一'],
  [['目录'], '目录'],
])('a book with the entries %j opens at "%s"', (labels, expected) => {
  const items = labels.map((label) => ({ id: label, label, href: label }))
  // Each label also serves as href, and this resolver returns it as the fragment, so the fragment
  // names the chosen entry. A lone "目录" is kept, because no second entry can replace it.
  const contents = buildContents(items, (fragment) => ({ fragment }) as ChapterTarget)
  expect(firstTarget(contents)?.fragment).toBe(expected)
})

// A digit counts only at the start or after a single word: "Kapitel 2" matches, "Getting Started
// in 5" does not.
test.each([
  [['Preface', '1. Overview'], true],
  [['Kapitel 2: Pakete'], true],
  [['前言', '第三章 方法'], true],
  [['Über dieses Buch', 'I. Konzepte'], true],
  [['Overview', 'Getting Started in 5 Minutes'], false],
])('whether the entries %j have numbers of their own: %s', (labels, expected) =>
  expect(haveNumbers(labels.map((label) => ({ label, subitems: [] })))).toBe(expected),
)

test('the menu shows chapters that lie below parts, which lie below the title of the book', () => {
  const chapter = { label: 'Chapter', subitems: [] }
  const part = { label: 'Part', subitems: [chapter] }
  expect(menuEntries([{ label: 'Book', subitems: [part] }])).toEqual([{ label: 'Book', subitems: [] }, part])
  expect(menuEntries([part])).toEqual([part])
})

test.each([
  ['chapter1.xhtml#sec2', '/chapter1.xhtml'],
  ['./chapter1.xhtml?x=1', '/chapter1.xhtml'],
  ['OEBPS//text/ch1.xhtml', '/OEBPS/text/ch1.xhtml'],
  ['urn:one', 'urn:one'],
])('the href %s is normalised to %s', (href, expected) => expect(normalizeHref(href)).toBe(expected))

// The base path contains a bare percent sign, so only the address may be decoded.
test.each([
  ['../Text/a%20b.xhtml#fn%3A1', { path: 'OEBPS/Text/a b.xhtml', fragment: 'fn:1' }],
  ['#note', { path: 'OEBPS/nav/100% toc.xhtml', fragment: 'note' }],
  ['https://example.org/a.xhtml', undefined],
  ['//example.org/a.xhtml', undefined],
])('the address %s leads to %j', (address, expected) =>
  expect(resolveAddress(address, 'OEBPS/nav/100% toc.xhtml')).toEqual(expected),
)
