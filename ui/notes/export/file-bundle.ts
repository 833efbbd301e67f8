import { isRecord, textOf } from '../../../base/values'
import type { MarkdownExportBundle } from '../../../bridge/records'
import type { Sivu } from '../../common/host'
import { storeMessage } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { extractImageFilenamesFromMarkdown, workspaceFileExportBaseName } from '../../library'
import { loadMarkdownFiles, type RichTextDocument, UNTITLED } from '../../rich-text'
import {
  isMarkdown,
  readOwnText,
  readTextContent,
  resolveWorkspaceRichTextExportFormat,
} from '../file/text-content'

/** Returns the edited text of a file as Markdown. `documentOverride` is the document of an open editor. */
export async function buildMarkdownWorkspaceFileExport(
  host: Pick<Sivu, 'file'>,
  file: LibraryFileRecord,
  documentOverride?: RichTextDocument,
): Promise<MarkdownExportBundle> {
  if (!file.fileId || !file.path) throw new Error(storeMessage('sivu2841', '文件信息不完整'))
  const markdown = await writeDocument(
    host,
    file,
    documentOverride ?? (await readTextContent(host, file)).document,
  )
  const usedImages = extractImageFilenamesFromMarkdown(markdown)
  return {
    markdown,
    fileName: workspaceFileExportBaseName(file),
    documentExtension: 'md',
    usedImages,
    // Without `usedImages` the host would pack the whole folder, with pictures that the user has removed from the text.
    imageDirectory: usedImages.length ? `note/${file.fileId}` : undefined,
    workspaceId: file.workspaceId,
  }
}

/** Keeps the source of a Markdown file wherever it was not edited. */
async function writeDocument(host: Pick<Sivu, 'file'>, file: LibraryFileRecord, document: RichTextDocument) {
  const { convertRichTextToMarkdown, writeMarkdownFile } = await loadMarkdownFiles()
  const source = isMarkdown(resolveWorkspaceRichTextExportFormat(file)) && (await readOwnText(host, file))
  if (!source) return convertRichTextToMarkdown(document)
  const importedName = isRecord(file.parseData) && textOf(file.parseData.importedName)
  return writeMarkdownFile(document, source, importedName || file.name || UNTITLED)
}
