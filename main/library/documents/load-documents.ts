// Documents as plain text for AI work: a piece for each page of a PDF and each chapter of a book, else a single one.
import { readFile } from 'node:fs/promises'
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

/** The kind is told by the end of the name, in small letters. */
async function load(path: string): Promise<LoadedDocument[]> {
  if (path.endsWith('.txt'))
    return [{ pageContent: await readFile(path, 'utf8'), metadata: { source: path } }]
  if (path.endsWith('.pdf')) return await loadPdf(path)
  if (path.endsWith('.docx')) return [await loadDocx(path)]
  if (path.endsWith('.epub')) return await loadEpub(path)
  throw new Error('Unsupported file format')
}
