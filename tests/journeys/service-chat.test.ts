// Streaming an answer from an AI service to the page.
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ChatNotifications } from '../../bridge/ai'
import type { PushMessage } from '../../bridge/records'
import { startApp } from '../app'
import { startChatService } from '../stand-ins/start-chat-service'

let service: Awaited<ReturnType<typeof startChatService>>
beforeAll(async () => {
  service = await startChatService()
})
afterAll(() => service.stop())

test('an answer arrives in pieces, and a reload of the page ends its request', async () => {
  const { page } = await startApp()
  const created = await page.evaluate(async (sdkBaseURL) => {
    const models = [{ id: 'plain' }, { id: 'slow' }]
    return SIVU.agent.createService({ name: 'Stand-in', apiKey: 'k', sdkBaseURL, models })
  }, service.url)
  expect(created).toMatchObject({ success: true, data: { id: 'stand-in' } })

  const ask = (modelId: string) =>
    page.evaluate(async (modelId) => {
      const pieces: string[] = []
      const addPiece = (_event: object, { type, data }: PushMessage) => {
        if (type === 'chat:progress') pieces.push((data as ChatNotifications['chat:progress']).message)
      }
      // The handler is registered before the request, so that the first piece isn't missed.
      SIVU.handleMessage(addPiece, 'test')
      const messages = [{ role: 'user' as const, content: 'Why?' }]
      const reply = await SIVU.agent.streamChat({ serviceId: 'stand-in', modelId, messages, mode: 'service' })
      return { pieces, reply }
    }, modelId)

  // In UTF-8 the ü takes two bytes, 世 three and the emoji four. The joined pieces equal the text
  // only if no character is broken where the stream is divided.
  const text = 'Grüße, 世界 😀. The whale answers.'
  const { pieces, reply } = await ask('plain')
  expect(reply).toMatchObject({ success: true, data: { text } })
  expect(pieces.join('')).toBe(text)

  // A reload destroys the context in which the call runs, so the call rejects. The catch is
  // attached at once and turns that into a value to compare.
  const abandoned = ask('slow').catch(() => 'gone')
  // The plain request is the first in the log. The page is reloaded once the slow one has reached
  // the service as the second.
  await expect.poll(async () => (await service.log()).length).toBe(2)
  await page.reload()
  expect(await abandoned).toBe('gone')
  await expect.poll(async () => (await service.log())[1]?.end).toBe('closed by client or cut')
})
