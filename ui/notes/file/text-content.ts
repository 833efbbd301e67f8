// What a Markdown, text or JSON file of the library holds: the edited document beside it, else its own text.
import { decodeText } from '../../../base/decode-text'
import { isRecord, textOf } from '../../../base/values'
import type { Sivu } from '../../common/host'
import { storeMessage } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { CONTENT_PART } from '../../library'
import { loadMarkdownFiles, type RichTextDocument } from '../../rich-text'
import { suffixOf, toFormat } from '../export/zip-names'

/** Throws when the file is missing, or when its edited document is damaged: the file's own text would hide the edits. */
export async function readTextContent(
  host: Pick<Sivu, 'file'>,
  file: LibraryFileRecord,
): Promise<{ document: RichTextDocument; isStored: boolean }> {
  const { path, name, workspaceId } = file
  const stored = (await host.file.readFileData(path, CONTENT_PART, workspaceId))[CONTENT_PART]
  if (isDocument(stored)) return { document: stored, isStored: true }
  if (stored && !isTextCache(stored))
    throw new Error(`${storeMessage('sivu244', '加载失败，请检查文件是否正常...')} ${name}`)
  const bytes = await host.file.readFileUint8(path, false, workspaceId)
  if (!bytes) throw new Error(`${storeMessage('sivu13', '文件不存在')}: ${name}`)
  const format = resolveWorkspaceRichTextExportFormat(file)
  const { buildRichTextFileDocument } = await loadMarkdownFiles()
  const document = buildRichTextFileDocument(decodeText(bytes), name || undefined, format)
  return { document, isStored: false }
}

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
