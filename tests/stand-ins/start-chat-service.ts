import { startStandIn } from './start-stand-in'

export type { ServiceLogEntry } from './start-stand-in'

/** The stand-in for an AI service of any kind. */
export const startChatService = () => startStandIn('chat-service.mjs')
