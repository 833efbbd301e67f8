// Fallbacks for a book's text: its chapters without their tags, and the copy that older versions unpacked beside it.
import { readdir, readFile } from 'node:fs/promises'
import { basename, join, parse } from 'node:path'
import { reallyLiesIn } from '../../../../host'
import { naturalOrder } from '../../natural-order'
import { loadEpubChunks } from './epub-loader'

/**
 * With chunks of a full 5000 characters, this limit is reached at the 400th chunk.
 */
const MAX_BOOK_CHARS = 2_000_000
const MAX_HTML_FILES = 600
const MAX_FOLDER_DEPTH = 8
const MIN_CHAPTER_CHARS = 50

/**
 * A book in which the loader finds no chapters makes it throw. The error passes through here, and
 * `extract` in document-text.ts turns it into "", so that the unpacked copy is tried next.
 */
export async function readEpubTextWithLoader(path: string): Promise<string> {
  const chunks = await loadEpubChunks(path, { chunkSize: 5000, chunkOverlap: 200 })
  return joinUpToLimit(chunks)
}

/**
 * The first folder that yields text wins, so "OEBPS" is read only when "parse" gives nothing.
 */
export async function readExtractedEpubText(documentFolder: string, workspacePath: string): Promise<string> {
  for (const folder of ['parse', 'OEBPS'].map((name) => join(documentFolder, name))) {
    if (!(await reallyLiesIn(workspacePath, folder))) continue
    const files = (await findHtmlFiles(folder)).sort(naturalOrder)
    // If every file name matches, the full list is used below instead of an empty one.
    const chapters = files.filter((path) => !/toc|nav|cover/i.test(basename(path)))
    const text = await joinUpToLimit(
      readPieces((chapters.length ? chapters : files).slice(0, MAX_HTML_FILES)),
    )
    if (text) return text
  }
  return ''
}

/** The result may exceed the limit, because the piece that reaches it is kept whole. */
async function joinUpToLimit(pieces: Iterable<string> | AsyncIterable<string>): Promise<string> {
  const kept: string[] = []
  let length = 0
  // Leaving the loop also ends the generator, so the remaining files are not read from disk.
  for await (const piece of pieces) {
    kept.push(piece)
    length += piece.length
    if (length >= MAX_BOOK_CHARS) break
  }
  return kept.join('\n\n')
}

/** Links are never followed, because `readdir` reports them as neither files nor folders. */
async function findHtmlFiles(folder: string, depth = 0): Promise<string[]> {
  const files: string[] = []
  // A folder that is missing or cannot be read counts as empty.
  for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
    const path = join(folder, entry.name)
    if (entry.isFile() && /\.(xhtml|html?)$/i.test(entry.name)) files.push(path)
    // The start folder has depth 0, so files are still collected eight levels below it.
    if (entry.isDirectory() && depth < MAX_FOLDER_DEPTH) files.push(...(await findHtmlFiles(path, depth + 1)))
  }
  return files
}

async function* readPieces(files: string[]): AsyncGenerator<string> {
  for (const path of files) {
    const text = htmlToPlainText(await readFile(path, 'utf8').catch(() => ''))
    // The length is measured without the name label. An unreadable file has the text "" and drops
    // out here too.
    if (text.length >= MIN_CHAPTER_CHARS) yield `[${parse(path).name}]\n${text}`
  }
}

/**
 * The keys are lower case because the lookup lowers the matched name.
 */
const ENTITIES: Record<string, string> = { nbsp: ' ', amp: '&', lt: '<', gt: '>', quot: '"', '#39': "'" }

/**
 * The order matters. Scripts and styles go first, while their tags still mark where they end, and
 * an unclosed one is cut to the end of the text. Closing block tags must become line breaks before
 * the other tags become spaces. Entities come after the tags, so "&lt;b&gt;" stays in the text as
 * "<b>".
 */
const htmlToPlainText = (html: string): string =>
  html
    .replace(/<(script|style)\b[^<>]*(?<!\/)>.*?(<\/\1>|$)/gis, '')
    .replace(/<\/(p|div|li|section|article|h[1-6]|tr|blockquote)>|<br\b[^<>]*>/gi, '\n')
    .replace(/<[^<>]*>/g, ' ')
    .replace(
      /&(nbsp|amp|lt|gt|quot|#39);/gi,
      (entity, name: string) => ENTITIES[name.toLowerCase()] ?? entity,
    )
    .replaceAll('\r', '')
    .replace(/[ \t]+/g, ' ')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
