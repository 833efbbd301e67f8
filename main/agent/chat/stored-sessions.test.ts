// Which sessions of the agent stay on the disk when chats, documents and workspaces are deleted.
import { execFileSync } from 'node:child_process'
import { mkdirSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { DocumentPlace } from '../../../bridge/records'
import { defaultLibraryPath, resolveUserDataPath } from '../../host'
import { ownUserData } from '../../host/testing/own-user-data'
import { storedChatOf } from '../../library'
import { ask } from '../../library/testing/ask'
import { agentHomeFolder } from '../home'
import { forgetChat, removeSessionsOfDeletedChats, resumeSession, storeSession } from './stored-sessions'

ownUserData()

const records = () => join(agentHomeFolder(), 'projects/library')
/**
 * Sorted, because the order that readdirSync gives is not fixed. The expected lists below are in
 * sorted order too.
 */
const kept = () => readdirSync(records()).sort()

// The list chat-sessions.json is in the same folder, so this clears the remembered sessions along
// with their records.
beforeEach(() => {
  rmSync(agentHomeFolder(), { recursive: true, force: true })
  mkdirSync(records(), { recursive: true })
})

/**
 * A record is a folder and a .jsonl file of the same name. both returns this pair, so a kept
 * session counts as two entries.
 */
function writeRecord(name: string) {
  mkdirSync(join(records(), name, 'subagents'), { recursive: true })
  writeFileSync(join(records(), `${name}.jsonl`), '')
}

/** Stores a chat of one question and one answer, and then the agent's session of it. */
async function keepChat(sdkSessionId: string, document?: DocumentPlace, messageIds = ['question', 'answer']) {
  // The stored chat has these two messages whatever messageIds says, so a test can give the
  // session an id that the chat lacks.
  const chatMessages = ['question', 'answer'].map((messageId) => ({ messageId }))
  const list = [{ chatId: 'chat', name: '', updateTime: 1, chatMessages }]
  if (document) await ask('conversation.saveFileConversations', document.path, document.workspaceId, list)
  else await ask('conversation.saveGlobalConversations', list)
  writeRecord(sdkSessionId)
  const chat = await storedChatOf('chat', document)
  await storeSession({ sdkSessionId, chat, serviceId: 'own', messageIds })
  return chat
}

const both = (name: string) => [name, `${name}.jsonl`]

test('a chat has one session, which goes with it and leaves those of other chats alone', async () => {
  await keepChat('of-a-document', { path: '/pdf/a/a.pdf' })
  await keepChat('old')
  const chat = await keepChat('new')
  // All three sessions belong to a chat with the id "chat". The old one goes because the new one
  // is for the same list, while the document has a list of its own.
  expect(kept()).toEqual([...both('new'), ...both('of-a-document')])
  await forgetChat(chat)
  expect(kept()).toEqual(both('of-a-document'))
})

test('a session is not resumed again after a turn that was never completed, as when the program was killed', async () => {
  const chat = await keepChat('resumed')
  const session = { sdkSessionId: 'resumed', chat, serviceId: 'own', messageIds: ['question', 'answer'] }
  expect(await resumeSession(session)).toBe(true)
  // Resuming replaces the entry by one with an additional message id but the same sdkSessionId, so
  // the record stays. The additional id is why the second attempt below finds no match.
  expect(kept()).toEqual(both('resumed'))
  expect(await resumeSession(session)).toBe(false)
  await storeSession(session)
  expect(await resumeSession(session)).toBe(true)
})

test('a session is not kept when a message was deleted while it was being answered', async () => {
  // The chat lacks "new answer" too, but the last id is not checked. The missing "deleted" is what
  // makes the session outdated.
  await keepChat('outdated', undefined, ['deleted', 'answer', 'question', 'new answer'])
  await vi.waitFor(() => expect(kept()).toEqual([]))
})

test.skipIf(process.platform === 'win32')('a library that does not answer delays no chat', async () => {
  const chat = await keepChat('of-the-library')
  const document = { path: '/pdf/slow/slow.pdf' }
  const list = join(defaultLibraryPath(), 'pdf/slow/conversations.json')
  mkdirSync(dirname(list), { recursive: true })
  execFileSync('mkfifo', [list]) // Whoever reads it waits until somebody writes.
  const session = { serviceId: 'own', messageIds: ['question', 'answer'] }
  writeRecord('slow')
  // The check of this session reads the pipe and hangs, but storeSession does not wait for it.
  await storeSession({ ...session, sdkSessionId: 'slow', chat: await storedChatOf('slow', document) })
  expect(await resumeSession({ ...session, sdkSessionId: 'of-the-library', chat })).toBe(true)
  // Ends the wait with an empty list. The chat "slow" is not in it, so its session is removed now.
  await writeFile(list, '[]')
  await vi.waitFor(() => expect(kept()).toEqual(both('of-the-library')))
})

function cleanUpAtStart(oldSessions: string[]) {
  // Sets the times to one second after the start of 1970, because the clean-up spares unlisted
  // records that are new.
  for (const name of oldSessions.flatMap(both)) utimesSync(join(records(), name), 1, 1)
  // Only setTimeout is faked, so the ten seconds before the clean-up pass at once while files and
  // promises work as usual.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  removeSessionsOfDeletedChats()
  vi.runAllTimers()
  vi.useRealTimers()
}

test('a list of chats is read once, however many of them have a session', async () => {
  const document = { path: '/pdf/many/many.pdf' }
  const chatIds = ['first', 'second', 'third']
  const chats = chatIds.map((chatId) => ({
    chatId,
    name: 'One of many',
    updateTime: 1,
    chatMessages: [{ messageId: chatId }],
  }))
  await ask('conversation.saveFileConversations', document.path, undefined, chats)
  const sessions = await Promise.all(
    chatIds.map(async (chatId) => ({
      sdkSessionId: chatId,
      chat: await storedChatOf(chatId, document),
      serviceId: 'own',
      messageIds: [chatId, 'answer'],
    })),
  )
  // Written directly, since storeSession would read the list of chats once for each session and so
  // spoil the count.
  writeFileSync(join(agentHomeFolder(), 'chat-sessions.json'), JSON.stringify(sessions))
  writeRecord('old')
  const parse = vi.spyOn(JSON, 'parse')
  onTestFinished(() => parse.mockRestore())
  cleanUpAtStart(['old'])
  // The three sessions have no records here, so "old" is the only one on the disk. It is removed
  // in the last step of the clean-up, and its absence shows that the chats have been read.
  await vi.waitFor(() => expect(kept()).toEqual([]))
  expect(parse.mock.calls.filter(([text]) => text.includes('One of many'))).toHaveLength(1)
})

test('emptying the trash and deleting a workspace remove the sessions of the chats there', async () => {
  const library = resolveUserDataPath('Other.library')
  const path = dirname(library)
  const workspace = { workspaceId: 'other', name: 'Other', icon: '', describe: '', path, isCurrent: false }
  await ask('workspace.saveWorkspace', workspace)
  // Has to come before the deletions, since it registers the listeners that react to them. The
  // test does not wait for the timer that it starts as well.
  removeSessionsOfDeletedChats()
  const document = { fileId: 'a', path: '/pdf/a/a.pdf' }
  await keepChat('of-the-library')
  await keepChat('of-a-document', document)
  await keepChat('of-a-workspace', { path: '/pdf/b/b.pdf', workspaceId: 'other' })
  expect(kept()).toHaveLength(6)

  writeFileSync(join(defaultLibraryPath(), 'file.json'), '[]')
  await ask('file.saveTrash', [], [document])
  await vi.waitFor(() => expect(kept()).toEqual([...both('of-a-workspace'), ...both('of-the-library')]))
  expect(await ask('workspace.deleteWorkspace', { ...workspace, path: library })).toBeTruthy()
  await vi.waitFor(() => expect(kept()).toEqual(both('of-the-library')))
})

test('sessions that no chat can resume are removed at the start, but not one that has just begun', async () => {
  await keepChat('kept')
  writeRecord('begun')
  writeRecord('of-an-earlier-version')
  // The record "kept" is old but listed, and "begun" is unlisted but new. Only the one that is
  // both old and unlisted goes.
  cleanUpAtStart(['of-an-earlier-version', 'kept'])
  await vi.waitFor(() => expect(kept()).toEqual([...both('begun'), ...both('kept')]))
})
