/*
 * Chooses what the chat says while an answer has no words yet. The choice rests on what the latest
 * question asks for and on whether the answer has already brought some reasoning.
 */
import { isMindMapRequest, isSummaryRequest } from '../../../base/request-words'
import type { TextPair } from '../../common/texts'
import type { ChatMessage } from '../types'

/** Returns the text that is shown until the first word of an answer has arrived. */
export function waitingText(messages: readonly ChatMessage[]): TextPair {
  const question = messages.findLast(({ role }) => role === 'user')?.content ?? ''
  const last = messages.at(-1)
  // Reasoning that is only white space does not count, and neither does that of an earlier answer,
  // because only the last message is examined.
  const hasThought = last?.role === 'assistant' && Boolean(last.reasoning?.trim())
  // This test comes first, so a question that matches both kinds of request gets the text for mind
  // maps.
  if (isMindMapRequest(question))
    return hasThought
      ? ['sivu1668', '思考完成，正在整理思维导图...']
      : ['sivu1662', '正在读取文档并生成思维导图...']
  if (isSummaryRequest(question))
    return hasThought ? ['sivu1669', '思考完成，正在整理总结...'] : ['sivu1661', '正在读取文档并整理总结...']
  return hasThought ? ['sivu1667', '思考完成，正在整理回复...'] : ['sivu1660', '正在思考中...']
}
