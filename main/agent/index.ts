// Chats with AI services: directly, or through the agent with its tools and skills.
import type { RequestGroup } from '../host'
import { chatRequests } from './chat'
import { serviceRequests } from './services'
import { skillRequests } from './skills'

export { chatRequests } from './chat'
export { streamServiceChat } from './service-chat'
export { listAgentServices } from './services'
export { aiServices } from './services-for-plugins'

export const agentRequests: RequestGroup = (context) => ({
  ...serviceRequests,
  ...skillRequests(context),
  ...chatRequests(context),
})
