import type { Figure } from './figure'
import { measureFolderZip } from './folder-zip'
import { measureWebPage } from './web-page'

export async function measureReaders(folder: string): Promise<Figure[]> {
  return [...(await measureFolderZip(folder)), ...(await measureWebPage(folder))]
}
