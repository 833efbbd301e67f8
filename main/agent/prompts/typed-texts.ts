import type { StreamChatRequest } from '../../../bridge/ai'
import { messageText } from '../chat/system-rules'

/**
 * Returns the questions that the user typed. A prompt that the program wrote or filled doesn't count, because the
 * paths and addresses in these texts become accessible to the agent.
 */
export function typedTextsOf(request: StreamChatRequest): string[] {
  if (request.outputFormat || request.contextAlreadyInjected || request.scene === 'translation') return []
  return request.messages
    .filter((message) => message?.role === 'user')
    .map(({ content }) => messageText(content))
}
