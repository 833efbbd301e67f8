// Chooses the earlier messages that are sent with a question.
import type { ChatContentPart, ChatRequestMessage } from '../../../bridge/ai'
import { withThinkingApart } from '../stored-thinking'
import type { ChatMessage, ChatMode } from '../types'
import { passagesOf } from './documents'

/** Some services refuse a chat that begins with an answer. */
const DELETED_QUESTION: ChatRequestMessage = { role: 'user', content: '[This question was deleted.]' }

/**
 * Leaves out each question that was asked again, with its incomplete answer, so that the model gets it only once, and
 * questions that are too long for the model.
 */
export function historyOf(
  question: ChatMessage,
  earlier: readonly ChatMessage[],
  model: string,
): ChatMessage[] {
  const repeated = new Set([question.repeatedId])
  for (const [index, { repeatedId }] of earlier.entries()) {
    const isAnswered = earlier[index + 1]?.role === 'assistant'
    if (isAnswered) repeated.add(repeatedId)
  }
  let isLeftOut = false
  return earlier.filter(({ role, messageId, omissions = [] }) => {
    if (role === 'user')
      isLeftOut =
        repeated.has(messageId) ||
        omissions.some((one) => one.kind === 'refusedQuestion' && one.model === model)
    return !isLeftOut
  })
}

export function toRequestMessages(
  history: readonly ChatMessage[],
  question: ChatMessage,
  mode: ChatMode,
  pictures: { owner?: ChatMessage; parts: ChatContentPart[] },
): ChatRequestMessage[] {
  const messages = [...history, question].map((message): ChatRequestMessage => {
    const { role, content: text, messageId } = withThinkingApart(message)
    const parts = message === pictures.owner ? pictures.parts : []
    const content = parts.length ? [{ type: 'text' as const, text }, ...parts] : text
    const passages = mode === 'agent' && message !== question ? passagesOf(message) : []
    return { role, content, messageId, ...(passages.length && { passages }) }
  })
  const isQuestionMissing = mode === 'service' && messages[0]?.role === 'assistant'
  return isQuestionMissing ? [DELETED_QUESTION, ...messages] : messages
}
