// Chats about the library as a whole lie in its root, those about one document beside that document.
import { relative } from 'node:path'
import type { Conversation } from '../../../bridge/records'
import type { Handlers } from '../../host'
import {
  ensureFolderIn,
  findWorkspaceFilePath,
  getLibraryPath,
  readSideFile,
  resolveWorkspaceFilePath,
  sideFile,
} from '../disk/files'
import { withOwnAttachments, withWithheldPaths } from '../foreign/attached-files'
import { readShared, saveShared } from '../lists/shared-files'
import { currentLibrary } from '../workspaces/workspace-list'
import { migrateLegacyChatList } from './chat-list-migration'
import { readList, requireList, writeList } from './lists'

const LIST = 'conversations.json'

export const conversationRequests = {
  'conversation.getGlobalConversations': async () =>
    withOwnAttachments(await currentLibrary(), await readList<Conversation>(LIST)),
  'conversation.saveGlobalConversations': (list, base) =>
    writeList(LIST, withWithheldPaths(getLibraryPath(), requireList(list)), undefined, base),
  'conversation.getFileConversations': async (path, workspaceId) => {
    if (!findWorkspaceFilePath(path, workspaceId)) return []
    const read = () => readSideFile<Conversation[]>(path, LIST, workspaceId)
    const chats = (await readShared(sharedList(path, workspaceId), read)) ?? []
    return withOwnAttachments(getLibraryPath(workspaceId), chats)
  },
  'conversation.saveFileConversations': saveFileConversations,
  'conversation.migrateLegacyChatList': migrateLegacyChatList,
} satisfies Handlers

async function saveFileConversations(
  path: string,
  workspaceId: string | undefined,
  list: Conversation[],
  base?: Conversation[],
) {
  const { dataDest, dirPath } = resolveWorkspaceFilePath(path, workspaceId)
  const prepare = () => ensureFolderIn(dataDest, dirPath)
  const chats = withWithheldPaths(getLibraryPath(workspaceId), requireList(list))
  await saveShared(sharedList(path, workspaceId), chats, { prepare, base })
}

function sharedList(documentPath: string, workspaceId?: string) {
  const library = getLibraryPath(workspaceId)
  return { library, path: relative(library, sideFile(documentPath, LIST, workspaceId)) }
}
