import type { ConversationSession } from '../session'
import type { ChatMessage } from '../types'
import { contextItemsOf } from './context-items'

type Session = Pick<
  ConversationSession,
  'addFileToContext' | 'addSnippet' | 'deleteMessage' | 'messages' | 'sendMessage'
>

/**
 * A question is asked anew, about the same documents and passages: in its own place when it got no answer. An answer that
 * broke off stays, since nobody knows whether the next one comes further.
 */
export async function askAgain(session: Session, question: ChatMessage) {
  // It shows at once. What could not be stored shows in the window's notice, and is sent again.
  if (session.messages.at(-1)?.messageId === question.messageId)
    session.deleteMessage(question.messageId).catch(() => {})
  for (const item of contextItemsOf(question)) {
    if (item.type === 'text') session.addSnippet({ ...item, name: item.title })
    else session.addFileToContext({ ...item, name: item.fileName } as never)
  }
  await session.sendMessage(question.content)
}
