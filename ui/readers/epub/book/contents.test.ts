import { expect, test } from 'vitest'
import { normalizeHref, resolveAddress } from './book-paths'
import type { ChapterTarget } from './chapter'
import { buildContents, firstTarget } from './contents'

test.each([
  [['Cover', 'Discovery', 'Two'], 'Discovery'],
  [['Protocols', 'Two'], 'Protocols'],
  [['封面', 'Table of Contents', 'One'], 'One'],
  [['表紙', '目次', '一'], '一'],
  [['目录'], '目录'],
])('a book with the entries %j opens at "%s"', (labels, expected) => {
  const items = labels.map((label) => ({ id: label, label, href: label }))
  const contents = buildContents(items, (fragment) => ({ fragment }) as ChapterTarget)
  expect(firstTarget(contents)?.fragment).toBe(expected)
})

test.each([
  ['chapter1.xhtml#sec2', '/chapter1.xhtml'],
  ['./chapter1.xhtml?x=1', '/chapter1.xhtml'],
  ['OEBPS//text/ch1.xhtml', '/OEBPS/text/ch1.xhtml'],
  ['urn:one', 'urn:one'],
])('the href %s is normalised to %s', (href, expected) => expect(normalizeHref(href)).toBe(expected))

test.each([
  ['../Text/a%20b.xhtml#fn%3A1', { path: 'OEBPS/Text/a b.xhtml', fragment: 'fn:1' }],
  ['#note', { path: 'OEBPS/nav/100% toc.xhtml', fragment: 'note' }],
  ['https://example.org/a.xhtml', undefined],
  ['//example.org/a.xhtml', undefined],
])('the address %s leads to %j', (address, expected) =>
  expect(resolveAddress(address, 'OEBPS/nav/100% toc.xhtml')).toEqual(expected),
)
