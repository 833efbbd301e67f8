// Which files outside the library the user has attached to questions on this computer. The chats of a library that he has
// added where it lay can't tell: it may be a stranger's, and its attachments would be sent with the next question.
import { omit } from 'es-toolkit'
import { textOf } from '../../../base/values'
import type { Conversation, OpenRecord } from '../../../bridge/records'
import { type Handlers, readJson, readWorkspaceList, resolveUserDataPath, updateJson } from '../../host'
import { mapChatFiles, withoutOutsidePath } from './foreign-records'

const MAX_FILES = 5000

const filePath = () => resolveUserDataPath('attached-files.json') // No backup holds it.

export const attachmentRequests = {
  'file.rememberAttachment': async (path) => {
    await updateJson<string[]>(filePath(), [], (paths) =>
      [...paths.filter((known) => known !== path), path].slice(-MAX_FILES),
    )
  },
} satisfies Handlers

/** What the window was not given, by library and file. It belongs to another computer, which may need it again. */
const withheldPaths = new Map<string, string>()

const keyOf = (library: string, { fileId }: OpenRecord) => `${library}\n${fileId}`

/** The chats as the window may have them. */
export async function withOwnAttachments<T extends Conversation>(library: string, chats: T[]): Promise<T[]> {
  const workspace = readWorkspaceList().find(({ path }) => path === library)
  if (!workspace?.isAdded) return chats
  const attached = new Set(await readJson<string[]>(filePath(), []).catch(() => []))
  return mapChatFiles(chats, (file) => {
    const given = withoutOutsidePath(file, (path) => attached.has(path))
    if (given !== file && file.fileId) withheldPaths.set(keyOf(library, file), textOf(file.path))
    return given
  }) as T[]
}

/** The chats as they are stored: what `withOwnAttachments` has taken from them is back in its place. */
export function withWithheldPaths<T extends Conversation>(library: string, chats: T[]): T[] {
  if (!withheldPaths.size) return chats
  return mapChatFiles(chats, (file) => {
    const path = file.isOnOtherComputer ? withheldPaths.get(keyOf(library, file)) : undefined
    return path ? { ...omit(file, ['isOnOtherComputer']), path } : file
  }) as T[]
}
