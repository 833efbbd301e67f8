// Reads documents as plain text for AI services. A PDF gives one piece for each page, a book one for each chapter, and
// any other document a single one.
import { extname } from 'node:path'
import { readTextFile } from '../../host'
import { cleanDocumentText } from './clean-text'
import { loadDocx } from './docx'
import { loadEpub } from './epub'
import type { LoadedDocument } from './loaded-document'
import { loadPdf } from './pdf'
import { textCache } from './text-cache'

/** `extension` decides how the file is read, whatever its name. */
export async function loadDocuments(path: string, extension = extname(path)): Promise<LoadedDocument[]> {
  const loader = loaders[extension]
  if (!loader) throw new Error('Unsupported file format')
  const documents = await loader(path)
  for (const document of documents) document.pageContent = await cleanDocumentText(document.pageContent)
  return documents
}

/** Returns the text of all pages. A file that has not changed is read only once. */
export const readPages = (path: string): Promise<string> =>
  textCache.read(path, 'pages', async () => {
    const pages = await loadDocuments(path, extname(path).toLowerCase())
    return pages
      .map(({ pageContent }) => pageContent.trim())
      .filter(Boolean)
      .join('\n\n')
  })

/** Returns whether such a file can be read as text. */
export const canLoadDocuments = (path: string): boolean => extname(path) in loaders

/** The functions that read each kind of file, by its extension in lower case. */
const loaders: Record<string, (path: string) => Promise<LoadedDocument[]>> = {
  '.txt': async (path) => [{ pageContent: await readTextFile(path), metadata: { source: path } }],
  '.pdf': loadPdf,
  '.docx': async (path) => [await loadDocx(path)],
  '.epub': loadEpub,
}
