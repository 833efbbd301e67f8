/*
 * Requests files from a static server over a temporary folder and checks what it serves, refuses
 * and survives. The server started before the tests answers every call of `ask`, while the tests
 * for shared starts and taken ports open servers of their own.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, get } from 'node:http'
import { type AddressInfo, createServer as createSocketServer } from 'node:net'
import { networkInterfaces, tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { GroupContext } from '../requests'
import { findFreePort, startStaticServer, staticServerRequests, stopStaticServer } from './static-server'

const base = mkdtempSync(join(tmpdir(), 'sivu-static-'))
const folder = join(base, 'viewer')
/**
 * Not every machine has ::1, so only addresses that a network interface carries are tested.
 */
const loopbacks = ['127.0.0.1', '::1'].filter((host) =>
  Object.values(networkInterfaces()).some((list) => list?.some(({ address }) => address === host)),
)
let server: Awaited<ReturnType<typeof startStaticServer>>

beforeAll(async () => {
  mkdirSync(join(folder, 'web'), { recursive: true })
  writeFileSync(join(folder, 'web/viewer.html'), 'viewer')
  writeFileSync(join(folder, 'web/a "b" <c>.mjs'), 'script')
  // Lies beside the served folder, so "/../secret.txt" would find it if a path could leave the
  // folder.
  writeFileSync(join(base, 'secret.txt'), 'secret')
  server = await startStaticServer(folder, 0)
})
afterAll(async () => {
  await server.close()
  rmSync(base, { recursive: true })
})
beforeEach(() => {
  vi.spyOn(console, 'info').mockReturnValue()
})

/** Sends the path as it is; `fetch` would resolve the dots. */
const ask = (path: string, host = '127.0.0.1') =>
  new Promise<{ status?: number; type?: string; text: string }>((resolve, reject) => {
    get({ host, port: new URL(server.address).port, path }, (response) => {
      let text = ''
      response.on('data', (piece) => {
        text += piece
      })
      response.on('end', () =>
        resolve({ status: response.statusCode, type: response.headers['content-type'], text }),
      )
    }).on('error', reject)
  })

test('serves files and lists folders, on every address that localhost may mean', async () => {
  for (const host of loopbacks) {
    expect(await ask('/web/viewer.html?file=a', host)).toMatchObject({ status: 200, text: 'viewer' })
  }
  expect((await ask('/')).text).toContain('<a href="/web">web</a>')
  const { text } = await ask('/web')
  // Following the link from the page itself shows that the quotes and brackets in the name are
  // encoded and still lead to the file.
  const [, link] = /href="([^"]*mjs)"/.exec(text) ?? []
  expect(await ask(link ?? '')).toMatchObject({ type: 'text/javascript', text: 'script' })
  expect(text).not.toContain('<c>')
})

// The dots come plain and encoded; "/%" is no valid encoding, and "/%00" decodes to a null byte,
// which no file name can contain.
test.each([
  '/missing.html',
  '/../secret.txt',
  '/..%2fsecret.txt',
  '/%2e%2e/',
  '/..',
  '/web/../../secret.txt',
  '/%',
  '/%00',
])('answers 404 for %s', async (path) => expect((await ask(path)).status).toBe(404))

test('a file that cannot be read ends its own answer only', async () => {
  const log = vi.spyOn(console, 'error').mockReturnValue()
  // A socket has an entry in the folder but can't be opened as a file, so reading fails only after
  // the headers are sent, and the connection is cut.
  const socket = createSocketServer().listen(join(folder, 'socket'))
  await expect(ask('/socket')).rejects.toThrow()
  expect(log).toHaveBeenCalledWith('[ERROR]', 'Server error:', expect.anything())
  expect((await ask('/web/viewer.html')).status).toBe(200)
  socket.close()
})

test('concurrent requests get the same server, until it is stopped', async () => {
  const startServer = staticServerRequests({} as GroupContext)['app.startServer'] as () => Promise<string>
  // Both calls run before the start has settled, so the second finds the promise of the first.
  const [first, second] = await Promise.all([startServer(), startServer()])
  expect(second).toBe(first)
  await fetch(first)
  await stopStaticServer()
  // A second stop finds nothing running and must return quietly.
  await stopStaticServer()
  await expect(fetch(first)).rejects.toThrow()
})

test.each(loopbacks)('a port that is taken on %s only is left alone', async (host) => {
  const other = createServer()
  await new Promise<void>((resolve) => other.listen(0, host, resolve))
  const { port } = other.address() as AddressInfo
  // The search must try both addresses; otherwise a port taken on ::1 alone would look free.
  const free = await findFreePort(port)
  expect(free).not.toBe(port)
  expect(free).toBeGreaterThanOrEqual(3000)
  other.close()
})
