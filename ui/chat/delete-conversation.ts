import { storeMessage } from '../common/texts'
import { confirm } from '../kit'
import type { ConversationStore } from './conversations'
import type { ConversationScope } from './types'

/** Panels that show the chat turn to an empty one by themselves. */
export async function confirmDeletion(store: ConversationStore, scope: ConversationScope, chatId: string) {
  const isWanted = await confirm({
    title: storeMessage('sivu15', '确认删除'),
    text: storeMessage('sivu16', '确定要删除这个对话吗？此操作无法撤销。'),
    action: storeMessage('sivu18', '删除'),
  })
  // What could not be stored shows in the window's notice, and is sent again.
  if (isWanted) await store.deleteConversation(scope, chatId).catch(() => {})
}
