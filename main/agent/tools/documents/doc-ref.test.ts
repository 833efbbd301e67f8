/*
 * Checks how a record's path is matched to a file: case is ignored, and a path that climbs out of
 * the library doesn't match even the file it leads to.
 */
import { resolve } from 'node:path'
import { expect, test } from 'vitest'
import { isFileOf } from './doc-ref'

test.each([
  ['/pdf/A.PDF', '/home/me/library/pdf/a.pdf', true],
  ['/Home/Me/Library/a.pdf', '/home/me/library/a.pdf', true],
  ['/home/me/library/../a.pdf', '/home/me/a.pdf', false],
  ['/home/me/library/b.pdf', '/home/me/library/a.pdf', false],
])('whether a document with the path %s has the file %s: %s', (path, file, expected) => {
  expect(isFileOf({ path }, resolve(file), resolve('/home/me/library'))).toBe(expected)
})
