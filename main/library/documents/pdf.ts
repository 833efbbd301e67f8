import { cutText } from '../../../base/cut-text'
import { appLogger } from '../../host'
import type { LoadedDocument } from './loaded-document'
import { PdfEngine, PdfEngineError } from './pdf-engine'
import { readStoredFacts } from './pdf-file'

const MB = 1024 * 1024
// There are two engines, so that an import never waits for the text of a long book. The first has low limits, because a
// PDF can also be imported without its metadata.
const factsEngine = new PdfEngine({ timeoutMs: 10_000, memoryBytes: 400 * MB })
const textEngine = new PdfEngine({ timeoutMs: 5 * 60_000, memoryBytes: 1024 * MB })

const MAX_FACT_CHARS = 4000 // These texts are stored in the list of documents, which is rewritten at every change.

/** The page count and metadata of a PDF. Texts are as they are stored, and dates have the form "D:20240131…". */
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

/** The fields, each with its name in the information dictionary. */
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

export async function readPdfFacts(path: string, signal?: AbortSignal): Promise<PdfFacts> {
  try {
    const { pagesCount, info } =
      readStoredFacts(path) ?? (await factsEngine.read(path, { withText: false, signal }))
    const facts: PdfFacts = { pagesCount }
    for (const [fact, name] of FACTS) {
      const value = info[name]
      if (typeof value === 'string') facts[fact] = cutText(value, MAX_FACT_CHARS)
    }
    return facts
  } catch (error) {
    if (!signal?.aborted) appLogger.error('获取PDF元数据失败:', error)
    throw error
  }
}

/** Returns one document for each page. */
export async function loadPdf(path: string): Promise<LoadedDocument[]> {
  const { pages, info, metadata } = await textEngine.read(path, { withText: true })
  return pages.map((text, index) => ({
    pageContent: text,
    metadata: { source: path, pdf: { info, metadata }, loc: { pageNumber: index + 1 } },
  }))
}

/**
 * Returns whether a PDF can be imported without its metadata, because the engine is missing or can't read this file.
 */
export const isMissingPdfRuntimeError = (error: unknown): boolean =>
  error instanceof PdfEngineError &&
  ['MissingPdfRuntime', 'InvalidPDFException', 'PasswordException', 'LimitExceeded'].includes(error.name)
