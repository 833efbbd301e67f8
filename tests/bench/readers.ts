/*
 * Runs the measurements of books, a zipped folder and a web page one after another and joins their
 * figures.
 */
import { measureBooks } from './books'
import type { Figure } from './figure'
import { measureFolderZip } from './folder-zip'
import { measureWebPage } from './web-page'

export async function measureReaders(folder: string): Promise<Figure[]> {
  return [
    ...(await measureBooks(folder)),
    ...(await measureFolderZip(folder)),
    ...(await measureWebPage(folder)),
  ]
}
