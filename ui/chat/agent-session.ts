import type { ChatPlace } from '../../bridge/ai'
import type { Sivu } from '../common/host'
import type { ConversationScope } from './types'

/** Tells the host where a chat is stored. */
export function placeOfChat({ file }: ConversationScope, signalId: string): ChatPlace {
  if (!file?.path) return { signalId }
  return { signalId, chatDocument: { path: file.path, workspaceId: file.workspaceId || undefined } }
}

/**
 * Removes the agent's session of a chat, which still contains what was deleted. The host also removes it later, when the
 * next question is asked or the host starts.
 */
export async function forgetAgentSession(host: Sivu, scope: ConversationScope, chatId: string) {
  const reply = await host.agent.forgetChat(placeOfChat(scope, chatId))
  if (!reply.success) console.error('The session of the agent was not removed:', reply.error)
}
