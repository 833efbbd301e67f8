// The parts of the chat that other areas may use. Its page is not exported: the route table loads it on demand.

export { createChatStores } from './stores'
export type { Conversation } from './types'
