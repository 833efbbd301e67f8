/*
 * Runs four measurements one after another on the same folder and returns their figures as one
 * flat list, in the order of the array.
 */
import type { Figure } from '../figure'
import { measureFolderZip } from '../folder-zip'
import { measureWebPage } from '../web-page'
import { measureBooks } from './books'
import { measureWordFile } from './word-file'

export async function measureReaders(folder: string): Promise<Figure[]> {
  const figures: Figure[] = []
  for (const measure of [measureBooks, measureWordFile, measureWebPage, measureFolderZip])
    figures.push(...(await measure(folder)))
  return figures
}
