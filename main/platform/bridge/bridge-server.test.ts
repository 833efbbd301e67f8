/*
 * Runs the bridge server on a real loopback port and talks to it over `ws` sockets, plain HTTP
 * requests and one raw TCP connection. Each test gets a new server, channel and guest, so secrets
 * and kept pushes don't carry over. The `LocalFiles` and its temporary folder are shared between
 * the tests instead, and a folder once allowed stays allowed. The range test allows the whole
 * temporary folder, so it has to come after the test that expects 404 for files in `library-2`.
 */
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { get, type OutgoingHttpHeaders } from 'node:http'
import { createConnection } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { WebSocket } from 'ws'
import { SocketConnection } from '../../../bridge/connection'
import { Decoder, encode } from '../../../bridge/wire/encoding'
import { fileAddress, type HostMessage } from '../../../bridge/wire/messages'
import { BridgeServer } from './bridge-server'
import { LocalFiles } from './local-files'
import { PageChannel } from './page-channel'

const ORIGIN = 'chrome-extension://ours'

const folder = mkdtempSync(join(tmpdir(), 'sivu-bridge-'))
afterAll(() => rmSync(folder, { recursive: true }))

const files = new LocalFiles()
const listener = {
  request: vi.fn<(name: string, args: unknown[]) => Promise<unknown>>(),
  message: () => {},
  // Resolves at once, so a second socket on the same channel is paused only briefly before its
  // requests are read.
  unloadMessagesReceived: async () => {},
}
let server: BridgeServer
let channel: PageChannel
const clients: WebSocket[] = []
let guest: Awaited<ReturnType<BridgeServer['admit']>>

beforeEach(async () => {
  server = new BridgeServer(files)
  // Sets the echo again for each test, because one test replaces it with an answer of bytes.
  listener.request.mockImplementation(async (name, args) => [name, args])
  channel = new PageChannel(listener)
  guest = await server.admit(ORIGIN, channel)
})
afterEach(async () => {
  // Clients go first, because `close` waits up to a second for sockets that are still open.
  for (const client of clients.splice(0)) client.terminate()
  await server.close()
})

interface TestPage {
  received: unknown[]
  socket: WebSocket
}

/**
 * Rejects when the upgrade is refused; the error of `ws` then contains the HTTP status. The
 * message listener is added before the socket opens, so pushes that follow the handshake directly
 * are not missed.
 */
function connect(address: string, headers: OutgoingHttpHeaders = { origin: ORIGIN }): Promise<TestPage> {
  const socket = new WebSocket(address, { headers })
  clients.push(socket)
  const received: unknown[] = []
  const decoder = new Decoder((message) => {
    // The channel acknowledges each frame it receives, which would upset the tests that count or
    // compare messages.
    if ((message as HostMessage).kind !== 'ack') received.push(message)
  })
  // `ws` delivers text as a Buffer too, so it becomes a string again for the decoder to tell it
  // from bytes.
  socket.on('message', (data: Buffer, isBinary) => decoder.take(isBinary ? data : data.toString()))
  return new Promise((resolve, reject) => {
    socket.on('open', () => resolve({ received, socket }))
    socket.on('error', reject)
  })
}

/**
 * The id is 1 for each request, so tests tell answers apart by their content.
 */
function ask({ socket }: TestPage, name: string, ...args: unknown[]) {
  for (const frame of encode({ kind: 'request', id: 1, name, args })) socket.send(frame)
}

it('accepts only connections with the secret, the right host and the right origin', async () => {
  const { socketAddress, filesAddress } = guest
  const { host, port } = new URL(socketAddress)
  const strangers: [string, OutgoingHttpHeaders][] = [
    [socketAddress, {}],
    [socketAddress, { origin: 'https://outside.test' }],
    [socketAddress, { origin: ORIGIN, host: `localhost:${port}` }],
    [`ws://${host}/wrong`, { origin: ORIGIN }],
    [filesAddress.replace('http:', 'ws:'), { origin: ORIGIN }], // The secret for files must not open the socket.
  ]
  for (const [address, headers] of strangers) await expect(connect(address, headers)).rejects.toThrow('403')

  await connect(socketAddress)
  // Removes the guest, so an address that has just worked no longer matches a secret.
  guest.dismiss()
  await expect(connect(socketAddress)).rejects.toThrow('403')
})

// The second socket replaces the first as the target of pushes, but an answer goes through the
// sender of the socket that brought its request.
it('answers each page on its own socket', async () => {
  const before = await connect(guest.socketAddress)
  const after = await connect(guest.socketAddress)
  ask(before, 'old')
  // The `undefined` must arrive as such; plain JSON would turn it into null within the list.
  ask(after, 'new', undefined)
  await expect.poll(() => after.received).toEqual([{ kind: 'answer', id: 1, answer: ['new', [undefined]] }])
  expect(before.received).not.toContainEqual(expect.objectContaining({ answer: ['new', [undefined]] }))
})

// The two large answers wait for each other in the sender's queue, while the short answer and the
// push bypass it. Hence both small ones are expected first, although they were asked for or pushed
// later.
it('sends pushes and short answers between many bytes, with bytes of their own', async () => {
  const page = await connect(guest.socketAddress)
  // Different fill values reveal bytes that were added to the wrong message.
  const [large, small] = [Buffer.alloc(10e6, 1), Buffer.alloc(1000, 2)]
  listener.request.mockImplementation(async (name) => (name === 'large' ? large : small))
  for (const name of ['large', 'large', 'small']) ask(page, name)
  await expect.poll(() => page.received.length, { interval: 1 }).toBeGreaterThan(0) // The large answers are being sent.
  channel.push('numbers', [small, 1])
  await expect.poll(() => page.received.length).toBe(4)
  // Answers hold their bytes directly, the push holds them first in its payload. An empty array
  // stands for anything else, so the comparison fails instead of throwing.
  const received = (page.received as { answer?: Uint8Array; payload?: [Uint8Array] }[]).map(
    ({ answer, payload }) => answer ?? payload?.[0] ?? new Uint8Array(),
  )
  const areWhole = [small, small, large, large].map(
    (sent, index) => received[index] && sent.equals(received[index]),
  )
  expect(areWhole).toEqual([true, true, true, true])
})

it('a page that is loading gets the pushes that arrived before it listened', async () => {
  const sockets: WebSocket[] = []
  // Adds the origin header, without which the server would refuse the upgrade with 403. It must be
  // in place before `SocketConnection` is created.
  class PageSocket extends WebSocket {
    constructor(address: string) {
      super(address, { headers: { origin: ORIGIN } })
      sockets.push(this)
      clients.push(this)
    }
  }
  vi.stubGlobal('WebSocket', PageSocket)
  onTestFinished(() => void vi.unstubAllGlobals())
  channel.push('numbers', 1)
  const page = new SocketConnection(guest.socketAddress, () => {})
  // The kept push has reached the socket by now, while nothing listens for `numbers` yet.
  await once(sockets[0] as WebSocket, 'message')
  page.requestAhead(['settings'])
  const heard = vi.fn()
  page.on('numbers', heard)
  await page.request('settings', [])
  await vi.waitFor(() => expect(heard).toHaveBeenCalledExactlyOnceWith(1))
})

// Pushes are kept for 30,000 ms. The first expires at 1,030,000 and is dropped at 1,060,000, when
// the second is pushed. The second and third last until 1,090,000, so the page gets them on
// connecting, before the fourth.
it('keeps pushes for a page that is loading, but not for long', async () => {
  const numbersOf = ({ received }: TestPage) =>
    received.map((message) => (message as { payload: number }).payload)
  const now = vi.spyOn(Date, 'now').mockReturnValue(1_000_000)
  channel.push('numbers', 1)
  now.mockReturnValue(1_060_000)
  channel.push('numbers', 2)
  channel.push('numbers', 3)
  const page = await connect(guest.socketAddress)
  channel.push('numbers', 4)
  await expect.poll(() => numbersOf(page)).toEqual([2, 3, 4])
  now.mockRestore()
})

it('sends files of allowed folders only', async () => {
  // The second name begins with the first, so comparing paths by their beginning would wrongly let
  // `library-2` pass.
  const [library, outside] = ['library', 'library-2'].map((name) => join(folder, name)) as [string, string]
  for (const place of [library, outside]) {
    mkdirSync(place)
    // The percent sign, the space and the Chinese character only survive if the path is encoded in
    // the address and decoded exactly once.
    writeFileSync(join(place, '100% 中.pdf'), 'content')
  }
  symlinkSync(join(outside, '100% 中.pdf'), join(library, 'link.pdf'))
  files.allow(library)
  const plugins = join(folder, 'plugins')
  mkdirSync(join(plugins, 'one'), { recursive: true })
  for (const name of ['config.json', 'one/icon.png']) writeFileSync(join(plugins, name), '')
  // With a name, the folder gives access to files of that name at any depth, and to nothing else
  // in it.
  files.allow(plugins, 'icon.png')
  // This file is empty: its range would end at -1, which gives a content length of 0, and no
  // stream is opened.
  expect((await fetchFile(join(plugins, 'one/icon.png'))).status).toBe(200)

  expect(await fetchFile(join(library, '100% 中.pdf'))).toMatchObject({
    status: 200,
    text: 'content',
    headers: { 'content-type': 'application/pdf', 'access-control-allow-origin': ORIGIN },
  })
  // Links and `..` are resolved before the check, so those paths count as lying in `library-2`.
  // The folder itself is not inside itself, and a relative path is looked up from the working
  // directory.
  const refused = [
    join(outside, '100% 中.pdf'),
    `${library}/../library-2/100% 中.pdf`,
    join(plugins, 'config.json'),
    join(library, 'link.pdf'),
    join(library, 'missing.pdf'),
    library,
    'library/100% 中.pdf',
  ]
  for (const path of refused) expect((await fetchFile(path)).status, path).toBe(404)

  // `null` is a text that browsers send for sandboxed pages, not a missing origin, so it is
  // compared and refused. The last entry has no origin and fails by its host.
  const strangers = [{ origin: 'https://outside.test' }, { origin: 'null' }, { host: 'outside.test' }]
  for (const headers of strangers) {
    expect((await fetchFile(join(library, '100% 中.pdf'), headers)).status).toBe(403)
  }
})

// The file has 10 bytes, so its last position is 9. `-2` starts at 10 - 2 = 8, `7-99` is cut to 9,
// and `10-` starts after the end, which gives 416. Several ranges don't fit the pattern and yield
// the whole file.
it.each([
  ['bytes=2-4', 206, '234', 'bytes 2-4/10'],
  ['bytes=7-', 206, '789', 'bytes 7-9/10'],
  ['bytes=7-99', 206, '789', 'bytes 7-9/10'],
  ['bytes=-2', 206, '89', 'bytes 8-9/10'],
  ['bytes=10-', 416, '', 'bytes */10'],
  ['bytes=1-2,4-5', 200, '0123456789', undefined],
])('sends the part of a file that media ask for: %s', async (range, status, text, contentRange) => {
  // The ending gives an audio type, so the first bytes are also searched for a playlist mark
  // before anything is sent.
  const path = join(folder, 'sound.flac')
  writeFileSync(path, '0123456789')
  files.allow(folder)
  const answer = await fetchFile(path, { range })
  expect(answer).toMatchObject({ status, text })
  expect(answer.headers['content-range']).toBe(contentRange)
  expect(answer.headers['content-length']).toBe(status === 416 ? undefined : String(text.length))
})

/**
 * Sends no origin unless given one, as pictures and media do, and resolves when the whole body has
 * been read.
 */
function fetchFile(path: string, headers: OutgoingHttpHeaders = {}) {
  return new Promise<{ status?: number; text: string; headers: NodeJS.Dict<string | string[]> }>(
    (resolve, reject) => {
      get(fileAddress(guest, path), { headers }, async (response) => {
        const text = Buffer.concat(await response.toArray()).toString()
        resolve({ status: response.statusCode, text, headers: response.headers })
      }).on('error', reject)
    },
  )
}

it('ends the answer for a file that fails while it is opened', async () => {
  // Replaces one call only, so the file needn't exist. The rejection reaches the server's `catch`,
  // which destroys the response; otherwise the client would wait forever.
  vi.spyOn(files, 'send').mockRejectedValueOnce(new Error('EACCES: permission denied'))
  await expect(fetchFile(join(folder, 'film.mp4'))).rejects.toThrow('socket hang up')
})

it('survives a refused client that resets its connection', async () => {
  const port = Number(new URL(guest.socketAddress).port)
  // Half-open, the client keeps its side when the server ends the connection, so there is still
  // something to reset.
  const client = createConnection({ port, host: '127.0.0.1', allowHalfOpen: true })
  client.write('GET /wrong HTTP/1.1\r\nHost: x\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n')
  // Waits for the refusal, because only then has the server added its own error listener to the
  // connection.
  expect(String(await once(client, 'data'))).toContain('403')
  await once(client.resetAndDestroy(), 'close')
  await connect(guest.socketAddress) // By now an unhandled error would have failed the run.
})
