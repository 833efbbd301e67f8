/*
 * Pins down how `normalizeRequestError` shortens raw error texts: addresses and wrappers go, the
 * reason stays, and a general message replaces an empty one.
 */
import { expect, test } from 'vitest'
import { normalizeRequestError } from './request-error'

test.each([
  ['', '请求失败'],
  ['fetch failed', '请求失败'],
  ['Error: no such model', 'no such model'],
  ['request to https://a.test/v1 failed, reason: connect  ECONNREFUSED', '请求失败：connect ECONNREFUSED'],
  ['Upload failed (413): too large (see http://a.test/limits)', '请求失败：too large (see)'],
  ['Errors in line 3', 'Errors in line 3'],
])('%j is shown as %s', (error, shown) => expect(normalizeRequestError(error)).toBe(shown))

test('a fallback of the caller takes the place of the general one', () => {
  // The fallback is trimmed, and stands alone when no reason follows the prefix.
  expect(normalizeRequestError('failed: ', ' Not saved ')).toBe('Not saved')
  expect(normalizeRequestError('failed: no space', 'Not saved')).toBe('Not saved: no space')
})
