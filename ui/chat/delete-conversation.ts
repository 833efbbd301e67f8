import { storeMessage } from '../common/texts'
import { confirm } from '../kit'
import type { ConversationStore } from './conversations'
import type { ConversationScope } from './types'

/** Deletes a chat after the user has confirmed it. Panels that show it switch to a new chat. */
export async function confirmDeletion(store: ConversationStore, scope: ConversationScope, chatId: string) {
  const isConfirmed = await confirm({
    title: storeMessage('sivu15', '确认删除'),
    text: storeMessage('sivu16', '确定要删除这个对话吗？此操作无法撤销。'),
    action: storeMessage('sivu18', '删除'),
  })
  // If the list cannot be stored, the window's notice says so and the list retries.
  if (isConfirmed) await store.deleteConversation(scope, chatId).catch(() => {})
}
