import { isEqual } from 'es-toolkit'
import { textOf } from '../../../base/values'
import type { Sivu } from '../../common/host'
import type { LibraryFileRecord } from '../../common/types'
import { getRichTextNodeText, loadMarkdownFiles, type RichTextDocument } from '../../rich-text'
import { readTextContent, resolveWorkspaceRichTextExportFormat } from './text-content'

/** Returns the text of a file as the user has edited it, or undefined while its document still matches `ownText`. */
export async function readTextEdits(
  host: Pick<Sivu, 'file'>,
  file: LibraryFileRecord,
  ownText: string,
): Promise<string | undefined> {
  const { document, isStored } = await readTextContent(host, file)
  const { buildRichTextFileDocument } = await loadMarkdownFiles()
  const format = resolveWorkspaceRichTextExportFormat(file)
  const imported = buildRichTextFileDocument(ownText, getRichTextNodeText(document.content[0]), format)
  return isStored && !isEqual(document, imported) ? writeText(document, format) : undefined
}

/** Returns the document as a file of the format. */
export async function writeText(document: RichTextDocument, format: string): Promise<string> {
  const { convertRichTextToMarkdown } = await loadMarkdownFiles()
  const [, ...blocks] = document.content
  // The editor shows plain text as a code block, whose fence is not part of the text.
  const isPlainText = format !== 'md' && blocks.every(({ type }) => type === 'codeBlock')
  return isPlainText
    ? textOf(blocks.map(getRichTextNodeText).join('\n\n'))
    : convertRichTextToMarkdown(document)
}
