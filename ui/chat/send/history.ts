// Chooses the earlier messages that are sent with a question.
import type { ChatRequestMessage } from '../../../bridge/ai'
import { withThinkingApart } from '../stored-thinking'
import type { ChatMessage, ChatMode } from '../types'

/** Some services refuse a chat that begins with an answer. */
const DELETED_QUESTION: ChatRequestMessage = { role: 'user', content: '[This question was deleted.]' }

/** Leaves out each question that was asked again, with its incomplete answer, so that the model gets it only once. */
export function historyOf(question: ChatMessage, earlier: readonly ChatMessage[]): ChatMessage[] {
  const repeated = new Set([question.repeatedId])
  for (const [index, { repeatedId }] of earlier.entries()) {
    const isAnswered = earlier[index + 1]?.role === 'assistant'
    if (isAnswered) repeated.add(repeatedId)
  }
  let isRepeated = false
  return earlier.filter(({ role, messageId }) => {
    if (role === 'user') isRepeated = repeated.has(messageId)
    return !isRepeated
  })
}

export function toRequestMessages(history: readonly ChatMessage[], mode: ChatMode): ChatRequestMessage[] {
  const messages = history
    .map(withThinkingApart)
    .map(({ role, content, messageId }) => ({ role, content, messageId }))
  const isQuestionMissing = mode === 'service' && messages[0]?.role === 'assistant'
  return isQuestionMissing ? [DELETED_QUESTION, ...messages] : messages
}
