/*
 * Converts a note's rich text to Markdown and hands it to the host with the names of the pictures
 * that the text uses. An empty note throws, and the error goes to reportExport.
 */
import { host } from '../../common/host'
import { storeMessage } from '../../common/texts'
import type { NoteData } from '../../common/types'
import { extractImageFilenamesFromMarkdown, reportExport } from '../../library'
import { loadMarkdownFiles, type RichTextDocument } from '../../rich-text'

/** Asks for a place, and writes the note there as Markdown with its pictures. */
export const exportNote = (note: NoteData) =>
  reportExport(() => exportNoteToMarkdown(note), storeMessage('sivu236', '笔记导出成功'))

async function exportNoteToMarkdown({ noteId, title, content }: NoteData) {
  if (!content) throw new Error(storeMessage('sivu2845', '笔记内容为空'))
  const name = title || '未命名笔记'
  const { convertRichTextToMarkdown } = await loadMarkdownFiles()
  // An empty title would leave a bare "# " on top, so it is cut and the name takes its place.
  const text = convertRichTextToMarkdown(content as RichTextDocument).replace(/^# *\n+/, '')
  const markdown = text.startsWith('#') ? text : `# ${name}\n\n${text}`
  return host.file.exportNoteWithImages(markdown, noteId, name, extractImageFilenamesFromMarkdown(markdown))
}
