// Loads the whole text of a document, for questions that can't be answered from single passages.
import { cutText, cutTextFromEnd } from '../../../base/cut-text'
import { CodedError } from '../../../base/errors/coded-error'
import { messageOf, textOf } from '../../../base/values'
import type { DocumentContext, RetrievalFile } from '../../../bridge/ai'
import { appLogger, readTextFile } from '../../host'
import { readPages, requireDocumentFile } from '../../library'
import { loadChangingText } from './changing-text'
import { findLibraryDocuments, type LibraryDocument } from './library-documents'
import { type DocumentSource, loadSource } from './sources'

const DEFAULT_CHARS = 900_000
const MIN_CHARS = 2000

/** With a `maxChars` of 0 the text is not truncated. A file without a workspace lies outside of every library. */
export async function getDocumentContext(
  file: RetrievalFile,
  { maxChars = DEFAULT_CHARS }: { maxChars?: number } = {},
): Promise<DocumentContext> {
  const path = textOf(file?.path)
  if (!path) throw new CodedError('pathMissing', {}, { message: '缺少文件路径，无法提取全文上下文' })
  const filePath = await requireDocumentFile({ path, workspaceId: file.workspaceId })
  const whole = (await readText(file, filePath)).replaceAll('\0', '').replaceAll('\r\n', '\n').trim()
  if (!whole) throw new CodedError('documentTextMissing', {})
  const length = maxChars > 0 ? Math.max(MIN_CHARS, maxChars) : whole.length
  const { fileId, name, classify } = file
  return {
    fileId,
    fileName: textOf(name) || fileId,
    ...truncateHeadTail(whole, length),
    fullLength: whole.length,
    classify,
  }
}

async function readText(file: RetrievalFile, filePath: string): Promise<string> {
  const [document] = await findLibraryDocuments([file])
  const stored = document && (await logged(file, filePath, () => readStoredText(document)))
  if (stored) return stored
  const text = await logged(file, filePath, () => readPages(filePath))
  if (text.trim()) return text
  if (/\.(txt|md|json)$/i.test(filePath)) return await readTextFile(filePath).catch(() => '')
  // A scan has no text layer, but there may be the result of a conversion.
  return document?.parseData ? logged(file, filePath, async () => joinPieces(await loadSource(document))) : ''
}

/** Returns edited text, a saved page or a transcript, none of which is in the document's own file. */
async function readStoredText(document: LibraryDocument): Promise<string> {
  const changing = await loadChangingText(document)
  return changing ? joinPieces(changing) : ''
}

const joinPieces = ({ pieces }: DocumentSource): string => pieces.map(({ text }) => text).join('\n\n')

async function logged(
  { fileId, classify }: RetrievalFile,
  filePath: string,
  read: () => Promise<string>,
): Promise<string> {
  try {
    return await read()
  } catch (error) {
    appLogger.warn('[plugin:get-document-context][document-loader][failed]', {
      fileId,
      filePath,
      classify,
      message: messageOf(error),
    })
    return ''
  }
}

/**
 * Removes the middle of a long text, because the beginning and the end usually say most about it.
 * Outside this module, only tests call it.
 */
export function truncateHeadTail(text: string, length: number): { text: string; truncated: boolean } {
  if (text.length <= length) return { text, truncated: false }
  const head = Math.trunc(length * 0.72)
  const omitted = text.length - length
  const marker = `\n\n...[中间内容已截断，省略 ${omitted} 字符]...\n\n`
  return { text: cutText(text, head) + marker + cutTextFromEnd(text, length - head), truncated: true }
}
