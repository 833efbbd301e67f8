// Chats with AI services. Agents and their skills come to this area later.
import type { RequestGroup } from '../host'
import { chatRequests } from './chat'
import { serviceRequests } from './services'

export { chatRequests } from './chat'
export { aiServices } from './services-for-plugins'

export const agentRequests: RequestGroup = (context) => ({
  ...serviceRequests,
  ...chatRequests(context),
})
