// Reads a book as overlapping chunks. It only strips the tags and skips damaged chapters, so it also reads books that
// the document loader refuses.
import { appLogger } from '../../../../host'
import { readChapters } from '../../../../library'
import { splitText } from '../../../../plugins'

export interface EpubChunking {
  chunkSize: number
  chunkOverlap: number
}

export async function loadEpubChunks(
  path: string,
  { chunkSize, chunkOverlap }: EpubChunking,
): Promise<string[]> {
  const chapters = await readChapters(
    path,
    (html) => cleanText(html.replace(/<[^<>]*>/g, ' ')),
    (id, error) => appLogger.error(`[EpubLoader] Error processing chapter ${id}:`, error),
  )
  if (!chapters.length) throw new Error('No content found in epub file')
  const text = chapters.filter(Boolean).join(' ')
  appLogger.info('[EpubLoader] Read a book', { path, chars: text.length })
  return Array.from(splitText(text, chunkSize, chunkOverlap), (chunk) => chunk.text)
}

const cleanText = (text: string): string =>
  text.replaceAll('\\', '').replaceAll('#', ' ').replace(/\s+/g, ' ').replaceAll('. .', '.').trim()
