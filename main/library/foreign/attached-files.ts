// Remembers which files outside the library the user has attached to questions on this computer. The chats of an added
// library don't prove this: they may come from a stranger, and the files that they name would be sent with the next
// question.
import { omit } from 'es-toolkit'
import { textOf } from '../../../base/values'
import type { Conversation, OpenRecord } from '../../../bridge/records'
import { type Handlers, readJson, readWorkspaceList, resolveUserDataPath, updateJson } from '../../host'
import { mapChatFiles, withoutOutsidePath } from './foreign-records'

const MAX_FILES = 5000

const filePath = () => resolveUserDataPath('attached-files.json') // This file is in no backup.

export const attachmentRequests = {
  'file.rememberAttachment': async (path) => {
    await updateJson<string[]>(filePath(), [], (paths) =>
      [...paths.filter((known) => known !== path), path].slice(-MAX_FILES),
    )
  },
} satisfies Handlers

/**
 * The paths that were withheld from the window, by library and file. They belong to another computer, which may need
 * them again.
 */
const withheldPaths = new Map<string, string>()

const keyOf = (library: string, { fileId }: OpenRecord) => `${library}\n${fileId}`

/** Returns the chats for the window. The paths of files that were not attached on this computer are withheld. */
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

/** Returns the chats as they are stored, with the paths that `withOwnAttachments` has withheld. */
export function withWithheldPaths<T extends Conversation>(library: string, chats: T[]): T[] {
  if (!withheldPaths.size) return chats
  return mapChatFiles(chats, (file) => {
    const path = file.isOnOtherComputer ? withheldPaths.get(keyOf(library, file)) : undefined
    return path ? { ...omit(file, ['isOnOtherComputer']), path } : file
  }) as T[]
}
