// Which files outside the library the user has attached to questions on this computer. The chats of a library that he has
// added where it lay can't tell: it may be a stranger's, and its attachments would be sent with the next question.
import type { Conversation } from '../../../bridge/records'
import { type Handlers, readJson, readWorkspaceList, resolveUserDataPath, updateJson } from '../../host'
import { cleanConversations } from './foreign-records'

const MAX_FILES = 5000

const filePath = () => resolveUserDataPath('attached-files.json') // No backup holds it.

export const attachmentRequests = {
  'file.rememberAttachment': async (path) => {
    await updateJson<string[]>(filePath(), [], (paths) =>
      [...paths.filter((known) => known !== path), path].slice(-MAX_FILES),
    )
  },
} satisfies Handlers

/** The chats as the window may have them. */
export async function withOwnAttachments<T extends Conversation>(library: string, chats: T[]): Promise<T[]> {
  const workspace = readWorkspaceList().find(({ path }) => path === library)
  if (!workspace?.isAdded) return chats
  const attached = new Set(await readJson<string[]>(filePath(), []).catch(() => []))
  return cleanConversations(chats, (path) => attached.has(path)) as T[]
}
