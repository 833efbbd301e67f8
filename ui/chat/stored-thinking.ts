import { splitThinking } from '../../base/thinking'
import type { ChatMessage } from './types'

/** Older versions stored what a model had thought as a part of its answer. This returns the two apart. */
export function withThinkingApart(message: ChatMessage): ChatMessage {
  if (message.role === 'user') return message
  const { thinking, answer = '' } = splitThinking(message.content)
  return thinking ? { ...message, content: answer, reasoning: message.reasoning || thinking } : message
}
