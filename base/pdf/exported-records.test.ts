/*
 * Passes records with damaged or unsuitable fields to `normalizeImportedSivuAnnotations` and
 * checks which parts of them are kept.
 */
import { expect, test } from 'vitest'
import { getAnnotationContents } from './contents'
import { normalizeImportedSivuAnnotations } from './exported-records'
import type { ExportedAnnotation } from './own-metadata'

test('a comment keeps its text, whatever its other fields hold', () => {
  // Only the first entry has a usable text. Its author and dates have wrong types and must go, or
  // a label would stand before "Kept" in the contents.
  const comments = [{ text: 'Kept', authorName: {}, modified: 5, dateCreated: [] }, null, { text: {} }]
  const record = { type: 'note', position: { pageIndex: 0, rects: [[0, 0, 9, 9]] }, comments }
  const imported = normalizeImportedSivuAnnotations([record as unknown as ExportedAnnotation], 'file')
  expect(imported.map(getAnnotationContents)).toEqual(['Kept'])
})

test.each([
  ['data:image/png;base64,AA', 'data:image/png;base64,AA'],
  ['https://example.org/seen.png', undefined],
  ['file:///secret.png', undefined],
])('the picture %s of an annotation arrives as %s', (image, kept) => {
  const record = { type: 'image', position: { pageIndex: 0, rects: [[0, 0, 9, 9]] }, image }
  const imported = normalizeImportedSivuAnnotations([record as unknown as ExportedAnnotation], 'file')
  // A refused picture leaves `image` undefined, but the annotation itself is still imported, so
  // the list has one entry either way.
  expect(imported.map((annotation) => annotation.image)).toEqual([kept])
})
