// The whole text of one document, for questions that no single passage answers.
import { readFile } from 'node:fs/promises'
import { cutText, cutTextFromEnd } from '../../../base/cut-text'
import { textOf } from '../../../base/values'
import type { DocumentContext, RetrievalFile } from '../../../bridge/ai'
import { appLogger } from '../../host'
import { loadDocuments, requireAbsolute, resolveWorkspaceFilePath } from '../../library'

const DEFAULT_LENGTH = 900_000 // characters
const LEAST_LENGTH = 2000

/** `maxChars` 0 asks for all of it. A file without a workspace lies outside of every library. */
export async function getDocumentContext(
  file: RetrievalFile,
  { maxChars = DEFAULT_LENGTH }: { maxChars?: number } = {},
): Promise<DocumentContext> {
  const path = textOf(file?.path)
  if (!path) throw new Error('缺少文件路径，无法提取全文上下文')
  const workspaceId = textOf(file.workspaceId)
  const filePath = workspaceId ? resolveWorkspaceFilePath(path, workspaceId).path : requireAbsolute(path)
  const whole = (await readText(file, filePath)).replaceAll('\0', '').replaceAll('\r\n', '\n').trim()
  if (!whole) throw new Error('未能提取文件正文内容')
  const length = maxChars > 0 ? Math.max(LEAST_LENGTH, maxChars) : whole.length
  const { fileId, name, classify } = file
  return {
    fileId,
    fileName: textOf(name) || fileId,
    ...truncateHeadTail(whole, length),
    fullLength: whole.length,
    classify,
  }
}

async function readText({ fileId, classify }: RetrievalFile, filePath: string): Promise<string> {
  const text = await loadText(filePath).catch((error: Error) => {
    const { message } = error
    appLogger.warn('[plugin:get-document-context][document-loader][failed]', {
      fileId,
      filePath,
      classify,
      message,
    })
    return ''
  })
  if (text.trim() || !/\.(txt|md|json)$/i.test(filePath)) return text
  return await readFile(filePath, 'utf8').catch(() => '')
}

async function loadText(filePath: string): Promise<string> {
  const documents = await loadDocuments(filePath)
  return documents
    .map(({ pageContent }) => pageContent.trim())
    .filter(Boolean)
    .join('\n\n')
}

/** The beginning says what a text is about, the end what comes of it. */
export function truncateHeadTail(text: string, length: number): { text: string; truncated: boolean } {
  if (text.length <= length) return { text, truncated: false }
  const head = Math.trunc(length * 0.72)
  const omitted = text.length - length
  const marker = `\n\n...[中间内容已截断，省略 ${omitted} 字符]...\n\n`
  return { text: cutText(text, head) + marker + cutTextFromEnd(text, length - head), truncated: true }
}
