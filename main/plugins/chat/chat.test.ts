import { join } from 'node:path'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import type { PluginChatRequest } from '../../../bridge/plugins'
import type { OpenRecord, PushMessage } from '../../../bridge/records'
import { installProbe } from '../../../tests/plugins/pack-probe'
import { startChatService } from '../../../tests/stand-ins/start-chat-service'
import { aiServices } from '../../agent'
import {
  getWorkspaceLibraryPath,
  resolveUserDataPath,
  storeSetting,
  writeEncryptedPluginConfig,
} from '../../host'
import { FakeWindow } from '../../host/testing/fake-platform'
import { ownUserData } from '../../host/testing/own-user-data'
import { loadConfiguredPlugin } from '../instances'
import { createPluginContext } from '../instances/context'
import { createPluginManager } from '../manager'
import { createService } from '../services'
import { openVectorStore } from '../vectors'
import { chatRequests } from '.'

/**
 * This plugin streams the `pieces` in the request's `config`. It returns the `answer` there, or else the options that
 * it got.
 */
const SCRIPTED_PLUGIN = `exports.getInstance = () => ({
  chat({ onChunk, ...options }) {
    for (const piece of options.config?.pieces ?? []) onChunk(piece)
    return options.config && 'answer' in options.config ? options.config.answer : JSON.stringify(options)
  },
})`

// Has to come before the next line, which resolves a path in the folder that this sets up.
ownUserData()
const userData = resolveUserDataPath('.')
vi.stubEnv('SIVU_BUILTIN_PLUGINS', join(userData, 'none'))
vi.stubEnv('SIVU_API_KEY', 'a key for a service whose address nobody has named')
installProbe(userData)
installProbe(userData, { pluginId: 'SivuScripted' }, { 'index.js': SCRIPTED_PLUGIN })

const window = new FakeWindow(1, { page: '', title: '', size: { width: 1, height: 1 } })
// The manager gives plugins a context with this same window, and the requests below reach the
// plugins through it.
createPluginManager((...instance) => createPluginContext({ window, aiServices }, ...instance))
const requests = chatRequests(window)
const service = await startChatService()
await createService({
  name: 'Stand-in',
  apiKey: 'key',
  sdkBaseURL: service.url,
  models: ['bow', 'bow-slow', 'bow-error'].map((id) => ({ id, type: 'embedding' })),
})

afterAll(() => service.stop())
beforeEach(async () => {
  window.pushes.length = 0
  await writeEncryptedPluginConfig({})
  // One test waits until the log has exactly one entry, so entries of earlier tests must be gone.
  await service.clearLog()
})

const ABORTED = { success: false, error: { message: 'Chat request aborted' } }
const fileList = ['a', 'b', 'c'].map((fileId) => ({
  fileId,
  name: `${fileId}.txt`,
  path: `/md/${fileId}.txt`,
}))

const { waitFor } = vi
const pushed = () => window.pushes.map(([, message]) => (message as PushMessage).data)
/**
 * The signal id is `chat-1` throughout, which is what the stop requests name. Fields in `more`
 * replace the defaults, so an empty query can be sent.
 */
const chat = (pluginId: string, more: Partial<PluginChatRequest> = {}) =>
  requests['plugin.chat'](pluginId, { query: 'whale', modelName: 'm', from: 'panel', ...more }, 'chat-1')

/**
 * Only works while `config` has no `answer`, since the plugin then returns its options as JSON.
 * Options that are undefined are missing from the result.
 */
async function optionsOf(more: Partial<PluginChatRequest>): Promise<OpenRecord> {
  const reply = await chat('SivuScripted', more)
  if (!reply.success) throw new Error(reply.error.message)
  return JSON.parse(reply.data)
}

test('quick pieces are joined, but never with an error, and marks of a stop are not shown', async () => {
  // The two marks of a stop and the null are dropped. `a` goes out at once, `b` and `c` are held
  // back and joined, and the error sends them on their way before it is added.
  const pieces = ['a', 'aborted', 'b', '对话已终止', null, 'c', '\n\nError: down']
  const reply = await chat('SivuScripted', { config: { pieces, answer: 'abc' } })
  expect(reply).toEqual({ success: true, data: 'abc', chatId: 'chat-1', contextUsed: true })
  expect(pushed()).toEqual([
    { message: 'a', fullMessage: 'a', chatId: 'chat-1', from: 'panel' },
    expect.objectContaining({ message: 'bc', fullMessage: 'abc' }),
    expect.objectContaining({ message: '\n\nError: down' }),
  ])
})

// The rows fail at different stages: the first three while the options are prepared, the next in
// the hosted service, and the last two because the plugin's answer is no text. An answer of null
// carries no error, so the general message appears.
test.each([
  ['Probe', { query: '' }, 'No user message found in the conversation'],
  ['Probe', { modelName: '' }, 'No model name foun, please set the model name in the settings'],
  [
    'Probe',
    { fileList: [{ fileId: 'x', name: 'x', path: '../x.txt' }] },
    '"../x.txt" is no path inside the library',
  ],
  ['Sivu/gpt', {}, 'No API data found'],
  ['SivuScripted', { config: { answer: null } }, 'Chat request failed'],
  ['SivuScripted', { config: { answer: { success: false, error: { message: 'No quota' } } } }, 'No quota'],
])('%s with %j fails: %s', async (pluginId, more, message) => {
  expect(await chat(pluginId, more)).toMatchObject({ success: false, error: { message, code: 500 } })
})

test('the built-in prompt asks for the language of the settings', async () => {
  await storeSetting('language', 'ja')
  // The `s` flag lets the pattern run across the line breaks of the built-in prompt. A prompt in
  // the request replaces all of it, including the line about the language.
  expect((await optionsOf({})).prompt).toMatch(/^You are an expert.*\n请用语言 'ja' 回答$/s)
  expect((await optionsOf({ prompt: 'Be brief' })).prompt).toBe('Be brief')
})

test('a plugin gets the matching passages of each file, and none when the search fails or finds nothing', async () => {
  // The name joins the service and the model, and has to match the store that the search opens for
  // the model `bow`.
  const store = await openVectorStore('stand-in/bow')
  const record = (text: string, embedding: number[]) => ({ text, embedding, metadata: { fileName: 'a.txt' } })
  await store.addVectors('a', [
    record('close', [1, 1, 0]),
    record('far', [0, 1, 0]),
    record('best', [1, 0, 0]),
  ])
  await store.addVectors('b', [record('far', [0, 1, 0])])
  // Three files give two entries: the passages of `a`, the best first and without `far`, and a
  // blank one.
  expect(await optionsOf({ fileList, config: { embeddingModelId: 'bow' } })).toMatchObject({
    files: fileList.map(({ fileId, name, path }) => ({
      fileId,
      fileName: name,
      filePath: join(getWorkspaceLibraryPath(), path),
    })),
    embeddings: [
      { text: 'best\nclose', fileName: 'a.txt' },
      { text: '', fileName: '' },
    ],
  })
  // When nothing matches in any file the list is empty, without blank entries. The next line shows
  // that a failed search doesn't fail the chat either.
  expect((await optionsOf({ fileList, query: 'tax', config: { modelId: 'bow' } })).embeddings).toEqual([])
  expect((await optionsOf({ fileList, config: { modelId: 'bow-error' } })).embeddings).toEqual([])
})

test('a stop during the search ends the chat before the plugin is asked', async () => {
  const reply = chat('Probe', { fileList, config: { modelId: 'bow-slow' } })
  // Once the service has logged the request, the search is under way, and the stop falls into the
  // preparation.
  await waitFor(async () => expect(await service.log()).toHaveLength(1))
  await requests['plugin.stopChat']({ pluginId: 'Probe', type: 'chat', signalId: 'chat-1' })
  expect(await reply).toEqual(ABORTED)
  expect(pushed()).toEqual([])
})

// The abort signal isn't looked at once the plugin has been asked, so this reply can only come
// from the plugin itself. The stop must therefore reach the old instance, not just the one that
// the new configuration created.
test('a stop reaches a chat whose instance was replaced meanwhile', async () => {
  await writeEncryptedPluginConfig({ Probe: { hold: true } })
  const reply = chat('Probe')
  await waitFor(() => expect(pushed()).toHaveLength(1))
  await writeEncryptedPluginConfig({})
  await loadConfiguredPlugin('Probe')
  await requests['plugin.stopChat']({ pluginId: 'Probe', type: 'chat', signalId: 'chat-1' })
  expect(await reply).toEqual(ABORTED)
})

test('an explanation grows on the relay stream of its own window, and never comes from the hosted service', async () => {
  const request = { query: 'why', signalId: 'explain-1' }
  const reply = { success: true, data: 'You asked: why' }
  // With `translate` as the target nothing may reach the main window, and the answer is still
  // returned.
  expect(await requests['plugin.explain']('Probe', request, 'translate')).toEqual(reply)
  expect(window.pushes).toEqual([])
  expect(await requests['plugin.explain']('Probe', request, undefined)).toEqual(reply)
  // Each push carries the whole text so far, unlike the pieces of a chat.
  expect(window.pushes).toEqual(
    ['You asked: ', 'You asked: why'].map((message) => [
      'form-main-window',
      { type: 'explain:progress', data: { message, chatId: 'explain-1' } },
    ]),
  )
  // An explanation treats the id as that of a plugin, and the failure to load it rejects the
  // request instead of giving a failed reply.
  await expect(requests['plugin.explain']('Sivu/gpt', request, undefined)).rejects.toThrow(
    'Plugin not installed',
  )
})
