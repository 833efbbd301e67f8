// A Markdown, text or JSON file is edited as a document of the rich-text editor, which lies beside it. The file itself is
// never rewritten.
import type { Sivu } from '../../common/host'
import type { LibraryFileRecord, OpenRecord } from '../../common/types'
import { loadMarkdownFiles, type RichTextDocument } from '../../rich-text'

export const CONTENT_PART = 'content'

/** Creates and stores the document. Returns it with the new `parseData` of the file's record. */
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

/** Returns the `parseData` of a record whose edited document is stored. */
export const richTextParseData = (
  { parseData, name }: Pick<LibraryFileRecord, 'parseData' | 'name'>,
  exportFormat: string,
): OpenRecord => ({
  // The editor shows this as the title of a text that has none. Exports leave it out, even after the record was
  // renamed.
  importedName: name,
  ...(parseData as OpenRecord | undefined),
  storageType: 'rich-text-file',
  exportFormat,
  contentFileName: CONTENT_PART,
  contentVersion: 1,
})
