import { afterAll } from 'vitest'
import { createService } from '../../../main/plugins'
import { startChatService } from '../../../tests/stand-ins/start-chat-service'

export const TEST_KEY = 'sk-engine-4711'

/**
 * Starts a stand-in for an AI service, stored as the user's service "test". Await it at the top of the file, after
 * `ownUserData()`.
 */
export async function startTestService(chatModels: string[] = []) {
  const service = await startChatService()
  afterAll(() => service.stop())
  const models = chatModels.map((id) => ({ id }))
  await createService({ id: 'test', name: 'Test', apiKey: TEST_KEY, sdkBaseURL: service.url, models })
  return service
}
