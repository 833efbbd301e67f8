import http from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { GroupContext } from '../requests'

const models = { provider: ['small', 'large'] }
const answers: Record<string, string> = {
  '/models/users/models': JSON.stringify({ success: true, data: models }),
  '/refused/users/models': JSON.stringify({ success: false, data: models }),
  '/broken/users/models': '<html>',
  '/null/users/models': 'null',
}
const server = http.createServer((request, response) => response.end(answers[request.url ?? '']))
beforeAll(() => new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve)))
afterAll(() => server.close())

test.each([
  ['models', models],
  ['refused', null],
  ['broken', null],
  ['null', null],
])('a service that answers "%s"', async (service, expected) => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  vi.stubEnv('SIVU_NEW_API_URL', `http://127.0.0.1:${(server.address() as AddressInfo).port}/${service}`)
  vi.resetModules()
  const { hostedModelRequests } = await import('./hosted-models')
  expect(await hostedModelRequests({} as GroupContext)['license.getApiModels']?.()).toEqual(expected)
})
