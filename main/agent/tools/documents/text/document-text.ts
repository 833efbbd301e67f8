// Reads the plain text of a document from the best source that the library has for it.
import { readFile } from 'node:fs/promises'
import { dirname, isAbsolute } from 'node:path'
import { isRecord, messageOf, textOf } from '../../../../../base/values'
import { appLogger, inside, readTextFile } from '../../../../host'
import {
  canLoadDocuments,
  isDocumentIn,
  readPages,
  SPOKEN_TEXT_FILE,
  sideFileIn,
  textCache,
} from '../../../../library'
import { contentListPieces, parsedMarkdownText } from '../../../../plugins'
import { isFileIn } from '../../paths'
import { type DocRef, resolveWorkspaceDocPath } from '../doc-ref'
import { readEpubTextWithLoader, readExtractedEpubText } from './epub-text'
import { extractTextFromJson, readJsonFile } from './json-text'
import { readMediaTranscriptText } from './transcript'

interface Source {
  file: DocRef
  /** The absolute path of the file, which may not exist. */
  path: string
  workspacePath: string
}

/** The functions that extract the text of each kind of source file. */
const extractors = {
  contentList: async (path: string) =>
    joinBlocks(
      contentListPieces(await readJsonFile(path)).map(({ text, metadata }) =>
        metadata.type === 'code' ? text : withoutEmphasis(text),
      ),
    ),
  parsedMarkdown: async (path: string) => withoutEmphasis(parsedMarkdownText(await readFile(path, 'utf8'))),
  contentPart: async (path: string) => extractTextFromJson(await readJsonFile(path)),
  plain: readTextFile,
  json: async (path: string) => extractTextFromJson(await readJsonFile(path)) || readTextFile(path),
  epub: readEpubTextWithLoader,
}

const readers = [readParsedPdf, readContentParts, readPlainFile, readWithLoader, readEpub]

/** Returns "" when the document has no text. A missing or damaged source is skipped. */
export async function readDocumentText(file: DocRef, workspacePath: string): Promise<string> {
  const path = await resolveWorkspaceDocPath(file, workspacePath)
  if (!path) return ''
  for (const read of readers) {
    const text = await read({ file, path, workspacePath })
    if (text) return text
  }
  return ''
}

async function readParsedPdf(source: Source): Promise<string> {
  const { ext, classify, parseData } = source.file
  if ((ext !== '.pdf' && classify !== 'pdf') || !isRecord(parseData)) return ''
  return (
    (await extract('contentList', await resolveParseDataPath(parseData.contentPath, source), source)) ||
    extract('parsedMarkdown', await resolveParseDataPath(parseData.mdPath, source), source)
  )
}

/** A stored path may be absolute, or relative to the document's folder or to the library. */
async function resolveParseDataPath(stored: unknown, { path, workspacePath }: Source) {
  const text = textOf(stored)
  for (const candidate of [
    isAbsolute(text) && text,
    inside(dirname(path), text),
    inside(workspacePath, text),
  ]) {
    const isFile = candidate && (await isFileIn(workspacePath, candidate))
    if (isFile && (await isDocumentIn(workspacePath, candidate))) return candidate
  }
}

async function readContentParts(source: Source): Promise<string> {
  const { file, path, workspacePath } = source
  if (file.classify === 'media') {
    const transcript = await readMediaTranscriptText(path, workspacePath, { includeTimestamps: false })
    if (transcript) return transcript.text
  }
  const readPart = (name: string) => extract('contentPart', sideFileIn(workspacePath, path, name), source)
  const text = (await readPart('content.json')) || (await readPart('content-list.json'))
  if (text || file.classify !== 'media') return text
  return extract('plain', sideFileIn(workspacePath, path, SPOKEN_TEXT_FILE), source)
}

async function readPlainFile(source: Source): Promise<string> {
  const { ext } = source.file
  if (ext === '.json') return extract('json', source.path, source)
  return ext === '.txt' || ext === '.md' ? extract('plain', source.path, source) : ''
}

async function readWithLoader(source: Source): Promise<string> {
  return canLoadDocuments(source.path.toLowerCase()) ? extract('pages', source.path, source) : ''
}

async function readEpub(source: Source): Promise<string> {
  const { file, path, workspacePath } = source
  if (file.ext !== '.epub' && file.classify !== 'epub') return ''
  return (await extract('epub', path, source)) || readExtractedEpubText(dirname(path), workspacePath)
}

async function extract(
  form: keyof typeof extractors | 'pages',
  path: string | undefined,
  { workspacePath }: Source,
) {
  if (!path || !(await isFileIn(workspacePath, path))) return ''
  try {
    return await (form === 'pages' ? readPages(path) : textCache.read(path, form, extractors[form]))
  } catch (error) {
    appLogger.warn('[agent] No text was read from a file', { path, form, message: messageOf(error) })
    return ''
  }
}

/** Inline code and formulas are matched too, because their asterisks must stay. */
const CODE_OR_EMPHASIS = /`[^`]+`|(?<!\\)\$[^$]+\$|(?<!\\)(\*\*?)(?=\S)([^*]+)(?<=\S)\1/g

/** Between asterisks, a search would not find the words as part of a phrase. */
const withoutEmphasis = (markdown: string) =>
  markdown.replace(CODE_OR_EMPHASIS, (all, _mark, words) => words ?? all)

const joinBlocks = (blocks: string[]) => blocks.filter(Boolean).join('\n\n')
