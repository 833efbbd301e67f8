// Reads the text of a library document that is to be read aloud.
import { isVideoMediaFile } from '../../../base/subtitles/media-files'
import { buildTranscriptParagraphs } from '../../../base/subtitles/paragraphs'
import { normalizeTranscriptList } from '../../../base/subtitles/transcript'
import { isRecord, textOf } from '../../../base/values'
import type { Sivu } from '../../common/host'
import { storeMessage, type TextPair } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import type { LibraryExports } from '../../notes'
import { errorTextOf } from '../../plugins'
import { readText } from './local-file'

export interface ImportServices {
  host: Sivu
  libraryExports: Pick<LibraryExports, 'readTextEdits'>
}

/** The message shown while a document of each kind is read. Other kinds can't be imported. */
const LOADING_LABELS: Record<string, TextPair> = {
  text: ['sivu1677', '正在加载文件内容...'],
  md: ['sivu1677', '正在加载文件内容...'],
  document: ['sivu1675', '正在读取文档内容...'],
  pdf: ['sivu3450', '正在解析 PDF 内容...'],
  epub: ['sivu3451', '正在提取 EPUB 文本...'],
  media: ['sivu1676', '正在加载转录内容...'],
}

/**
 * Undefined marks a kind that can't be imported.
 */
export const getImportLoadingLabel = ({ classify }: LibraryFileRecord): TextPair | undefined =>
  LOADING_LABELS[classify.toLowerCase()]

/** Throws an error whose message can be shown. */
export async function readTTSImportText(services: ImportServices, file: LibraryFileRecord): Promise<string> {
  if (!file.path) throw new Error(unreadable())
  // The default branch takes documents, PDFs and EPUBs, as well as any kind without a case of its
  // own.
  switch (file.classify.toLowerCase()) {
    case 'media':
      return readTranscriptTextForSpeech(services.host, file)
    case 'text':
    case 'md':
      return readTextFile(services, file)
    default:
      return readDocument(services.host, file)
  }
}

/**
 * Joins the transcript paragraphs with blank lines, the separator that splitDubbingSegments tries
 * first. A transcript without text is an error, worded differently for video and other media.
 */
async function readTranscriptTextForSpeech(host: Sivu, file: LibraryFileRecord): Promise<string> {
  const { transcriptInfo } = await host.file.readFileData(file.path, 'transcriptInfo', file.workspaceId)
  const text = buildTranscriptParagraphs(normalizeTranscriptList(transcriptInfo))
    .map((paragraph) => paragraph.text)
    .join('\n\n')
  if (text) return text
  throw new Error(
    isVideoMediaFile(file)
      ? storeMessage('sivu1458', '未提取到视频字幕内容，请先完成转录。')
      : storeMessage('sivu1459', '未提取到媒体转录内容，请先完成转录。'),
  )
}

async function readTextFile({ host, libraryExports }: ImportServices, file: LibraryFileRecord) {
  const bytes = await host.file.readFileUint8(file.path, false, file.workspaceId)
  // A read that yields null or undefined is treated as an empty file.
  const text = readText(bytes ?? new Uint8Array())
  // `??` keeps an edit that emptied the document; `||` would bring back the text of the file.
  return (await libraryExports.readTextEdits(file, text)) ?? text
}

/**
 * Asks the plugin for the text first. A successful reply counts as empty if nothing is left after
 * cleaning, so that blanks alone are never returned as a document.
 */
async function readDocument(host: Sivu, file: LibraryFileRecord): Promise<string> {
  const { fileId, name, path, workspaceId = '', classify } = file
  const reply = await host.plugin.getDocumentContext(
    { fileId, name, path, workspaceId, classify },
    { maxChars: 0 },
  )
  const text = reply.success ? cleanImportedText(reply.data.text) : ''
  if (text) return text
  const parsed = classify === 'pdf' ? cleanImportedText(await readPdfParseResultText(host, file)) : ''
  if (parsed) return parsed
  // The plugin's own error text comes first, and the general message covers a failure without one
  // or a reply without text.
  throw new Error((!reply.success && errorTextOf(reply.error)) || unreadable())
}

/**
 * Trailing blanks must go before the line breaks are counted. 'a\n  \n\t\nb' first becomes
 * 'a\n\n\nb' and then 'a\n\nb'; the other way round, the blanks would hide the run of three
 * breaks.
 */
const cleanImportedText = (text: string) =>
  text
    .replaceAll('\0', '')
    .replace(/[ \t]+(?=\r?\n)/g, '')
    .replace(/(?:\r?\n){3,}/g, '\n\n')
    .trim()

/** Reads the text into which a PDF was converted, since a scan has no text of its own. */
async function readPdfParseResultText(host: Sivu, { fileId, parseData }: LibraryFileRecord): Promise<string> {
  // Without a record there are no paths, and both attempts below end with an empty text.
  const { contentPath, mdPath } = isRecord(parseData) ? parseData : {}
  // An empty path skips the read and gives an empty text instead of an error.
  const read = async (path: unknown) =>
    textOf(textOf(path) && (await host.file.readFile(textOf(path), 'utf-8')))
  try {
    // An empty string isn't valid JSON and would throw. Parsing 'null' instead gives no blocks, so
    // a missing content list leads on to the Markdown without a warning.
    const text = contentListToText(JSON.parse((await read(contentPath)) || 'null'))
    if (text) return text
  } catch (error) {
    // A failed read or broken JSON is just logged, because the Markdown may still have the text.
    console.warn('[TTS][pdf-import][content-path-read-failed]', { fileId, contentPath, error })
  }
  try {
    // Drops images along with the blanks after them, so their paths aren't read aloud: 'A
    // ![fig](a.png) B' becomes 'A B'.
    return (await read(mdPath)).replace(/!\[[^\]]*\]\([^)]*\)\s*/g, '')
  } catch (error) {
    console.warn('[TTS][pdf-import][md-path-read-failed]', { fileId, mdPath, error })
    // The empty text lets readDocument throw its own error, with a message that can be shown.
    return ''
  }
}

export function contentListToText(blocks: unknown): string {
  if (!Array.isArray(blocks)) return ''
  // Blocks without text are removed before joining, or they would leave extra blank lines. The
  // order of the blocks is kept.
  return blocks.filter(isRecord).map(textOfBlock).filter(Boolean).join('\n\n')
}

function textOfBlock({ type, text, list_items, image_caption, image_footnote }: Record<string, unknown>) {
  // `flat` opens arrays and leaves single values as they are, so a caption may come in either
  // form.
  const lines = (...lists: unknown[]) => lists.flat().map(textOf).filter(Boolean).join('\n')
  switch (textOf(type).toLowerCase()) {
    case 'text':
      return textOf(text)
    case 'list':
      // A list whose items give nothing falls back to the block's own text.
      return lines(list_items) || textOf(text)
    case 'image':
      return lines(image_caption, image_footnote)
    default:
      // Blocks of other types are left out of the speech.
      return ''
  }
}

const unreadable = () => storeMessage('sivu1249', '无法读取选中的文件内容')
