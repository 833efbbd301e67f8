import { isEqual } from 'es-toolkit'
import { textOf } from '../../../base/values'
import type { Sivu } from '../../common/host'
import type { LibraryFileRecord } from '../../common/types'
import { getRichTextNodeText, loadMarkdownFiles } from '../../rich-text'
import { readTextContent, resolveWorkspaceRichTextExportFormat } from './text-content'

/** Returns the text of a file as the user has edited it, or undefined while its document still matches `ownText`. */
export async function readTextEdits(
  host: Pick<Sivu, 'file'>,
  file: LibraryFileRecord,
  ownText: string,
): Promise<string | undefined> {
  const { document, isStored } = await readTextContent(host, file)
  const { buildRichTextFileDocument, convertRichTextToMarkdown } = await loadMarkdownFiles()
  const format = resolveWorkspaceRichTextExportFormat(file)
  const [title, ...blocks] = document.content
  const imported = buildRichTextFileDocument(ownText, getRichTextNodeText(title), format)
  if (!isStored || isEqual(document, imported)) return undefined
  // The editor shows plain text as a code block, whose fence is not part of the text.
  const isPlainText = format !== 'md' && blocks.every(({ type }) => type === 'codeBlock')
  return isPlainText
    ? textOf(blocks.map(getRichTextNodeText).join('\n\n'))
    : convertRichTextToMarkdown(document)
}
