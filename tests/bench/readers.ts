import type { Figure } from './figure'
import { measureFolderZip } from './folder-zip'

export async function measureReaders(folder: string): Promise<Figure[]> {
  return [...(await measureFolderZip(folder))]
}
