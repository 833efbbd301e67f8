import { host } from '../../common/host'
import { storeMessage } from '../../common/texts'
import type { NoteData } from '../../common/types'
import { toast } from '../../kit'
import { extractImageFilenamesFromMarkdown } from '../../library'
import type { RichTextDocument } from '../../rich-text'
import { convertRichTextToMarkdown } from './to-markdown'

/** Asks where the note shall be kept, and writes it there as Markdown, together with its pictures. */
export async function exportNote({ noteId, title, content }: NoteData) {
  try {
    const text = convertRichTextToMarkdown(content as RichTextDocument).replace(/^# *\n+/, '')
    const markdown = text.startsWith('#') ? text : `# ${title}\n\n${text}`
    const { success, canceled, message } = await host.file.exportNoteWithImages(
      markdown,
      noteId,
      title || '未命名笔记',
      extractImageFilenamesFromMarkdown(markdown),
    )
    if (success) toast.success(storeMessage('sivu5', '导出成功'), storeMessage('sivu236', '笔记导出成功'))
    else if (!canceled) throw new Error(message)
  } catch (error) {
    console.error('导出笔记失败:', error)
    const reason = (error as Error).message || storeMessage('sivu7', '未知错误')
    toast.error(storeMessage('sivu6', '导出失败'), reason)
  }
}
