import { expect, test, vi } from 'vitest'
import type { StoredAgentService } from '../../../bridge/ai'
import { ownUserData } from '../../host/testing/own-user-data'
import { serve } from '../../library/testing/fixtures'
import { detectOllama } from './ollama'

// A real Ollama may be running at the default address while the tests run.
vi.mock('../../host/ai-services/default-services', async (original) => ({
  ...(await original<object>()),
  OLLAMA_URL: 'http://127.0.0.1:9',
}))
ownUserData()

test.each([
  ['{"models":[]}', true],
  ['{}', false],
  ['<!doctype html><title>Sign in</title>', false],
])('a server that answers %s counts as Ollama: %s', async (body, isOllama) => {
  // On a busy machine the real timeout could pass.
  vi.spyOn(AbortSignal, 'timeout').mockReturnValue(new AbortController().signal)
  const sdkBaseURL = await serve((_request, response) => response.end(body))
  const found = await detectOllama({ sdkBaseURL } as StoredAgentService)
  expect(found).toEqual(isOllama ? { address: sdkBaseURL, models: [] } : undefined)
})
