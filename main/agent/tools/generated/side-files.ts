// Stores files beside a new document: its cover, and its text for the reading tools.
import { extname } from 'node:path'
import { parseJsonOrUndefined } from '../../../../base/extract-json'
import { messageOf } from '../../../../base/values'
import { appLogger, readTextFile, replaceFile, writeJson } from '../../../host'
import {
  canLoadDocuments,
  copyFileWithProgress,
  readFrame,
  readPages,
  sideFileIn,
  VIDEO_EXTENSIONS,
} from '../../../library'
import { extractTextFromJson } from '../documents/text/json-text'
import { statOf } from '../paths'
import { extensionOf } from './file-names'

export interface ContentCacheResult {
  generated: boolean
  contentChars: number
  contentPath?: string
}

/**
 * Stands for "nothing was stored", whether the text was empty, extraction failed or the user's
 * edits had to be kept.
 */
export const NO_CONTENT_CACHE: ContentCacheResult = { generated: false, contentChars: 0 }

/**
 * Stores a copy of the given picture, or else a frame of the video, and returns its path. Throws when the copy fails.
 */
export async function writeCover(
  library: string,
  path: string,
  picture?: string,
): Promise<string | undefined> {
  // A picture that is missing or is not a regular file is no error: the document is then treated
  // as if none had been given.
  if (!picture || !(await statOf(picture))?.isFile()) return generateVideoCover(library, path)
  const cover = sideFileIn(library, path, `cover${extname(picture).toLowerCase() || '.png'}`)
  await copyFileWithProgress(picture, cover, { overwrite: true })
  return cover
}

/**
 * Returns undefined for other file types and when no frame can be read. Unlike a failed copy of a
 * given picture, a failure here is just logged, so a damaged video can still be listed.
 */
async function generateVideoCover(library: string, path: string): Promise<string | undefined> {
  if (!VIDEO_EXTENSIONS.includes(extensionOf(path))) return undefined
  try {
    const frame = await readFrame(path)
    // An empty frame would otherwise be stored as a cover that shows nothing.
    if (!frame.length) return undefined
    const cover = sideFileIn(library, path, 'cover.png')
    await replaceFile(cover, frame)
    return cover
  } catch (error) {
    appLogger.warn('[agent][file-import] generate video cover failed', {
      filePath: path,
      error: messageOf(error),
    })
  }
}

/** Never throws: without the cache the tools read the document itself. */
export async function writeContentCache(library: string, path: string): Promise<ContentCacheResult> {
  try {
    // Carriage returns and null characters go first, then the outer white space: "# Plan\r\n"
    // becomes "# Plan". `contentChars` is the length of this cleaned text, not of the file.
    const content = (await extractText(path)).replace(/[\r\0]/g, '').trim()
    if (!content) return NO_CONTENT_CACHE
    const contentPath = sideFileIn(library, path, 'content.json')
    await writeJson(contentPath, { content })
    return { generated: true, contentChars: content.length, contentPath }
  } catch (error) {
    appLogger.warn('[agent][file-import] content cache failed', { filePath: path, error: messageOf(error) })
    return NO_CONTENT_CACHE
  }
}

/**
 * Plain text is read as it is, and a file without an extension counts as ".txt". An unsupported
 * type gives an empty string, which the caller reports as no cache.
 */
async function extractText(path: string): Promise<string> {
  const extension = extensionOf(path)
  if (extension === '.txt' || extension === '.md') return readTextFile(path)
  if (extension === '.json') return textOfJson(await readTextFile(path))
  return canLoadDocuments(path.toLowerCase()) ? readPages(path) : ''
}

function textOfJson(source: string): string {
  // Text that is not valid JSON is kept as it stands. The check is for undefined because null is a
  // valid JSON value.
  const value = parseJsonOrUndefined(source)
  return value === undefined ? source : extractTextFromJson(value)
}
