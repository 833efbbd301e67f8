/*
 * Checks openOutsideLink against a spy in place of the host: it is given links of both kinds, and
 * only the permitted ones may arrive, in their order.
 */
import { expect, test, vi } from 'vitest'

/**
 * Returns a promise, because openOutsideLink calls catch on the result.
 */
const openExternal = vi.hoisted(() => vi.fn(async () => {}))
vi.mock('./host', () => ({ host: { openExternal } }))

import { openOutsideLink } from './outside-links'

test('only links that start no program are opened', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const safe = [
    'https://example.org/a',
    'HTTP://example.org',
    'ftp://example.org',
    'mailto:a@b.org',
    'tel:+49',
  ]
  const unsafe = [
    ...['file:///etc/passwd', 'smb://server/share', 'javascript:alert(1)', 'data:text/html,x', 'sivu://new'],
    ...['', 'example.org', '//server/share', ' https://example.org', 'x-https://example.org'],
  ]
  for (const url of [...unsafe, ...safe]) openOutsideLink(url)
  expect(openExternal.mock.calls).toEqual(safe.map((url) => [url]))
})
