// A Markdown, text or JSON file is edited as a document of the rich-text editor, which lies beside it. The file itself is
// never rewritten.
import type { Sivu } from '../../common/host'
import type { LibraryFileRecord, OpenRecord } from '../../common/types'
import { loadMarkdownFiles, type RichTextDocument } from '../../rich-text'

export const CONTENT_PART = 'content'

/** Makes the document and returns it with what the file's record then says about it. */
export async function storeMarkdownContent(
  host: Sivu,
  { path, name, ext, workspaceId, parseData }: LibraryFileRecord,
  text: string,
): Promise<{ document: RichTextDocument; parseData: OpenRecord }> {
  const exportFormat = ext?.replace(/^\./, '') || 'md'
  const { buildRichTextFileDocument } = await loadMarkdownFiles()
  const document = buildRichTextFileDocument(text, name || undefined, exportFormat)
  await host.file.saveFileData(path, { fileName: CONTENT_PART, contents: document }, workspaceId)
  return { document, parseData: richTextParseData({ parseData, name }, exportFormat) }
}

/** What a record says once its edited document is stored. */
export const richTextParseData = (
  { parseData, name }: Pick<LibraryFileRecord, 'parseData' | 'name'>,
  exportFormat: string,
): OpenRecord => ({
  importedName: name, // The title of a document whose file has none. The record may be renamed later.
  ...(parseData as OpenRecord | undefined),
  storageType: 'rich-text-file',
  exportFormat,
  contentFileName: CONTENT_PART,
  contentVersion: 1,
})
