/*
 * Checks the two pure helpers of the export, the naming of the copy and the filling in of a
 * missing author, without a PDF or a worker.
 */
import { expect, test } from 'vitest'
import { annotation } from '../core/testing'
import { sanitizePdfFileName, withExportAuthor } from './export-annotated-pdf'

// Only the last ending goes, in upper or lower case, and a name with nothing left becomes
// "document".
test.each([
  ['Report.PDF', 'Report-annotated.pdf'],
  ['a.pdf.pdf', 'a.pdf-annotated.pdf'],
  ['.pdf', 'document-annotated.pdf'],
  ['', 'document-annotated.pdf'],
])('a copy of "%s" is called "%s"', (name, expected) => {
  expect(sanitizePdfFileName(name)).toBe(expected)
})

test('only what has no author gets one', () => {
  const [bare, signed] = [annotation('A'), annotation('B', { authorName: 'Ann' })]
  expect(withExportAuthor(bare, ' Bob ')).toEqual({
    ...bare,
    authorName: 'Bob',
    isAuthorNameAuthoritative: true,
  })
  expect([withExportAuthor(signed, 'Bob'), withExportAuthor(bare, ' ')]).toEqual([signed, bare])
})
