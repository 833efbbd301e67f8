// A Markdown, text or JSON file is edited as a document of the rich-text editor, which lies beside it. The file itself is
// never rewritten.
import type { Sivu } from '../../common/host'
import type { LibraryFileRecord, OpenRecord } from '../../common/types'
import { buildRichTextFileDocument, type RichTextDocument } from '../../rich-text'

const CONTENT = 'content'

/** Makes the document and returns it with what the file's record then says about it. */
export async function storeMarkdownContent(
  host: Sivu,
  { path, name, ext, workspaceId, parseData }: LibraryFileRecord,
  text: string,
): Promise<{ document: RichTextDocument; parseData: OpenRecord }> {
  const exportFormat = ext?.replace(/^\./, '') || 'md'
  const document = buildRichTextFileDocument(text, name || undefined, exportFormat)
  await host.file.saveFileData(path, { fileName: CONTENT, contents: document }, workspaceId)
  return {
    document,
    parseData: {
      ...(parseData as OpenRecord | undefined),
      ...{ storageType: 'rich-text-file', exportFormat, contentFileName: CONTENT, contentVersion: 1 },
    },
  }
}
