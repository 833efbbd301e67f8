// Chats about the library as a whole lie in its root, those about one document beside that document.
import type { Conversation } from '../../../bridge/records'
import { type Handlers, jsonSlices, replaceFile } from '../../host'
import { ensureFolderIn, readSideFile, resolveWorkspaceFilePath, sideFile } from '../disk/files'
import { migrateLegacyChatList } from './chat-list-migration'
import { readList, requireList, writeList } from './lists'

export const conversationRequests = {
  'conversation.getGlobalConversations': () => readList('conversations.json'),
  'conversation.saveGlobalConversations': (list) => writeList('conversations.json', list),
  'conversation.getFileConversations': async (path, workspaceId) =>
    (await readSideFile<Conversation[]>(path, 'conversations.json', workspaceId)) ?? [],
  'conversation.saveFileConversations': saveFileConversations,
  'conversation.migrateLegacyChatList': migrateLegacyChatList,
} satisfies Handlers

async function saveFileConversations(path: string, workspaceId: string | undefined, list: Conversation[]) {
  const { dataDest, dirPath } = resolveWorkspaceFilePath(path, workspaceId)
  requireList(list)
  await replaceFile(sideFile(path, 'conversations.json', workspaceId), async () => {
    await ensureFolderIn(dataDest, dirPath)
    return jsonSlices(list, 0)
  })
}
