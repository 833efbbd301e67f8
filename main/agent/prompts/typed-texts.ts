import type { StreamChatRequest } from '../../../bridge/ai'
import { messageText } from '../chat/system-rules'

/** The questions of the chat, which name what the agent may reach. A prompt that the program wrote or filled is none. */
export function typedTextsOf(request: StreamChatRequest): string[] {
  if (request.outputFormat || request.contextAlreadyInjected || request.scene === 'translation') return []
  return request.messages
    .filter((message) => message?.role === 'user')
    .map(({ content }) => messageText(content))
}
