// Chats may come from a stranger or another computer, and name files that were never attached here. The window gets them
// marked, so that it can say why they are not sent.
import { omit } from 'es-toolkit'
import { isRecord, textOf } from '../../../base/values'
import type { Conversation, OpenRecord } from '../../../bridge/records'
import { outsideFileTest } from '../disk/outside-files'

/** Only a file of a library has a workspace. Any other path, also a relative one, may lead to a file of the user's. */
export const isOutsideFile = ({ path, workspaceId }: OpenRecord): boolean =>
  Boolean(textOf(path)) && !(typeof workspaceId === 'string' && workspaceId.trim())

export async function withMarkedFiles<T extends Conversation>(chats: T[]): Promise<T[]> {
  const isAttachedHere = await outsideFileTest()
  return mapChatFiles(chats, (file) =>
    isOutsideFile(file) && !isAttachedHere(textOf(file.path)) ? { ...file, isOnOtherComputer: true } : file,
  )
}

/** Returns the chats as they are stored. Earlier versions have stored the mark in place of the path. */
export const withoutMarks = <T extends Conversation>(chats: T[]): T[] =>
  mapChatFiles(chats, (file) =>
    file.isOnOtherComputer && file.path ? omit(file, ['isOnOtherComputer']) : file,
  )

const mapChatFiles = <T extends Conversation>(chats: T[], change: Change): T[] =>
  mapRecords(chats, (chat) =>
    withChanges(chat, {
      contexts: mapRecords(chat.contexts, change),
      chatMessages: mapRecords(chat.chatMessages, (message) =>
        withChanges(message, {
          contextFiles: mapRecords(message.contextFiles, change),
          contextItems: mapRecords(message.contextItems, change),
        }),
      ),
    }),
  ) as T[]

type Change = (record: OpenRecord) => OpenRecord

/** Returns the same list when nothing changes, and anything that is no list as it is. */
function mapRecords(list: unknown, change: Change): unknown {
  if (!Array.isArray(list)) return list
  const changed = list.map((entry) => (isRecord(entry) ? change(entry) : entry))
  return changed.every((entry, index) => entry === list[index]) ? list : changed
}

/** Returns the same record when none of the fields changes. */
function withChanges(record: OpenRecord, changes: OpenRecord): OpenRecord {
  const isSame = Object.entries(changes).every(([field, value]) => record[field] === value)
  return isSame ? record : { ...record, ...changes }
}
