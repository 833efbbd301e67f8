/*
 * Runs `plainName` on paths, reserved names and long texts; 66 signs of three bytes make 198.
 */
import { expect, test } from 'vitest'
import { plainName } from './output-files'

test.each([
  ['../../etc/passwd', 'etc passwd'],
  ['..\\a: b?\n', 'a b'],
  ['..', 'fallback'],
  ['NUL.txt', '_NUL.txt'],
  ['书'.repeat(100), '书'.repeat(66)],
])('the plain name of %j', (text, name) => expect(plainName(text, 'fallback')).toBe(name))
