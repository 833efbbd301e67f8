import type { ChatContextItem, ChatMessage } from '../types'

/** Returns the documents and passages of a question. Older versions stored only the documents. */
export function contextItemsOf({ contextItems, contextFiles }: ChatMessage): ChatContextItem[] {
  if (Array.isArray(contextItems) && contextItems.length) return contextItems
  if (!Array.isArray(contextFiles)) return []
  return contextFiles.map((file) => ({
    type: 'file',
    id: file.fileId || file.fileName,
    title: file.fileName || file.fileId,
    ...file,
  }))
}
