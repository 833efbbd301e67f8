// What other areas may use of the chat. Its page is not here: the route table loads it by itself.
export type { ConversationStore } from './conversations'
export { createChatStores } from './stores'
export type { ChatDocument, Conversation, ConversationScope } from './types'
