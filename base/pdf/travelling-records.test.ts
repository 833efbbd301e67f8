/*
 * Imports a note with partly malformed comments and checks which contents remain.
 */
import { expect, test } from 'vitest'
import { getAnnotationContents } from './contents'
import type { TravellingAnnotation } from './own-metadata'
import { normalizeImportedSivuAnnotations } from './travelling-records'

test('a comment keeps its text, whatever its other fields hold', () => {
  // Only the first entry has a string as its text; null and the object must neither throw nor add
  // contents.
  const comments = [{ text: 'Kept', authorName: {}, modified: 5, dateCreated: [] }, null, { text: {} }]
  const record = { type: 'note', position: { pageIndex: 0, rects: [[0, 0, 9, 9]] }, comments }
  const imported = normalizeImportedSivuAnnotations([record as unknown as TravellingAnnotation], 'file')
  expect(imported.map(getAnnotationContents)).toEqual(['Kept'])
})
