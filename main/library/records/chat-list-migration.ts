// Older versions kept all chats of a library in one list. This list is split once: chats about a document move to that
// document, and the others stay with the library.
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { Conversation, DocumentPlace, OpenRecord } from '../../../bridge/records'
import { pathExists, readJson, updateJson } from '../../host'
import { ensureFolderIn, findWorkspaceFilePath, resolveWorkspaceFilePath, sideFile } from '../disk/files'
import { currentLibrary } from '../workspaces/workspace-list'
import { loadList } from './lists'

/**
 * Moves chats from one old list into the lists in use now. Usable entries are brought into a
 * common shape, matched to a document or to the library, and merged group by group into what is
 * already stored there. The old list is read before anything is written and removed only after the
 * last merge, so an error on the way leaves it for the next run.
 */
const FILE = 'conversations.json'

/** Can run again after a failure, because it then writes the same lists. */
export async function migrateLegacyChatList() {
  const library = await currentLibrary()
  const legacy = join(library, 'chatList.json')
  if (!(await pathExists(legacy))) return { migrated: false, globalCount: 0, fileCount: 0 }
  const { global, documents } = await sortByTarget(await readJson<unknown>(legacy, []))
  await mergeInto(join(library, FILE), global)
  for (const { place, conversations } of documents) {
    const { dataDest, dirPath } = await resolveWorkspaceFilePath(place.path, place.workspaceId)
    await ensureFolderIn(dataDest, dirPath)
    await mergeInto(await sideFile(place.path, FILE, place.workspaceId), conversations)
  }
  await rm(legacy)
  // The two counts differ in kind: `globalCount` counts chats, `fileCount` counts documents. Three
  // chats about two documents give a `fileCount` of 2.
  return { migrated: true, globalCount: global.length, fileCount: documents.length }
}

interface DocumentChats {
  place: DocumentPlace
  conversations: Conversation[]
}

async function sortByTarget(list: unknown): Promise<{ global: Conversation[]; documents: DocumentChats[] }> {
  const global: Conversation[] = []
  const documents = new Map<string, DocumentChats>()
  for (const conversation of (Array.isArray(list) ? list : []).map(normalizeLegacyConversation)) {
    if (!conversation) continue
    const place = await resolveLegacyChatTarget(conversation)
    if (!place) {
      global.push(conversation)
      continue
    }
    // The same path can exist in two libraries, so both parts make the key: '/pdf/a/a.pdf' gives
    // [null,"/pdf/a/a.pdf"] without a library id and ["other","/pdf/a/a.pdf"] with one.
    const key = JSON.stringify([place.workspaceId, place.path])
    const chats = documents.get(key) ?? { place, conversations: [] }
    chats.conversations.push(conversation)
    documents.set(key, chats)
  }
  return { global, documents: [...documents.values()] }
}

interface LegacyConversation extends Conversation {
  contexts: OpenRecord[]
}

/**
 * Builds a new object, so fields that aren't named here don't reach the new lists. An entry
 * without a chat id is dropped, because the merge tells chats apart by that id.
 */
function normalizeLegacyConversation(entry: OpenRecord | null): LegacyConversation | undefined {
  const chatId = trimmed(entry?.chatId)
  if (!entry || !chatId) return undefined
  const fileId = trimmed(entry.fileId)
  return {
    chatId,
    name: trimmed(entry.name) || 'New Chat',
    updateTime: (entry.updateTime as number | undefined) ?? Date.now(),
    chatMessages: Array.isArray(entry.chatMessages) ? entry.chatMessages : [],
    contexts: Array.isArray(entry.contexts) ? entry.contexts : [],
    ...(fileId && { fileId }),
  }
}

/**
 * Returns the document that a conversation is about, or undefined when there is none or its path leads out of the
 * library.
 */
async function resolveLegacyChatTarget({
  fileId,
  contexts,
}: LegacyConversation): Promise<DocumentPlace | undefined> {
  if (!fileId) return undefined
  const withPath = contexts.filter((context) => trimmed(context?.path))
  // The context of the chat's own file wins over an earlier one about another file. When none
  // matches, the first context with a path decides.
  const context = withPath.find((one) => trimmed(one.fileId) === fileId) ?? withPath[0]
  if (!context) return undefined
  const workspaceId = trimmed(context.workspaceId) || undefined
  const path = String(context.path)
  return (await findWorkspaceFilePath(path, workspaceId)) && { path, workspaceId }
}

const trimmed = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value).trim() : ''

const mergeInto = (path: string, incoming: Conversation[]) =>
  updateJson<Conversation[]>(path, [], (known) => mergeConversationLists(known, incoming), 0, loadList)

/**
 * An incoming chat replaces a stored one as a whole, and only when it is at least as new: 5
 * replaces a stored 5, but 8 doesn't replace a stored 9.
 */
function mergeConversationLists(existing: Conversation[], incoming: Conversation[]): Conversation[] {
  const merged = new Map(existing.filter((one) => trimmed(one?.chatId)).map((one) => [one.chatId, one]))
  for (const conversation of incoming) {
    const known = merged.get(conversation.chatId)
    if (!known || timeOf(conversation) >= timeOf(known)) merged.set(conversation.chatId, conversation)
  }
  return [...merged.values()].sort((a, b) => timeOf(b) - timeOf(a))
}

/**
 * An unreadable date counts as 0, because NaN would upset the comparison and the sort above.
 */
const timeOf = ({ updateTime }: Conversation): number => new Date(updateTime).getTime() || 0
