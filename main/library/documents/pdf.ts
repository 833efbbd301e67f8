import { appLogger } from '../../host'
import type { LoadedDocument } from './loaded-document'
import { PdfEngine, PdfEngineError } from './pdf-engine'
import { readStoredFacts } from './pdf-file'

const engine = new PdfEngine()

/** What a PDF says about itself. Texts are as they are stored, dates in the form "D:20240131…". */
export interface PdfFacts {
  pagesCount: number
  title?: string
  author?: string
  subject?: string
  keywords?: string
  creator?: string
  producer?: string
  creationDate?: string
  modificationDate?: string
}

/** By the names of the information dictionary. */
const FACTS: [keyof Omit<PdfFacts, 'pagesCount'>, string][] = [
  ['title', 'Title'],
  ['author', 'Author'],
  ['subject', 'Subject'],
  ['keywords', 'Keywords'],
  ['creator', 'Creator'],
  ['producer', 'Producer'],
  ['creationDate', 'CreationDate'],
  ['modificationDate', 'ModDate'],
]

export async function readPdfFacts(path: string): Promise<PdfFacts> {
  try {
    const { pagesCount, info } = readStoredFacts(path) ?? (await engine.read(path, { withText: false }))
    const facts: PdfFacts = { pagesCount }
    for (const [fact, name] of FACTS) {
      const value = info[name]
      if (typeof value === 'string') facts[fact] = value
    }
    return facts
  } catch (error) {
    appLogger.error('获取PDF元数据失败:', error)
    throw error
  }
}

/** One document for each page. */
export async function loadPdf(path: string): Promise<LoadedDocument[]> {
  const { pages, info, metadata } = await engine.read(path, { withText: true })
  return pages.map((text, index) => ({
    pageContent: text,
    metadata: { source: path, pdf: { info, metadata }, loc: { pageNumber: index + 1 } },
  }))
}

/** Whether a PDF can be kept though nothing is known of it: no engine, or none that can look into this file. */
export const isMissingPdfRuntimeError = (error: unknown): boolean =>
  error instanceof PdfEngineError &&
  ['MissingPdfRuntime', 'InvalidPDFException', 'PasswordException'].includes(error.name)
