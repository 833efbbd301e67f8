import type { ChatContextItem, ChatMessage } from '../types'

/** What a question was about. Those of older versions name only their documents. */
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
