/*
 * Checks the request handlers of app-info against a local HTTP server that stands in for the
 * analytics service. Each test sets the key, registers the handlers on a fake platform, calls
 * them, stops the telemetry and then looks at the bodies that the server has collected.
 */
import { once } from 'node:events'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Handlers } from '../requests'
import { FakePlatform } from '../testing/fake-platform'
import { appInfoRequests, graphicsVendor } from './app-info'
import { getMachineId } from './system'
import { stopTelemetry } from './telemetry'

let server: Server
let received: { api_key: string; batch: Record<string, unknown>[] }[]

beforeEach(async () => {
  // The handlers also print what they track, which would clutter the test output.
  for (const level of ['log', 'info', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
  received = []
  server = createServer(async (request, response) => {
    received.push((await json(request)) as (typeof received)[number])
    response.end('{}')
  }).listen(0, '127.0.0.1')
  // Port 0 lets the system choose a free port, which is known only once the server listens.
  await once(server, 'listening')
  vi.stubEnv('ENABLE_ANALYTICS_IN_DEV', '1')
  vi.stubEnv('POSTHOG_HOST', `http://127.0.0.1:${(server.address() as AddressInfo).port}`)
})
afterEach(() => {
  vi.unstubAllEnvs()
  server.close()
})

async function register(): Promise<Handlers> {
  const platform = new FakePlatform()
  const window = await platform.windows.open({ page: '', title: '', size: { width: 1, height: 1 } })
  return appInfoRequests({ platform, window })
}

test('usage events contain the version and the system, unless the page sets them itself', async () => {
  // Has to come before register, because appInfoRequests starts the telemetry as soon as it is
  // called.
  vi.stubEnv('POSTHOG_API_KEY', 'key')
  const requests = await register()
  await requests['app.pageTrack']?.('Whisper-setting')
  await requests['app.actionTrack']?.('Chat', { provider: 'Ollama', 'Client Version': 'beta' })
  // The expectations below count on the events having arrived once this has resolved.
  await stopTelemetry(2000)
  const events = received.flatMap(({ batch }) => batch)
  const byName = (name: string) => events.find(({ event }) => event === name)
  expect(received[0]?.api_key).toBe('key')
  expect(byName('Page Viewed - Whisper-setting')).toMatchObject({
    distinct_id: await getMachineId(),
    properties: { page_name: 'Whisper-setting', UserAgent: 'Fake/1.0', 'Client Version': '1.0.1' },
  })
  // The page's "beta" wins over the application's own 1.0.1.
  expect(byName('Chat')).toMatchObject({ properties: { provider: 'Ollama', 'Client Version': 'beta' } })
})

test('without a key nothing is sent', async () => {
  vi.stubEnv('POSTHOG_API_KEY', '')
  const requests = await register()
  await requests['app.actionTrack']?.('Chat')
  await stopTelemetry(2000)
  expect(received).toEqual([])
})

// Apple wins even when NVIDIA comes first, case doesn't matter, and other vendors give an empty
// text.
test.each([
  [['NVIDIA Corporation', 'Apple'], 'Apple'],
  [['Intel', 'nvidia'], 'NVIDIA'],
  [['Intel'], ''],
])('of %j the graphics vendor is %j', (vendors, vendor) =>
  expect(graphicsVendor(vendors.map((name) => ({ vendor: name, model: '' })))).toBe(vendor),
)
