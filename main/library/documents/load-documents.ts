// Documents as plain text for AI work: a piece for each page of a PDF and each chapter of a book, else a single one.
import { readFile } from 'node:fs/promises'
import { extname } from 'node:path'
import { cleanDocumentText } from './clean-text'
import { loadDocx } from './docx'
import { loadEpub } from './epub'
import type { LoadedDocument } from './loaded-document'
import { loadPdf } from './pdf'

export async function loadDocuments(path: string): Promise<LoadedDocument[]> {
  const documents = await load(path)
  return documents.map((document) => ({
    ...document,
    pageContent: cleanDocumentText(document.pageContent),
  }))
}

/** Whether there is text to be had of such a file. */
export const canLoadDocuments = (path: string): boolean => extname(path) in loaders

/** The kind is told by the end of the name, in small letters. */
const loaders: Record<string, (path: string) => Promise<LoadedDocument[]>> = {
  '.txt': async (path) => [{ pageContent: await readFile(path, 'utf8'), metadata: { source: path } }],
  '.pdf': loadPdf,
  '.docx': async (path) => [await loadDocx(path)],
  '.epub': loadEpub,
}

async function load(path: string): Promise<LoadedDocument[]> {
  const loader = loaders[extname(path)]
  if (!loader) throw new Error('Unsupported file format')
  return await loader(path)
}
