/*
 * Sends real HTTP requests to a loopback server whose handler runs only after PreviewGuard has
 * admitted the request. The handler answers with the URL that it sees, so a 200 body shows the
 * address after the guard has changed it, while a refusal is reduced to its status code. The tests
 * share one guard and one server, which must listen before the first request because its port is
 * part of the cookie's name and of the origin.
 */
import { createServer, type IncomingHttpHeaders, request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { PreviewGuard } from './preview-guard'

const SECRET = 'abc'
const guard = new PreviewGuard(SECRET)
/**
 * Set when a thumbnail request arrives. The response stays open until this is called, so the guard
 * goes on counting the thumbnail as running.
 */
let finishThumbnail: (() => void) | undefined
const server = createServer((request, response) => {
  if (!guard.admit(request, response)) return
  if (request.url?.includes('/thumbnail/')) finishThumbnail = () => response.end()
  else response.end(request.url)
})
let port = 0
beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  port = (server.address() as AddressInfo).port
})
afterAll(() => server.close())

/** "PORT" in a header is replaced by the server's port. */
const ask = (path: string, { method = 'GET', headers = {} as IncomingHttpHeaders } = {}) =>
  new Promise<string>((resolve, reject) => {
    // Filled in here and not in the table, because test.each builds its rows before beforeAll has
    // set the port.
    const filled = JSON.parse(JSON.stringify(headers).replaceAll('PORT', String(port)))
    const sent = request({ port, host: '127.0.0.1', path, method, headers: filled }, (response) => {
      let body = ''
      response.setEncoding('utf8').on('data', (text) => (body += text))
      response.on('end', () => resolve(response.statusCode === 200 ? body : String(response.statusCode)))
    })
    sent.on('error', reject).end()
  })

const cookie = `other=1; sivu-preview-PORT=${SECRET}`
const origin = 'http://127.0.0.1:PORT'

// The guard compares the whole cookie, so "abcd" is refused although it begins with the secret. A
// POST without an origin is refused even when its address contains the secret.
test.each([
  ['/abc/', {}, '/'],
  ['/abc/api?a=1', { method: 'POST', headers: { origin } }, '/api?a=1'],
  ['/api', { headers: { cookie } }, '/api'],
  ['/api', { method: 'PUT', headers: { cookie, origin } }, '/api'],
  ['/api', {}, '403'],
  ['/api', { headers: { cookie: 'sivu-preview-PORT=abcd' } }, '403'],
  ['/abc/api', { method: 'POST' }, '403'],
  ['/abc/api', { method: 'POST', headers: { origin: 'null' } }, '403'],
  ['/abc/api', { headers: { origin: 'https://site.example' } }, '403'],
  ['/abc/api', { headers: { host: 'site.example:PORT' } }, '403'],
])('%s with %j is answered with %s', async (path, options, answer) => {
  expect(await ask(path, options)).toBe(answer)
})

test("the tool's own browser sees the project while a thumbnail is made", async () => {
  const headers = { 'user-agent': 'HeadlessChrome/1' }
  expect(await ask('/api', { headers })).toBe('403')
  const thumbnail = ask('/abc/api/projects/a/thumbnail/index.html')
  await expect.poll(() => finishThumbnail).toBeDefined()
  expect(await ask('/api', { headers })).toBe('/api')
  finishThumbnail?.()
  await thumbnail
  // Polls, because the guard lowers its count on the response's close event, which the client's
  // end of the body doesn't wait for.
  await expect.poll(() => ask('/api', { headers })).toBe('403')
})
