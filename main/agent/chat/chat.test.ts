import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { ChatNotifications, StreamChatRequest, StreamChatResult } from '../../../bridge/ai'
import { startChatService } from '../../../tests/stand-ins/start-chat-service'
import { storeSetting } from '../../host'
import { FakePlatform, FakeWindow } from '../../host/testing/fake-platform'
import { ownUserData } from '../../host/testing/own-user-data'
import { createService } from '../../plugins'
import { chatRequests } from './chat'

ownUserData()
const KEY = 'sk-of-the-user'
const models = ['plain', 'slow', 'late', 'reason', 'empty', 'error-mid', 'cut', 'cut-quiet', 'e400', 'e401']
const earlyEnds = ['limit', 'filter', 'refuse']
const moreModels = [...earlyEnds, 'e429', 'e500', 'ok-error', 'ok-json', 'ok-empty', 'ok-html', 'strict']

let service: Awaited<ReturnType<typeof startChatService>>
let window: FakeWindow
let requests: ReturnType<typeof chatRequests>

beforeAll(async () => {
  service = await startChatService()
  // Services on this machine must be reached without the proxy.
  await storeSetting('proxy', {
    type: 'custom',
    proxy: [{ type: 'http', hostname: 'none.invalid', port: 1, active: true }],
  })
  await createService({
    name: 'Stand-in',
    apiKey: KEY,
    sdkBaseURL: service.url,
    models: [...models, ...moreModels].map((id) => ({ id })),
  })
})
afterAll(() => service.stop())
beforeEach(async () => {
  await service.clearLog()
  window = new FakeWindow(1, { page: '', title: '', size: { width: 1, height: 1 } })
  requests = chatRequests({ platform: new FakePlatform(), window })
})

const question = (modelId: string, more: Partial<StreamChatRequest> = {}): StreamChatRequest => ({
  serviceId: 'stand-in',
  modelId,
  messages: [{ role: 'user', content: 'Why?' }],
  signalId: 'chat',
  mode: 'service',
  ...more,
})

const ask = async (modelId: string, more?: Partial<StreamChatRequest>): Promise<StreamChatResult> => {
  const reply = await requests['agent.streamChat'](question(modelId, more))
  if (!reply.success) throw new Error(reply.error.message)
  return reply.data
}

const progress = () =>
  window.pushes.map(([, push]) => (push as { data: ChatNotifications['chat:progress'] }).data)

test('an answer grows in the window and comes whole at its end', async () => {
  const text = 'Grüße, 世界 😀. The whale answers.'
  expect(await ask('plain', { scene: 'file_chat' })).toEqual({
    success: true,
    text,
    message: text,
    signalId: 'chat',
    mode: 'service',
    scene: 'file_chat',
  })
  const pushes = progress()
  expect(pushes.length).toBeGreaterThan(1)
  expect(pushes.map(({ message }) => message).join('')).toBe(text)
  expect(pushes.at(-1)).toMatchObject({ chatId: 'chat', scene: 'file_chat', fullMessage: text })
  const [entry] = await service.log()
  expect(entry).toMatchObject({ url: '/v1/chat/completions', auth: `Bearer ${KEY}` })
  expect(entry?.body).toMatchObject({ model: 'plain', temperature: 0.7, stream: true })
})

test.each([
  ['reason', 'Grüße, 世界 😀. The whale answers.'],
  ['ok-json', 'Whole answer.'],
  ['cut-quiet', 'One two three'],
  ['empty', ''],
])('%s: only the answer counts', async (model, text) => {
  expect((await ask(model)).text).toBe(text)
})

test.each([
  ['e400', 'Provider request failed (400): {"error":{"message":"bad request"}}'],
  ['e401', 'Provider request failed (401): {"error":{"message":"Incorrect API key provided: ***"}}'],
  ['e429', 'slow down'],
  ['e500', 'Provider request failed (502): <html>'],
  ['ok-error', 'quota used up'],
  ['ok-empty', 'The service sent no answer'],
  ['ok-html', 'The service sent a web page instead of an answer'],
])('%s: the failure says why, without the key', async (model, message) => {
  await expect(ask(model)).rejects.toThrow(message)
  expect(await service.log()).toHaveLength(1)
})

test.each([
  ['error-mid', 'overloaded'],
  ['cut', 'The connection broke'],
])('%s: what had come stays in the window', async (model, message) => {
  await expect(ask(model)).rejects.toThrow(message)
  expect(progress().at(-1)?.fullMessage).toBe('One two three')
})

test.each([
  ['plain', undefined],
  ['limit', { code: 'answerTooLong', values: {} }],
  ['filter', { code: 'answerFiltered', values: {} }],
  ['refuse', { code: 'modelRefusedToAnswer', values: {} }],
])('%s: the reply says why the answer has ended early, if it has', async (model, reason) => {
  expect((await ask(model)).earlyEnd).toEqual(reason)
})

test('a model that refuses the usual form is asked once more in a plain one', async () => {
  const messages: StreamChatRequest['messages'] = [
    { role: 'user', content: 'A question that failed' },
    { role: 'assistant', content: '' },
    { role: 'user', content: 'Why?' },
  ]
  expect((await ask('strict', { messages, system: 'Be brief.' })).text).toContain('whale')
  const log = await service.log()
  expect(log.map(({ body }) => body?.messages?.map(({ role }) => role))).toEqual([
    ['system', 'system', 'user', 'assistant', 'user'],
    ['system', 'user'],
  ])
  await service.clearLog()
  await ask('strict')
  await ask('strict', { messages, system: 'Be brief.' }) // now the roles are refused
  await ask('strict', { messages, system: 'Be brief.' })
  expect(
    (await service.log()).map(({ body }) => body?.messages?.length),
    'later questions are sent once',
  ).toEqual([2, 5, 2, 2])
})

test('a stopped answer closes its connection and keeps its text', async () => {
  const answer = ask('slow')
  while (!progress().length) await wait(10)
  expect(await requests['agent.cancelChat']({ signalId: 'chat' })).toEqual({
    success: true,
    data: { interrupted: true },
  })
  expect(await answer).toMatchObject({ aborted: true, text: expect.stringMatching(/^word1 /) })
  await expect.poll(service.log).toMatchObject([{ end: 'closed by client or cut' }])
  expect(await requests['agent.cancelChat']({ signalId: 'chat', mode: 'service' })).toMatchObject({
    data: { interrupted: false },
  })
})

test('a question that is stopped at once never leaves', async () => {
  const answer = ask('plain')
  await requests['agent.cancelChat']({ signalId: 'chat' })
  expect(await answer).toMatchObject({ aborted: true, text: '' })
  expect(await service.log()).toEqual([])
})

test('a newer question of the same chat, or a page that is gone, ends an answer', async () => {
  const first = ask('late')
  await wait(50)
  const second = ask('late')
  expect(await first).toMatchObject({ aborted: true })
  window.emit('domReady', undefined)
  expect(await second).toMatchObject({ aborted: true })
})

test.each([
  ['No scheme', () => 'api.example.org/v1', 'serviceAddressInvalid', {}],
  ['Misspelt', () => 'htps://api.example.org', 'serviceAddressInvalid', {}],
  [
    'Not encrypted',
    () => service.url.replace('http:', 'https:'),
    'serviceUnreachable',
    { detail: 'SSL: wrong version number' },
  ],
])('%s: a wrong address is told in a sentence that leads to the service', async (name, url, code, values) => {
  const { id: serviceId } = await createService({
    name,
    apiKey: KEY,
    sdkBaseURL: url(),
    models: [{ id: 'm' }],
  })
  const reply = await requests['agent.streamChat'](question('m', { serviceId }))
  expect(reply).toMatchObject({ error: { reason: { code, values: { ...values, serviceId } } } })
  if (code !== 'serviceAddressInvalid') return
  const agentReply = await requests['agent.streamChat'](question('m', { serviceId, mode: 'agent' }))
  expect(agentReply).toMatchObject({ error: { reason: { code, values: { serviceId } } } })
})

test.each([
  [{ serviceId: 'openai' }, 'Service "OpenAI" is currently unavailable.'],
  [{ modelId: 'none' }, 'Model "none" is currently unavailable for service "Stand-in".'],
  [{ messages: [] }, 'No messages to send.'],
])('%j fails with a reason for the user', async (more, message) => {
  await expect(ask('plain', more)).rejects.toThrow(message)
})
