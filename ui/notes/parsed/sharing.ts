// Takes the text of a converted document out of the application: to the clipboard, or into an archive.
import { host } from '../../common/host'
import { storeMessage } from '../../common/texts'
import { copyText } from '../../kit'
import { extractImageFilenamesFromMarkdown, reportExport, workspaceFileExportBaseName } from '../../library'
import type { ExportMode } from '../../translation'
import { withoutRoot } from '../export/zip-names'
import { convertJSONToMarkdown } from './model/item-markdown'
import type { ParsedDocument } from './parsed-document'

/**
 * Uses the stored records, not `shown`, so texts received during a run are left out until they are
 * stored. In the original mode no translation is chosen and the records are empty.
 */
export function copyDocument({ items, translations }: ParsedDocument) {
  const records = translations.recordsOf(translations.translateParams?.translateId)
  return copyText(convertJSONToMarkdown(items, translations.viewMode, records))
}

/** Exports the converter's own Markdown with all its pictures. */
export const exportOriginal = ({ file, paths }: ParsedDocument) =>
  reportExport(async () => {
    // A missing path and an unreadable file end in the same error. An empty string passes the
    // check, so an empty document can still be exported.
    const markdown = paths.mdPath ? await host.file.readFile(paths.mdPath, 'utf-8') : null
    if (typeof markdown !== 'string') throw new Error(storeMessage('sivu13', '文件不存在'))
    return host.file.exportMarkdownBundle({
      markdown,
      fileName: workspaceFileExportBaseName(file),
      documentExtension: 'md',
      imageDirectory: withoutRoot(paths.imagePath),
      workspaceId: file.workspaceId,
    })
  })

/**
 * The translation and mode come from the caller, so the export doesn't depend on what the panel
 * shows.
 */
export const exportTranslation = (document: ParsedDocument, translateId: string, mode: ExportMode) =>
  reportExport(() => {
    const { file, paths, items, translations } = document
    const markdown = convertJSONToMarkdown(items, mode, translations.recordsOf(translateId))
    // The picture names are taken from the Markdown built above, so it has to exist first. The
    // mode at the end of the file name keeps it apart from that of `exportOriginal`.
    return host.file.exportMarkdownBundle({
      markdown,
      fileName: `${workspaceFileExportBaseName(file)}-${mode}`,
      documentExtension: 'md',
      usedImages: extractImageFilenamesFromMarkdown(markdown),
      imageDirectory: withoutRoot(paths.imagePath),
      workspaceId: file.workspaceId,
    })
  })
