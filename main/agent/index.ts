// Chats with AI services, either directly or through the agent with its tools and skills.
import type { RequestGroup } from '../host'
import { chatRequests } from './chat/chat'
import { removeSessionsOfDeletedChats } from './chat/stored-sessions'
import { serviceRequests } from './services/services'
import { skillRequests } from './skills'

export { chatRequests } from './chat/chat'
export { streamServiceChat } from './chat/service-chat'
export { listAgentServices } from './services/services'
export { aiServices } from './services/services-for-plugins'

export const agentRequests: RequestGroup = (context) => {
  removeSessionsOfDeletedChats()
  return { ...serviceRequests, ...skillRequests(context), ...chatRequests(context) }
}
