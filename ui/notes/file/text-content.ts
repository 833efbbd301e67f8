// Reads a Markdown, text or JSON file of the library: the edited document beside it or, if there is none, its own text.
import { isEqual } from 'es-toolkit'
import { decodeText } from '../../../base/decode-text'
import { isRecord, textOf } from '../../../base/values'
import type { Sivu } from '../../common/host'
import { storeMessage } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { CONTENT_PART } from '../../library'
import {
  buildMarkdownRichTextDocument,
  getRichTextNodeText,
  loadMarkdownFiles,
  type RichTextDocument,
} from '../../rich-text'
import { suffixOf, toFormat } from '../export/zip-names'

/**
 * Throws when the file is missing, or when its edited document is damaged: the file's own text would hide the edits.
 * `isForEditing` is for the reader who changes the document and stores it. `isFirst` tells that nothing lay beside the file.
 */
export async function readTextContent(
  host: Pick<Sivu, 'file'>,
  file: LibraryFileRecord,
  isForEditing = false,
): Promise<{ document: RichTextDocument; isStored: boolean; isFirst?: boolean }> {
  const { path, name, workspaceId } = file
  const parts = await host.file.readFileData(path, CONTENT_PART, workspaceId, isForEditing)
  const stored = parts[CONTENT_PART]
  if (isDocument(stored)) {
    const document = await replaceOutdated(host, file, stored)
    return { document: document ?? stored, isStored: !document }
  }
  if (stored && !isTextCache(stored))
    throw new Error(`${storeMessage('sivu244', '加载失败，请检查文件是否正常...')} ${name}`)
  const text = await readOwnText(host, file)
  if (text === undefined) throw new Error(`${storeMessage('sivu13', '文件不存在')}: ${name}`)
  const { buildRichTextFileDocument } = await loadMarkdownFiles()
  const document = buildRichTextFileDocument(
    text,
    name || undefined,
    resolveWorkspaceRichTextExportFormat(file),
  )
  return { document, isStored: false, isFirst: !stored }
}

/** Returns the text of the file itself, or undefined when the file is missing. */
export async function readOwnText(
  host: Pick<Sivu, 'file'>,
  { path, workspaceId }: LibraryFileRecord,
): Promise<string | undefined> {
  const bytes = await host.file.readFileUint8(path, false, workspaceId)
  return bytes ? decodeText(bytes) : undefined
}

/**
 * Older versions read files line by line: each line became a paragraph, and links and pictures became text. If the
 * stored document was created that way and never edited, this creates it again. Otherwise it returns undefined.
 */
async function replaceOutdated(host: Pick<Sivu, 'file'>, file: LibraryFileRecord, stored: RichTextDocument) {
  const format = resolveWorkspaceRichTextExportFormat(file)
  const text = isMarkdown(format) ? await readOwnText(host, file).catch(() => undefined) : undefined
  if (!text) return undefined
  const title = getRichTextNodeText(stored.content[0])
  const lineByLine = buildMarkdownRichTextDocument(text, {
    mode: 'markdown-file',
    fallbackTitle: title,
    extractTitle: true,
  })
  if (!isEqual(stored, lineByLine)) return undefined
  const { buildRichTextFileDocument } = await loadMarkdownFiles()
  const document = buildRichTextFileDocument(text, title, format)
  return isEqual(stored, document) ? undefined : document
}

export const isMarkdown = (format: string) => !['json', 'txt', 'text'].includes(format)

export function resolveWorkspaceRichTextExportFormat(file: LibraryFileRecord): string {
  const { parseData, ext, name, path, classify } = file
  return (
    toFormat(isRecord(parseData) ? textOf(parseData.exportFormat) : '') ||
    toFormat(ext) ||
    toFormat(suffixOf(name || path)) ||
    (classify === 'md' ? 'md' : 'txt')
  )
}

const isDocument = (value: unknown): value is RichTextDocument => isRecord(value) && value.type === 'doc'

/** Beside a file that the agent has made, the part holds the file's plain text until the file is first opened. */
const isTextCache = (stored: unknown) => isRecord(stored) && typeof stored.content === 'string'
