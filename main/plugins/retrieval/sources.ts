// Loads the text of a document for the search. The result of a PDF's conversion is preferred, because it is better
// than the PDF's own text.

import { readFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { messageOf, textOf } from '../../../base/values'
import type { OpenRecord } from '../../../bridge/records'
import { appLogger, inside, isStrictlyInside, pathExists } from '../../host'
import { canLoadDocuments, getLibraryPath, isDocumentIn, loadDocuments, xhtmlToText } from '../../library'
import type { LibraryDocument } from './library-documents'

export interface TextPiece {
  text: string
  metadata: OpenRecord
}

export interface DocumentSource {
  pieces: TextPiece[]
  /** The path of the file that the text was read from. */
  source: string
  sourceType: 'raw-document' | 'parsed-content' | 'parsed-markdown' | 'changing-text'
}

/** Returns a source without pieces for a document that has no text, such as a picture. */
export async function loadSource(document: LibraryDocument): Promise<DocumentSource> {
  const parsed = (await loadParsedContent(document)) ?? (await loadParsedMarkdown(document))
  if (parsed) return parsed
  const pages = canLoadDocuments(document.filePath) ? await loadDocuments(document.filePath) : []
  const pieces = pages.map(({ pageContent, metadata }) => ({ text: pageContent, metadata }))
  return { pieces, source: document.sourcePath, sourceType: 'raw-document' }
}

function parseResults({ classify, parseData }: LibraryDocument): OpenRecord | undefined {
  const isParsed = classify === 'pdf' && typeof parseData === 'object' && parseData !== null
  return isParsed ? (parseData as OpenRecord) : undefined
}

async function loadParsedContent(document: LibraryDocument): Promise<DocumentSource | undefined> {
  const source = await findParseResult(document, parseResults(document)?.contentPath)
  if (!source) return undefined
  try {
    const pieces = contentListPieces(JSON.parse(await readFile(source, 'utf8')))
    return pieces.length > 0 ? { pieces, source, sourceType: 'parsed-content' } : undefined
  } catch (error) {
    warn('parsed-content', { fileId: document.fileId, contentPath: source, message: messageOf(error) })
  }
}

async function loadParsedMarkdown(document: LibraryDocument): Promise<DocumentSource | undefined> {
  const source = await findParseResult(document, parseResults(document)?.mdPath)
  if (!source) return undefined
  try {
    const markdown = await readFile(source, 'utf8')
    const text = parsedMarkdownText(markdown)
    return text ? { pieces: [{ text, metadata: {} }], source, sourceType: 'parsed-markdown' } : undefined
  } catch (error) {
    warn('parsed-markdown', { fileId: document.fileId, mdPath: source, message: messageOf(error) })
  }
}

const warn = (kind: string, details: OpenRecord) =>
  appLogger.warn(`[plugin:embeddings][${kind}][read-failed]`, details)

/**
 * Paths of parse results are absolute, relative to the document's folder or to the library. They come with imported
 * and synced libraries, so none of them may lead out: the text goes to an outside service.
 */
async function findParseResult(document: LibraryDocument, given: unknown): Promise<string | undefined> {
  const path = textOf(given)
  if (!path) return undefined
  const library = getLibraryPath(document.workspaceId)
  const candidates = [path, inside(dirname(document.filePath), path), inside(library, path)]
  for (const candidate of candidates) {
    const isOfLibrary =
      candidate && isStrictlyInside(library, candidate) && (await isDocumentIn(library, candidate))
    if (isOfLibrary && (await pathExists(candidate))) return candidate
  }
}

/** Returns the Markdown of a parse result without its pictures. */
export const parsedMarkdownText = (markdown: string): string =>
  cleanExtractedText(markdown.replace(/!\[[^\]]*\]\([^)]*\)\s*/g, ''))

/** Returns one piece for each text, list, listing and table, and for each picture with a caption. */
export function contentListPieces(blocks: unknown): TextPiece[] {
  if (!Array.isArray(blocks)) return []
  return blocks.flatMap((block: OpenRecord | null, blockIndex) => {
    const type = textOf(block?.type).toLowerCase()
    const text = block ? cleanExtractedText(blockText(type, block)) : ''
    if (!block || !text) return []
    const pageNumber = pageOf(block)
    const sectionTitle = [block.sectionTitle, block.section_title, block.section, block.title]
      .map(textOf)
      .find(Boolean)
    const metadata = {
      type,
      blockIndex,
      ...(pageNumber !== undefined && { pageNumber }),
      ...(sectionTitle && { sectionTitle }),
    }
    return [{ text, metadata }]
  })
}

function blockText(type: string, block: OpenRecord): string {
  const lines = (...lists: unknown[]) => lists.flat().map(textOf).filter(Boolean).join('\n')
  switch (type) {
    case 'text':
      return textOf(block.text)
    case 'list':
      return lines(block.list_items) || textOf(block.text)
    case 'code':
      return lines(block.code_caption, block.code_body)
    case 'table': {
      // A table that is shown as a picture has its words as text.
      const body = tableText(textOf(block.table_body)) || textOf(block.text)
      return lines(block.table_caption, body, block.table_footnote)
    }
    case 'image':
      return lines(block.image_caption, block.image_footnote)
    default:
      return ''
  }
}

/** Returns a line for each row, with a sign after each cell, so that empty cells count too. */
const tableText = (html: string) => xhtmlToText(html.replace(/<\/t[dh]>/gi, ' |$&'))

const PAGE_KEYS = ['pageNumber', 'page_number', 'page_idx', 'page']

/**
 * Returns the page, counted from 1. `page_idx` counts from 0. The other keys may count from 0 too, but only a page 0
 * shows it.
 */
function pageOf(block: OpenRecord): number | undefined {
  const key = PAGE_KEYS.find((one) => (block[one] ?? null) !== null)
  const page = key ? Number(block[key]) : Number.NaN
  if (!Number.isFinite(page)) return undefined
  return Math.trunc(page) + (key === 'page_idx' || page <= 0 ? 1 : 0)
}

const cleanExtractedText = (text: string): string =>
  text
    .replaceAll('\0', '')
    .replace(/[ \t]+\n/g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
