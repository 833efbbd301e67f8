// Documents as plain text for AI work: a piece for each page of a PDF and each chapter of a book, else a single one.
import { extname } from 'node:path'
import { readTextFile } from '../../host'
import { cleanDocumentText } from './clean-text'
import { loadDocx } from './docx'
import { loadEpub } from './epub'
import type { LoadedDocument } from './loaded-document'
import { loadPdf } from './pdf'
import { textCache } from './text-cache'

/** With `extension`, the file is read as one of that kind whatever its name. */
export async function loadDocuments(path: string, extension = extname(path)): Promise<LoadedDocument[]> {
  const loader = loaders[extension]
  if (!loader) throw new Error('Unsupported file format')
  const documents = await loader(path)
  for (const document of documents) document.pageContent = await cleanDocumentText(document.pageContent)
  return documents
}

/** The text of all pages. A file that has not changed is read once. */
export const readPages = (path: string): Promise<string> =>
  textCache.read(path, 'pages', async () => {
    const pages = await loadDocuments(path, extname(path).toLowerCase())
    return pages
      .map(({ pageContent }) => pageContent.trim())
      .filter(Boolean)
      .join('\n\n')
  })

/** Whether there is text to be had of such a file. */
export const canLoadDocuments = (path: string): boolean => extname(path) in loaders

/** The kind is told by the end of the name, in small letters. */
const loaders: Record<string, (path: string) => Promise<LoadedDocument[]>> = {
  '.txt': async (path) => [{ pageContent: await readTextFile(path), metadata: { source: path } }],
  '.pdf': loadPdf,
  '.docx': async (path) => [await loadDocx(path)],
  '.epub': loadEpub,
}
