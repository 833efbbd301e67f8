/*
 * Saves an answer as a Markdown file in three steps: a save dialog with a proposed name, the
 * writing, and a toast with the result. The proposed name and a heading added to the text both
 * come from toFileName.
 */
import { describeError } from '../../common/errors/describe-error'
import { sanitizeOutputFileName } from '../../common/file-names'
import { host } from '../../common/host'
import { storeMessage } from '../../common/texts'
import { toast } from '../../kit'

const FALLBACK_NAME = 'chat-message'

/** Asks for a place, and writes the answer there. */
export async function exportMessageAsMarkdown(text: string) {
  try {
    const chosen = await host.openDialog('showSaveDialogSync', {
      title: storeMessage('sivu4', '导出为 Markdown'),
      defaultPath: `${toFileName(text)}-${new Date().toISOString().replace(/[:.]/g, '-')}.md`,
      filters: [
        { name: storeMessage('sivu4541', '{{kind}} 文件', { kind: 'Markdown' }), extensions: ['md'] },
        { name: storeMessage('sivu4540', '所有文件'), extensions: ['*'] },
      ],
    })
    // Without a single chosen path the export ends with no toast.
    if (!chosen || Array.isArray(chosen) || !chosen.path) return
    // "notes" becomes "notes.md", while "notes.MD" stays as it is.
    const path = /\.md$/i.test(chosen.path) ? chosen.path : `${chosen.path}.md`
    await host.file.saveExtFile(path, { fileName: '', data: withHeading(text), ext: 'md' }, true)
    toast.success(storeMessage('sivu5', '导出成功'))
  } catch (error) {
    const reason = describeError(error) || storeMessage('sivu7', '未知错误')
    toast.error(storeMessage('sivu6', '导出失败'), reason)
  }
}

/** Returns the first heading, without characters that systems refuse in file names. */
export function toFileName(text: string): string {
  // The blanks exclude line breaks, so a lone "#" cannot take the next line as its title.
  const title = /^[^\S\n]*#{1,6}[^\S\n]+(\S.*)$/m.exec(text)?.[1] ?? FALLBACK_NAME
  return sanitizeOutputFileName(title) || FALLBACK_NAME
}

/**
 * Unlike toFileName, this test accepts no blanks before the # signs.
 */
export const withHeading = (text: string): string =>
  /^#{1,6}\s/m.test(text) ? text : `# ${toFileName(text)}\n\n${text}`
