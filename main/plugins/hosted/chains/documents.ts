// Loads documents for the chains and splits them into chunks.
import { extname } from 'node:path'
import { type LoadedDocument, loadDocuments } from '../../../library'
import { splitText } from '../../retrieval/chunks'

const CHUNK_OVERLAP_CHARS = 200
const CHUNK_CHARS_PER_CONTEXT_TOKEN = 0.8

export interface DocumentChunk {
  text: string
  /** The metadata of the page or chapter. */
  metadata: Record<string, unknown>
}

export const chainLoadDocuments = (path: string): Promise<LoadedDocument[]> =>
  extname(path) === '.md' ? loadDocuments(path, '.txt') : loadDocuments(path)

/** Returns the chunks of the file, or those of the text when no file is given. */
export async function processDocuments(source: {
  text?: string
  filePath?: string
  maxTokens: number
}): Promise<DocumentChunk[]> {
  const { text = '', filePath, maxTokens } = source
  if (!text && !filePath) throw new Error('Either text or filePath must be provided')
  const documents = filePath ? await chainLoadDocuments(filePath) : [{ pageContent: text, metadata: {} }]
  const size = Math.floor(maxTokens * CHUNK_CHARS_PER_CONTEXT_TOKEN)
  return documents.flatMap(({ pageContent, metadata }) =>
    Array.from(splitText(pageContent, size, CHUNK_OVERLAP_CHARS), ({ text }) => ({ text, metadata })),
  )
}

/** Accepts paths with slashes and with backslashes on every system. Only tests call it so far. */
export const extractFileName = (path: string): string => path.split(/[\\/]/).at(-1) || path
