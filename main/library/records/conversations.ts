// Chats about the library as a whole lie in its root, those about one document beside that document.
import { dirname, join, relative } from 'node:path'
import type { Conversation, DocumentPlace, OpenRecord } from '../../../bridge/records'
import { type Handlers, readJson } from '../../host'
import {
  ensureFolderIn,
  findWorkspaceFilePath,
  getLibraryPath,
  readSideFile,
  sideFileToWrite,
} from '../disk/files'
import { readInLibrary } from '../disk/library-presence'
import { withMarkedFiles, withoutMarks } from '../foreign/attached-files'
import { readShared, saveShared } from '../lists/shared-files'
import { readWorkspaces } from '../workspaces/workspace-list'
import { migrateLegacyChatList } from './chat-list-migration'
import { readList, requireList, writeList } from './lists'

const LIST = 'conversations.json'

export const conversationRequests = {
  'conversation.getGlobalConversations': async () => withMarkedFiles(await readList<Conversation>(LIST)),
  'conversation.saveGlobalConversations': (list, base) =>
    writeList(LIST, withoutMarks(requireList(list)), undefined, base && withoutMarks(base)),
  'conversation.getFileConversations': async (path, workspaceId) => {
    if (!(await findWorkspaceFilePath(path, workspaceId))) return []
    const read = () => readSideFile<Conversation[]>(path, LIST, workspaceId)
    const chats = (await readShared(sharedList(path, workspaceId), read)) ?? []
    return withMarkedFiles(chats)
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
  const { library, file, requireInside } = sideFileToWrite(path, LIST, workspaceId)
  const prepare = async () => {
    await requireInside()
    await ensureFolderIn(library, dirname(file))
  }
  const chats = withoutMarks(requireList(list))
  await saveShared({ library, path: relative(library, file) }, chats, {
    prepare,
    base: base && withoutMarks(base),
  })
}

/** A chat with the list that holds it. Copies of a library have chats with the same ids. */
export interface StoredChat {
  library: string
  /** The path of the list in the library. */
  path: string
  chatId: string
}

/** Returns where a chat is stored: beside the document, or with the chats of the current library. */
export async function storedChatOf(chatId: string, document?: DocumentPlace): Promise<StoredChat> {
  const isInLibrary = document && (await findWorkspaceFilePath(document.path, document.workspaceId))
  const list = isInLibrary
    ? sharedList(document.path, document.workspaceId)
    : { library: getLibraryPath(), path: LIST }
  return { ...list, chatId }
}

/** Returns the ids of the messages of each chat in a list. Throws when its library is missing, as on an unplugged drive. */
export async function readMessageIds({
  library,
  path,
}: Pick<StoredChat, 'library' | 'path'>): Promise<Map<string, unknown[]>> {
  const workspaces = await readWorkspaces()
  if (!workspaces.some((workspace) => workspace.path === library)) return new Map()
  const chats = await readInLibrary(library, () => readJson<Conversation[]>(join(library, path), []))
  return new Map(
    chats.map((chat) => [
      chat?.chatId,
      (chat?.chatMessages ?? []).map((message) => (message as OpenRecord | null)?.messageId),
    ]),
  )
}

function sharedList(documentPath: string, workspaceId?: string) {
  const { library, file } = sideFileToWrite(documentPath, LIST, workspaceId)
  return { library, path: relative(library, file) }
}
