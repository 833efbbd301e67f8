// Remembers which chat each stored session of the agent belongs to, and which messages it holds. A session is resumed
// only while its chat shows exactly these messages, and is removed when the chat or one of them is deleted.
import { join } from 'node:path'
import { differenceBy, groupBy, isEqual } from 'es-toolkit'
import { appLogger, ensureFolder, loadUnlessDamaged, pathExists, settled, updateJson } from '../../host'
import { onDocumentsErased, onWorkspaceListChange, readMessageIds, type StoredChat } from '../../library'
import { agentHomeFolder } from '../home'
import { removeOtherRecords, removeSessionRecord } from '../runner'

export interface StoredSession {
  sdkSessionId: string
  /** No other chat uses the session. A copy of the chat in another library gets its own. */
  chat: StoredChat
  /** Other services refuse the reasoning that is part of the session. */
  serviceId: string
  /** Oldest first. The last one is the answer. */
  messageIds: string[]
}

/**
 * Returns whether the session holds these messages and nothing else. It is then no longer listed with them, because its
 * next turn adds a question at once, and the answer may never become complete.
 */
export async function resumeSession(session: StoredSession): Promise<boolean> {
  if (!(await readSessions()).some((one) => isEqual(one, session))) return false
  const resumed = { ...session, messageIds: [...session.messageIds, UNFINISHED_TURN] }
  await keepSessions((one) => !isEqual(one, session), resumed)
  return true
}

/** Stands for the messages of a turn, so that the list equals the messages of no chat. */
const UNFINISHED_TURN = ''

/**
 * Stores the session in place of the chat's earlier one. If messages that it holds were deleted meanwhile, it is removed
 * again soon.
 */
export async function storeSession(session: StoredSession) {
  await keepSessions((one) => one === session || !isEqual(one.chat, session.chat), session)
  removeOutdated([session]).catch((error) => appLogger.warn('A session was not checked:', error))
}

/** Removes a session, unless it belongs to another chat. */
export async function removeSession(sdkSessionId: string, chat: StoredChat) {
  const session = { sdkSessionId, chat, serviceId: '', messageIds: [] }
  await keepSessions((one) => one.sdkSessionId !== sdkSessionId || !isEqual(one.chat, chat), session)
}

export async function forgetChat(chat: StoredChat) {
  if (await pathExists(listPath())) await keepSessions((one) => !isEqual(one.chat, chat))
}

/** Removes the sessions of deleted chats: now, and whenever documents or workspaces are deleted. */
export function removeSessionsOfDeletedChats() {
  const removeDeleted = () => {
    forgetDeletedChats().catch((error) =>
      appLogger.warn('The sessions of deleted chats were not removed:', error),
    )
  }
  onDocumentsErased(removeDeleted)
  onWorkspaceListChange(removeDeleted)
  setTimeout(removeDeleted, CLEAN_UP_DELAY_MS).unref()
}

const CLEAN_UP_DELAY_MS = 10_000 // The disk is busy enough during the start.

async function forgetDeletedChats() {
  const byList = groupBy(await readSessions(), ({ chat }) => join(chat.library, chat.path))
  for (const sessions of Object.values(byList)) await removeOutdated(sessions)
  await removeOtherRecords((await readSessions()).map(({ sdkSessionId }) => sdkSessionId))
}

/**
 * Removes the sessions whose chat, a question or an earlier answer was deleted. All their chats must be in one list, which
 * is read only once, because it can be long.
 */
async function removeOutdated(sessions: StoredSession[]) {
  const [first] = sessions
  // No turn can begin or end while the stored sessions are being changed, and a library on a network drive may take long
  // to answer. So it is read before that.
  const stored = first && (await readMessageIds(first.chat).catch(() => undefined)) // It may be on an unplugged drive.
  if (!stored) return
  const outdated = sessions.filter(({ chat, messageIds }) => {
    const ids = stored.get(chat.chatId) ?? []
    // The window stores the last answer only after the turn has ended.
    return !messageIds.slice(0, -1).every((id) => ids.includes(id))
  })
  if (outdated.length) await keepSessions((one) => !outdated.some((other) => isEqual(one, other)))
}

/** Also removes the records of all sessions that are not kept. */
async function keepSessions(isKept: (session: StoredSession) => boolean, ...added: StoredSession[]) {
  let all: StoredSession[] = []
  await ensureFolder(agentHomeFolder())
  const kept = await updateJson<StoredSession[]>(
    listPath(),
    [],
    (sessions) => {
      all = [...sessions, ...added]
      return all.filter(isKept)
    },
    0,
    loadUnlessDamaged,
  )
  const removed = differenceBy(all, kept, ({ sdkSessionId }) => sdkSessionId)
  for (const { sdkSessionId } of removed) await removeSessionRecord(sdkSessionId)
}

async function readSessions(): Promise<StoredSession[]> {
  await settled(listPath())
  return loadUnlessDamaged(listPath(), [])
}

const listPath = () => join(agentHomeFolder(), 'chat-sessions.json')
