/*
 * Checks that a stalled answer leads to the fallback storyboard and a readable reason instead of
 * an endless wait. The mocked service sends one piece and then nothing, and faked timeouts let the
 * minutes of inactivity pass quickly.
 */
import { once } from 'node:events'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { AgentService } from '../../../bridge/ai'
import { FakePlatform } from '../../host/testing/fake-platform'
import { setDesktop } from '../desktop'
import type { WebsiteContent } from '../website/website-content'
import { generateWebsiteStoryboard } from './ai-storyboard'
import type { Storyboard } from './storyboard'

const service = {
  id: 'a',
  apiKey: 'k',
  available: true,
  supportsProvider: true,
  sdkBaseURL: 'https://a.example/v1',
  models: [{ id: 'm', type: 'chat' }],
} as AgentService

vi.mock('../../agent', () => ({
  listAgentServices: async () => [service],
  // Ends only through the signal, so the test would hang if the timeout didn't abort the request.
  async *streamServiceChat(_target: object, _request: object, signal: AbortSignal) {
    yield '{'
    await once(signal, 'abort')
    throw signal.reason
  },
}))

test('a service that stops answering is given up, and the video is made of the page alone', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  // Only setTimeout is faked, so this interval runs in real time. Each tick of 10 ms moves the
  // faked clock by one minute, and a limit of three minutes is reached after about three ticks.
  const minutes = setInterval(() => vi.advanceTimersByTime(60_000), 10)
  onTestFinished(() => {
    clearInterval(minutes)
    vi.useRealTimers()
  })
  const platform = new FakePlatform()
  const window = await platform.windows.open({ page: '', title: '', size: { width: 1, height: 1 } })
  setDesktop({ platform, window })
  const fallback = { scenes: [] } as unknown as Storyboard
  const request = {
    fallback,
    stylePrompt: '',
    sceneCount: 3,
    templateId: 'blank',
    serviceId: 'a',
    modelId: 'm',
  } as const
  expect(await generateWebsiteStoryboard(request, { paragraphs: [] as string[] } as WebsiteContent)).toEqual({
    storyboard: fallback,
    aiUsed: false,
    aiError: 'The AI service has stopped answering.',
  })
})
