import { writeFileSync } from 'node:fs'
import { afterAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { startChatService } from '../../../tests/stand-ins/start-chat-service'
import { ownUserData } from '../../host/testing/own-user-data'
import { words } from './testing/scripted-model'

const KEY = 'account/key+1'
const BEARER_KEY = 'sk-bearer-key'
const ANSWER = 'Grüße, 世界 😀. The whale answers.'

// The host reads the service's address when it loads, so the variable must be set before the import.
ownUserData()
const service = await startChatService()
const baseURL = new URL(service.url).origin
vi.stubEnv('SIVU_API_URL', baseURL)
vi.resetModules()
const { appLogger, resolveUserDataPath } = await import('../../host')
const { hostedProviderOf, hostedServiceCall, hostedServiceCancel } = await import('.')
const { GeminiClient } = await import('./clients/gemini-client')
const { HostedChatClient } = await import('./clients/hosted-chat-client')

afterAll(() => service.stop())
beforeEach(async () => {
  vi.stubEnv('SIVU_API_KEY', KEY)
  vi.stubEnv('SIVU_API_BEARER_KEY', BEARER_KEY)
  await service.clearLog()
})

const todaysLog = () => appLogger.readLogFile(new Date().toISOString().slice(0, 10))
const { waitFor } = vi
const inputs = [{ text: 'one' }, { text: 'two' }]

function placeFile(fileName: string, text: string) {
  const filePath = resolveUserDataPath(fileName)
  writeFileSync(filePath, text)
  return { filePath, fileName }
}

test.each([
  ['Sivu/gpt', 'gpt'],
  ['SivuOcr', undefined],
  ['sivu/gpt', undefined],
  ['Other/Sivu', undefined],
])('the provider of %s is %s', (pluginId, provider) => {
  expect(hostedProviderOf(pluginId)).toBe(provider)
})

test('nothing is sent without a key', async () => {
  vi.stubEnv('SIVU_API_KEY', '')
  const refusal = { success: false, error: 'No API data found' }
  expect(await hostedServiceCall({ provider: 'gpt', query: 'Why?' }, 'chat')).toEqual(refusal)
  expect(hostedServiceCancel({ provider: 'gpt', type: 'chat' })).toEqual(refusal)
  expect(await service.log()).toEqual([])
})

test('an unknown provider or operation answers null', async () => {
  expect(await hostedServiceCall({ provider: 'other', query: 'Why?' }, 'chat')).toBeNull()
  expect(await hostedServiceCall({ provider: 'gemini', query: 'Why?' }, 'embedding' as 'chat')).toBeNull()
})

describe.each(['gpt', 'gemini'])('%s', (provider) => {
  const translation = { provider, inputs, targetLanguage: 'zh', signalId: 'job' }
  const question = { provider, query: 'Why?', signalId: 'job' }

  test('translates lines that arrive out of order, streamed or whole', async () => {
    const onChunk = vi.fn()
    for (const more of [{ onChunk }, {}]) {
      const outputs = await hostedServiceCall({ ...translation, modelName: 'plain', ...more }, 'translate')
      expect(outputs).toEqual([{ text: '译：one' }, { text: '译：two' }])
    }
    expect(onChunk.mock.calls.flat()).toEqual([
      { index: 1, text: '译：two', isComplete: false },
      { index: 0, text: '译：one', isComplete: true },
    ])
  })

  test.each(['e429', 'cut', 'error-mid', 'ok-empty', 'ok-html'])(
    '%s fails a translation and a chat',
    async (modelName) => {
      const onChunk = vi.fn()
      await expect(hostedServiceCall({ ...translation, modelName, onChunk }, 'translate')).rejects.toThrow()
      await expect(hostedServiceCall({ ...question, modelName, onChunk }, 'chat')).rejects.toThrow()
      expect(onChunk).toHaveBeenLastCalledWith(expect.stringMatching(/^\n\nError: \w/))
    },
  )

  test('a refused key appears in no error and no log', async () => {
    const error = await hostedServiceCall({ ...translation, modelName: 'e401' }, 'translate').catch(
      (one) => one,
    )
    expect(error.message).toMatch(/^(Request error|HTTP error! status: 401, message): .*provided: \*\*\*/)
    expect(todaysLog()).toContain(error.message)
    expect(todaysLog() + error.stack).not.toMatch(/account|sk-bearer/)
  })

  test('a question over files that exceed the context is asked in parts', async () => {
    const files = ['whale', 'engine'].map((word) => placeFile(`${word}.md`, words(70_000, word)))
    const onChunk = vi.fn()
    expect(await hostedServiceCall({ ...question, modelName: 'plain', files, onChunk }, 'chat')).toBe(ANSWER)
    const sizes = (await service.log()).map(
      ({ body }) => JSON.stringify(body).match(/whale |engine /g)?.length ?? 0,
    )
    expect(sizes.reduce((sum, size) => sum + size)).toBeGreaterThan(139_990)
    expect(Math.max(...sizes)).toBeLessThanOrEqual(70_000)
    // All calls are streamed except the one that classifies the question.
    expect(onChunk.mock.calls.join('')).toBe(ANSWER.repeat(sizes.length - 1))
  })

  test('a stop in mid-stream ends the connection and answers "aborted"', async () => {
    const onChunk = vi.fn()
    const answer = hostedServiceCall({ ...question, modelName: 'slow', onChunk }, 'chat')
    await waitFor(() => expect(onChunk).toHaveBeenCalled())
    hostedServiceCancel({ provider, type: 'chat', signalId: 'job' })
    expect(await answer).toBe('aborted')
    expect(onChunk.mock.calls.join('')).toMatch(/^(word\d+ )+$/)
    await waitFor(async () => expect(await service.log()).toMatchObject([{ end: 'closed by client or cut' }]))
  })

  test('a translation replaces a running one with the same id', async () => {
    const first = hostedServiceCall({ ...translation, modelName: 'slow', onChunk: vi.fn() }, 'translate')
    await waitFor(async () => expect(await service.log()).toHaveLength(1))
    expect(await hostedServiceCall({ ...translation, modelName: 'plain' }, 'translate')).toHaveLength(2)
    expect(await first).toEqual([])
  })

  test('summarizes, and a stopped mind map is no result', async () => {
    const document = { provider, text: 'Whales.', signalId: 'job' }
    expect(await hostedServiceCall({ ...document, modelName: 'plain' }, 'summarize')).toBe(ANSWER)
    const onChunk = () => hostedServiceCancel({ provider, type: 'mindmap', signalId: 'job' })
    const mindMap = hostedServiceCall({ ...document, modelName: 'slow', onChunk }, 'mindmap')
    await expect(mindMap).rejects.toThrow('Operation cancelled by user')
  })
})

test('at most ten batches of a client are in flight', async () => {
  const client = new HostedChatClient({ baseURL, apiKey: KEY, bearerKey: KEY })
  const request = { inputs, targetLanguage: 'zh', onChunk: vi.fn() }
  const slow = Array.from({ length: 10 }, (_, id) =>
    client.translate({ ...request, modelName: 'slow', signalId: `${id}` }),
  )
  const waiting = client.translate({ ...request, modelName: 'plain', signalId: 'last' })
  await waitFor(async () => expect((await service.log()).length).toBeGreaterThanOrEqual(10))
  // If the eleventh batch had been sent, the service would have received it before this request.
  await client.modelLists()
  expect((await service.log()).map(({ body }) => body?.model)).not.toContain('plain')
  expect([client.cancelRequest('translate', '3'), client.cancelRequest('chat', '4')]).toEqual([true, false])
  expect(await waiting).toHaveLength(2)
  client.cancelAllRequests()
  expect((await Promise.all(slow)).flat()).toEqual([])
})

test.each([
  [BEARER_KEY, BEARER_KEY],
  ['', KEY],
])('with the bearer key %j the chat endpoint is sent %j', async (bearerKey, sent) => {
  vi.stubEnv('SIVU_API_BEARER_KEY', bearerKey)
  await hostedServiceCall({ provider: 'deepseek', modelName: 'plain', query: 'Why?' }, 'chat')
  const [entry] = await service.log()
  expect(entry).toMatchObject({ url: '/v1/chat/completions', auth: `Bearer ${sent}` })
  expect(entry?.body).toEqual({
    model: 'plain',
    temperature: 0.7,
    messages: [
      { role: 'system', content: 'You are a helpful assistant.' },
      { role: 'user', content: 'Why?' },
    ],
  })
})

test("Gemini is sent its own form, with the model's full output limit", async () => {
  const historyMessages = [
    { role: 'system' as const, content: 'dropped' },
    { role: 'assistant' as const, content: 'Hello' },
  ]
  const chat = { query: 'Why?', prompt: 'Be brief', temperature: 0, historyMessages, onChunk: vi.fn() }
  await hostedServiceCall({ provider: 'gemini', ...chat }, 'chat')
  await hostedServiceCall(
    { provider: 'gemini', modelName: 'plain', inputs, targetLanguage: 'zh' },
    'translate',
  )
  const [question, translation] = await service.log()
  expect(question).toMatchObject({
    url: '/v1beta/models/gemini-1.5-flash:streamGenerateContent?alt=sse&key=account%2Fkey%2B1',
    accept: 'text/event-stream',
    body: {
      system_instruction: { parts: [{ text: 'Be brief' }] },
      contents: [
        { role: 'model', parts: [{ text: 'Hello' }] },
        { role: 'user', parts: [{ text: 'Why?' }] },
      ],
      generationConfig: { maxOutputTokens: 65_536, temperature: 0 },
    },
  })
  expect(translation?.body?.generationConfig).toEqual({ maxOutputTokens: 65_536, temperature: 0.7 })
})

test('the clients list models, and Gemini embeds texts and files', async () => {
  const config = { baseURL, apiKey: KEY, bearerKey: KEY }
  const gemini = new GeminiClient(config)
  expect(await new HostedChatClient(config).modelLists()).toEqual(['plain'])
  expect(await gemini.modelLists()).toEqual(['gemini-1.5-pro'])
  expect(await gemini.embedding({ text: 'tax' })).toEqual([
    { text: 'tax', embedding: [0, 0, 1], type: 'text' },
  ])
  const { filePath } = placeFile('long.txt', `${words(250, 'whale')}\n\n${words(200, 'engine')}`)
  expect(await gemini.embedding({ files: [filePath] })).toMatchObject([
    { embedding: [250, 0, 0], type: 'file', metadata: { source: filePath } },
    { embedding: [0, 200, 0] },
  ])
})

test('a failed connection does not put the address into the error or the log', async () => {
  const error = await new GeminiClient({ baseURL: 'http://127.0.0.1:1', apiKey: KEY })
    .modelLists()
    .catch((one) => one)
  expect(error.message).toContain('ECONNREFUSED')
  expect(error.cause).toBeUndefined()
  expect(todaysLog()).not.toContain('v1beta')
})
