import type { ConversationSession } from '../session'
import type { ChatMessage } from '../types'
import { contextItemsOf } from './context-items'

type Session = Pick<
  ConversationSession,
  'addFileToContext' | 'addSnippet' | 'deleteMessage' | 'messages' | 'sendMessage'
>

/**
 * Asks a question again, with the same documents and passages. A question without any answer is replaced. An incomplete
 * answer stays, because the next one may fail even earlier.
 */
export async function askAgain(session: Session, question: ChatMessage) {
  // The message disappears at once. If the list cannot be stored, the window's notice says so and the list retries.
  if (session.messages.at(-1)?.messageId === question.messageId)
    session.deleteMessage(question.messageId).catch(() => {})
  for (const item of contextItemsOf(question)) {
    if (item.type === 'text') session.addSnippet({ ...item, name: item.title })
    else session.addFileToContext({ ...item, name: item.fileName } as never)
  }
  await session.sendMessage(question.content)
}
