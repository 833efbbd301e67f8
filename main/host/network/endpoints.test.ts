import { afterEach, expect, test, vi } from 'vitest'

afterEach(() => {
  vi.unstubAllEnvs()
  vi.resetModules()
})

test('endpoints come from the environment, without slashes at their end', async () => {
  vi.stubEnv('SIVU_API_URL', '  ')
  vi.stubEnv('SIVU_PLUGIN_LIST_URL', ' http://plugins.test/list// ')
  vi.stubEnv('SIVU_UPDATE_REPOSITORY_OWNER', '')
  vi.stubEnv('SIVU_PUBLISH_REPOSITORY_OWNER', 'publisher')
  vi.stubEnv('SIVU_UPDATE_REPOSITORY_NAME', 'reader')
  const endpoints = await import('./endpoints')
  expect(endpoints.hostedAiBaseUrl).toMatch(/^http:\/\/[^/]+:3000$/)
  expect(endpoints.pluginListUrl).toBe('http://plugins.test/list')
  expect(endpoints.releasePageUrl).toBe('https://github.com/publisher/reader/releases/latest')
})
