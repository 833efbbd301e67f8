/*
 * Tests what plugins get from the AI services: a list without keys, completions, and refusals that
 * keep their status. All cases share one chat server and the two services created below, and the
 * server's log is cleared before each test.
 */
import { afterAll, beforeEach, expect, test } from 'vitest'
import { startChatService } from '../../../tests/stand-ins/start-chat-service'
import { ownUserData } from '../../host/testing/own-user-data'
import { createService } from '../../plugins'
import { aiServices } from './services-for-plugins'

ownUserData()
const service = await startChatService()
afterAll(() => service.stop())
beforeEach(() => service.clearLog())
/**
 * The last two ids make the server refuse with the status in their name.
 */
const models = ['plain', 'e401', 'e429'].map((id) => ({ id }))
await createService({ id: 'chat', name: 'Chat', apiKey: 'sk-4711', sdkBaseURL: service.url, models })
await createService({ id: 'speech', name: 'Speech', needApiKey: false, sdkBaseURL: service.url })

const messages = [{ role: 'user' as const, content: 'Put this into German, please.' }]

test('the list holds what is set up, also without a chat model, and no key', async () => {
  // Ollama is left out of the comparison because one may be running on this machine.
  expect((await aiServices.list()).filter(({ id }) => id !== 'ollama')).toEqual([
    { id: 'chat', name: 'Chat', chatModels: models.map(({ id }) => ({ id, name: id })) },
    { id: 'speech', name: 'Speech', chatModels: [] },
  ])
})

test("a completion gets the plugin's system prompt and no rule of the host", async () => {
  expect(await aiServices.complete({ serviceId: 'chat', system: 'Translate.', messages })).toContain(
    'The whale answers.',
  )
  // Compares the whole list of messages, so an added system rule would fail the test.
  expect((await service.log())[0]?.body?.messages).toEqual([
    { role: 'system', content: 'Translate.' },
    ...messages,
  ])
})

// The server repeats the key in its 401 message, and the plugin must see "***" instead.
test.each([
  ['e429', { status: 429 }],
  ['e401', { status: 401, message: expect.stringContaining('provided: ***') }],
])('the refusal of %s has its status', (modelId, refusal) =>
  expect(aiServices.complete({ serviceId: 'chat', modelId, messages })).rejects.toMatchObject(refusal),
)
