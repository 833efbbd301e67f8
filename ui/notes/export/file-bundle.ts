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

/** A text file as Markdown, as it was edited. `documentOverride` is what an open editor has. */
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
    // Without names the host would pack the whole folder, with the pictures that the user has taken out.
    imageDirectory: usedImages.length ? `note/${file.fileId}` : undefined,
    workspaceId: file.workspaceId,
  }
}

/** A Markdown file stays as it was written wherever nobody has edited it. */
async function writeDocument(host: Pick<Sivu, 'file'>, file: LibraryFileRecord, document: RichTextDocument) {
  const { convertRichTextToMarkdown, writeMarkdownFile } = await loadMarkdownFiles()
  const source = isMarkdown(resolveWorkspaceRichTextExportFormat(file)) && (await readOwnText(host, file))
  if (!source) return convertRichTextToMarkdown(document)
  const importedName = isRecord(file.parseData) && textOf(file.parseData.importedName)
  return writeMarkdownFile(document, source, importedName || file.name || UNTITLED)
}
