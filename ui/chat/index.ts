// What other areas may use of the chat. Its page is not here: the route table loads it by itself.

export { createChatStores } from './stores'
export type { Conversation } from './types'
