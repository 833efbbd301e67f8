/*
 * Checks through the host's requests where chats are stored and how the old single list is split.
 * Most steps save or migrate with one request and read back with another, while old and damaged
 * lists are written straight to disk, since they stand for what an earlier state left behind.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { Conversation } from '../../../bridge/records'
import { ask } from '../testing/ask'
import { temporaryLibrary, writeWorkspaces } from '../testing/fixtures'

const place = temporaryLibrary()

const chat = (chatId: string, updateTime = 1, more = {}) =>
  ({ chatId, name: chatId, chatMessages: [], updateTime, ...more }) as Conversation

const getGlobal = () => ask('conversation.getGlobalConversations')
const getOf = (path: string, workspaceId?: string) =>
  ask('conversation.getFileConversations', path, workspaceId)
const migrate = () => ask('conversation.migrateLegacyChatList')

test('chats about a document never mix with those of the library or of its neighbours', async () => {
  expect(await getGlobal()).toEqual([])
  await ask('conversation.saveGlobalConversations', [chat('global')])
  // The first two documents lie in the root of the library, the folder that also holds the
  // library's own list. A list named after its folder alone would mix all three.
  for (const path of ['/a.pdf', '/b.pdf', '/pdf/c/c.pdf'])
    await ask('conversation.saveFileConversations', path, undefined, [chat(path)])
  for (const path of ['/a.pdf', '/b.pdf', '/pdf/c/c.pdf']) expect(await getOf(path)).toEqual([chat(path)])
  expect(await getGlobal()).toEqual([chat('global')])
  expect(await getOf('/pdf/d/d.pdf')).toEqual([])
})

test('the one list of older versions is split once', async () => {
  const other = join(place.root, 'Other.library')
  writeWorkspaces({ current: place.library, other })
  // The first context is a decoy with another file id. A chat reaches `path` only if the matching
  // id counts more than the order.
  const about = (path: string, workspaceId?: string, fileId = 'a') => ({
    fileId,
    contexts: [
      { fileId: 'x', path: '/wrong.pdf' },
      { fileId, path, workspaceId },
    ],
  })
  mkdirSync(join(place.library, 'pdf/a'), { recursive: true })
  writeFileSync(join(place.library, 'pdf/a/conversations.json'), '[{"chatId":') // The file is damaged.
  await ask('conversation.saveGlobalConversations', [
    chat('same time', 5, { kept: 1 }),
    chat('newer', 9, { kept: 1 }),
    chat('old', 0),
  ])
  const legacy = [
    ...[
      { name: 'without an id' },
      null,
      chat('same time', 5),
      chat('newer', 8),
      chat('no path', 3, { fileId: 'a' }),
    ],
    ...[chat('one', 1, about('/pdf/a/a.pdf')), chat('two', 2, about('/pdf/a/a.pdf'))],
    ...[chat('three', 3, about('/pdf/a/a.pdf', 'other')), chat('outside', 4, about('/../../a.pdf'))],
  ]
  writeFileSync(join(place.library, 'chatList.json'), JSON.stringify(legacy))

  // Of the nine entries, two have no chat id and are dropped. Four go to the library: two without
  // a file id, one without a path and one whose path leads outside. The other three belong to two
  // documents.
  expect(await migrate()).toEqual({ migrated: true, globalCount: 4, fileCount: 2 })
  const ids = (list: Conversation[]) => list.map(({ chatId }) => chatId)
  const global = await getGlobal()
  expect(ids(global)).toEqual(['newer', 'same time', 'outside', 'no path', 'old'])
  // Only 'newer' keeps its stored version, as 9 is later than 8. At the equal time 5 the migrated
  // chat wins, so `kept` is gone.
  expect(global.map(({ kept }) => kept)).toEqual([1, undefined, undefined, undefined, undefined])
  expect(ids(await getOf('/pdf/a/a.pdf'))).toEqual(['two', 'one'])
  expect(ids(await getOf('/pdf/a/a.pdf', 'other'))).toEqual(['three'])
  expect(await migrate()).toEqual({ migrated: false, globalCount: 0, fileCount: 0 })
})

test('a damaged old list stays for another try', async () => {
  const path = join(place.library, 'chatList.json')
  writeFileSync(path, '[')
  // Parsing must fail before the first write, so that the old list is unchanged and no new one has
  // been started.
  await expect(migrate()).rejects.toThrow(SyntaxError)
  expect(readFileSync(path, 'utf8')).toBe('[')
  expect(existsSync(join(place.library, 'conversations.json'))).toBe(false)
})
