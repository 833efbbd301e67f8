import type { AnnotationComment, AnnotationRecord } from './types'

/** Returns the note that other programs show for an annotation: its thread, with one paragraph for each comment. */
export function getAnnotationContents({ comments, comment, text, authorName }: AnnotationRecord): string {
  const thread = (Array.isArray(comments) ? comments : []).filter((entry) => entry.text?.trim())
  if (!thread.length) return comment || text || ''
  return thread.map((entry) => toParagraph(entry, authorName)).join('\n\n')
}

/** Returns the comment as the note of an exported annotation holds it. */
export function toParagraph(
  { text, authorName, modified, dateCreated }: AnnotationComment,
  owner: string,
): string {
  const [day = ''] = (modified || dateCreated || '').split('T')
  const label = [(authorName || owner || '').trim(), day].filter(Boolean).join(' / ')
  return label ? `${label}: ${text.trim()}` : text.trim()
}

/** Replaces halves of characters, which damaged fonts give. With one of them a PDF's whole text would be unreadable. */
export const withWholeCharacters = (text: string) => text.replace(/\p{Surrogate}/gu, '\ufffd')
