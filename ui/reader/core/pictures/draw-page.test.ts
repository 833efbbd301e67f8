/*
 * Checks that `drawPage` turns a rejected `getPage` into undefined, so that a caller drawing
 * several pages in turn can go on.
 */
import { expect, test } from 'vitest'
import type { PicturesHost } from '../view'
import { drawPage } from './draw-page'

test('a page that the document lacks has no picture, and does not stop the drawing of the next', async () => {
  const getPage = () => Promise.reject(new Error('Page dictionary missing'))
  const host = { application: { pdfDocument: { getPage } } } as unknown as PicturesHost
  expect(await drawPage(host, 3, () => 1)).toBeUndefined()
})
