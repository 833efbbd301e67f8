import type { Sivu } from '../common/host'
import type { DataStore, WorkspaceSession } from '../library'
import { ConversationStore } from './conversations'
import { PushRouter } from './push-router'
import { QuestionStore } from './questions'
import { ChatRuns } from './runs'

export function createChatStores(host: Sivu, session: WorkspaceSession, dataStore: DataStore) {
  const conversationStore = new ConversationStore(host, session)
  return {
    conversationStore,
    chatRuns: new ChatRuns(host, session, conversationStore, dataStore),
    questionStore: new QuestionStore(host, session),
    pushRouter: new PushRouter(host, (chatId) => Boolean(conversationStore.getConversation(chatId))),
  }
}
