/*
 * Runs the download manager against local HTTP servers and checks what ends up on disk. A test
 * starts a server that stalls, breaks off or redirects, adds a download through `createManager`,
 * then waits for an event or polls the folder `place.sources`. `serveHalves` holds its plain
 * answers open after half of the file, so a test can act in the middle of a transfer. Listeners
 * see nothing that was emitted before they were added, so the order of waiting and acting matters.
 */
import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { type AddressInfo, connect } from 'node:net'
import { basename, join } from 'node:path'
import { pipeline } from 'node:stream'
import { expect, onTestFinished, test } from 'vitest'
import { storeSetting } from '../../host'
import { serve, temporaryLibrary } from '../../library/testing/fixtures'
import { DownloadManager } from './download-manager'
import type { DownloadEvents, DownloadSettings } from './download-task'

const place = temporaryLibrary()
/**
 * Random content shows halves that are swapped, repeated or missing, which a size check alone
 * would not.
 */
const FILE = randomBytes(20_000)
const HALF = FILE.length / 2
const at = (name: string) => join(place.sources, name)
/**
 * Gives undefined for a missing file instead of throwing, so a poll can begin before the download
 * has created it.
 */
const sizeOf = (name: string) => statSync(at(name), { throwIfNoEntry: false })?.size

/**
 * The short delays keep retries fast: with 1 ms as the base, the three default retries wait 1, 2
 * and 4 ms.
 */
function createManager(settings: Partial<DownloadSettings> = {}) {
  const manager = new DownloadManager({
    downloadDir: place.sources,
    retryDelayMs: 1,
    speedUpdateInterval: 5,
    ...settings,
  })
  // Disposing cancels what a test left unfinished and deletes its partial files.
  onTestFinished(() => manager.dispose())
  // Resolves with the first such event after this call. An earlier one is missed.
  const next = <Name extends keyof DownloadEvents>(name: Name) =>
    new Promise<DownloadEvents[Name]>((resolve) => manager.events.on(name, resolve))
  return { manager, next }
}

/**
 * Sends the first half of the file, or the whole rest when a range is requested. The test can continue each response.
 */
async function serveHalves(headers: Record<string, string> = {}) {
  const requests: IncomingMessage[] = []
  const responses: ServerResponse[] = []
  const url = await serve((request, response) => {
    // Both lists grow together, so `responses[1]` answers `requests[1]`.
    requests.push(request)
    responses.push(response)
    // Without a range header this is NaN, which is falsy and leads to the full answer.
    // `bytes=10000-` gives 10000.
    const start = Number(/\d+/.exec(request.headers.range ?? '')?.[0])
    // The etag is read at each request, so a test can change the file's version between two
    // attempts.
    if (start && request.headers['if-range'] === headers.etag) {
      const range = `bytes ${start}-${FILE.length - 1}/${FILE.length}`
      response.writeHead(206, { 'content-range': range, 'content-length': FILE.length - start })
      response.end(FILE.subarray(start))
    } else
      response.writeHead(200, { 'content-length': FILE.length, ...headers }).write(FILE.subarray(0, HALF))
  })
  return { url, requests, responses }
}

const RANGES = { 'accept-ranges': 'bytes', etag: '"1"' }
/**
 * Waits until the first 10,000 bytes are on disk, not merely sent.
 */
const halfArrived = (name: string) => expect.poll(() => sizeOf(`${name}.downloading`)).toBe(HALF)

test('three downloads run at once; a cancel closes its connection, leaves nothing and starts the fourth', async () => {
  const { url, responses } = await serveHalves()
  const { manager } = createManager()
  // The names come from the path alone, so `/a?token=1` is saved as `a`.
  const [first = '', , , fourth = ''] = ['a', 'b', 'c', 'd'].map((name) =>
    manager.addDownload({ url: `${url}/${name}?token=1` }),
  )
  // `addDownload` works through the queue before it returns, so the counts already hold here.
  expect(manager.getStats()).toMatchObject({ total: 4, downloading: 3, pending: 1 })
  expect([manager.pauseDownload(fourth), manager.resumeDownload(first)]).toEqual([false, false])
  await Promise.all(['a', 'b', 'c'].map(halfArrived))

  // Requests may arrive in another order than the downloads were added, so the first response to
  // close counts. The listeners must exist before the cancel, or the event could be missed.
  const closed = Promise.any(responses.map((response) => once(response, 'close')))
  expect(await manager.cancelDownload(first)).toBe(true)
  await closed
  expect(readdirSync(place.sources).filter((name) => name.startsWith('a'))).toEqual([])
  await halfArrived('d')
  expect(await manager.cancelDownload('unknown')).toBe(false)

  await manager.clearAllTasks()
  expect([manager.getAllTasks(), readdirSync(place.sources)]).toEqual([[], []])
})

test.each([
  ['a known length', { 'content-length': FILE.length }, { total: FILE.length, percentage: 50 }],
  ['no length', {}, { total: 0, percentage: 0, remainingTime: 0 }],
])('progress of a file with %s', async (_, headers, expected) => {
  // Replaced once the request arrives. Until the test calls it, the response stays open at half,
  // so progress can't run past 10,000 bytes.
  let finish = () => {}
  const url = await serve((_request, response) => {
    response.writeHead(200, headers).write(FILE.subarray(0, HALF))
    finish = () => response.end(FILE.subarray(HALF))
  })
  const { manager, next } = createManager()
  const taskId = manager.addDownload({ url })
  const progress = await next('task-progress')
  expect(progress).toMatchObject({ taskId, downloaded: HALF, ...expected })
  expect(progress.speed).toBeGreaterThan(0)
  finish()
  const { config, progress: last } = await next('task-completed')
  // The address has no file name, so one is made from the time. Completion sets 100 percent even
  // when the length was never known.
  expect([basename(config.savePath), last.percentage]).toEqual([expect.stringMatching(/^download_\d+$/), 100])
  expect(readFileSync(config.savePath)).toEqual(FILE)
})

test.each<[string, (response: ServerResponse) => void, string]>([
  ['never answers', () => {}, '下载启动超时'],
  [
    'refuses',
    (response) => response.writeHead(503).end(),
    '下载失败: Failed to download remote file, status code: 503',
  ],
  ['hangs up', (response) => response.destroy(), '下载失败: socket hang up'],
  [
    'breaks off',
    (response) => response.writeHead(200, { 'content-length': 9 }).write('half', () => response.destroy()),
    '下载被中断',
  ],
  [
    'breaks off without a length',
    (response) => response.write('half', () => response.destroy()),
    '下载被中断',
  ],
])('a server that %s is tried four times, and the old file stays', async (kind, answer, message) => {
  // Switches the same server from failing to answering, so the later retry can succeed.
  let isMended = false
  const url = await serve((_request, response) => (isMended ? response.end('new') : answer(response)))
  writeFileSync(at('model'), 'old')
  // Only the silent server gets a short timeout. The other failures must come from the connection
  // or the status.
  const { manager, next } = createManager({ timeout: kind === 'never answers' ? 20 : 30_000 })
  let attempts = 0
  // The queue emits this event for retries too: one first attempt and three retries make 4.
  manager.events.on('task-started', () => attempts++)
  const id = manager.addDownload({ url, filename: 'model' })
  expect(await next('task-failed')).toMatchObject({
    error: { message },
    task: { status: 'failed', error: message },
  })
  // The partial file is deleted before the failure is reported, so the folder can be read at once.
  // Size 3 is the untouched `old`.
  expect([attempts, readdirSync(place.sources), sizeOf('model')]).toEqual([4, ['model'], 3])

  isMended = true
  const task = manager.getTask(id)
  // The task keeps the timeout it was added with, and 20 ms could be too short even for a working
  // server. `getTask` returns the live task, so the change reaches the next attempt.
  if (task) task.config.timeout = 30_000
  expect(manager.retryDownload(id)).toBe(true)
  await next('task-completed')
  expect([readFileSync(at('model'), 'utf8'), manager.retryDownload(id)]).toEqual(['new', false])
})

test('a paused download frees its slot and resumes where it was', async () => {
  const { url, requests } = await serveHalves(RANGES)
  const { manager, next } = createManager()
  const id = manager.addDownload({ url, filename: 'model' })
  await halfArrived('model')
  expect(manager.pauseDownload(id)).toBe(true)
  expect(manager.getStats()).toMatchObject({ downloading: 0, paused: 1 })
  expect(manager.resumeDownload(id)).toBe(true)
  await next('task-completed')
  // The second request asks for the bytes from 10,000 on, so the first half isn't fetched again.
  expect(requests[1]?.headers.range).toBe(`bytes=${HALF}-`)
  expect(readFileSync(at('model'))).toEqual(FILE)
})

test('a download can’t be paused when its server knows no ranges', async () => {
  const { url } = await serveHalves()
  const { manager } = createManager()
  const id = manager.addDownload({ url, filename: 'model' })
  await halfArrived('model')
  expect(manager.pauseDownload(id)).toBe(false)
  // The second call finds no entry any more. `removeTask` doesn't wait for the deletion, hence the
  // poll below.
  expect([manager.removeTask(id), manager.removeTask(id)]).toEqual([true, false])
  await expect.poll(() => readdirSync(place.sources)).toEqual([])
})

test.each([
  ['continues a file that is unchanged', '"1"'],
  ['starts over when the file has changed', '"2"'],
])('a retry %s', async (_, etag) => {
  // A copy, because the test changes the etag and `RANGES` is shared with other tests.
  const headers = { ...RANGES }
  const { url, responses } = await serveHalves(headers)
  const { manager, next } = createManager()
  // Listens early, because the retry may complete before the poll below notices its status.
  const completed = next('task-completed')
  manager.addDownload({ url, filename: 'model' })
  await halfArrived('model')
  // The version must change before the connection breaks, or the retry could still see the old
  // one.
  headers.etag = etag
  responses[0]?.destroy()
  await expect.poll(() => responses[1]?.statusCode).toBe(etag === RANGES.etag ? 206 : 200)
  // A 206 answer ends by itself, but a 200 answer again stops at half and needs the rest from
  // here.
  if (etag !== RANGES.etag) responses[1]?.end(FILE.subarray(HALF))
  await completed
  // After a fresh start the old half must be gone. If it were kept, the file would have 30,000
  // bytes instead of 20,000.
  expect(readFileSync(at('model'))).toEqual(FILE)
})

test('a redirect to another host goes through the proxy, without the request’s own headers', async () => {
  const seen: (string | undefined)[] = []
  // One server plays both hosts and tells them apart by the host header. Names under `.test` are
  // reserved and don't resolve publicly, so the second request needs the proxy.
  const url = await serve(({ headers }, response) => {
    seen.push(headers.authorization)
    if (headers.host === 'mirror.test') response.end('the model')
    else response.writeHead(302, { location: 'http://mirror.test/model' }).end()
  })
  const proxyPort = await serveTunnelTo(Number(new URL(url).port))
  await storeSetting('proxy', {
    type: 'custom',
    proxy: [{ type: 'http', hostname: '127.0.0.1', port: proxyPort, active: true }],
  })
  const { manager, next } = createManager({ downloadDir: at('unused') })
  const headers = { authorization: 'secret' }
  // `bypassProxy` is true by default, so the proxy has to be asked for. `savePath` names a folder,
  // which gives `new/model`.
  manager.addDownload({ url: `${url}/model`, savePath: at('new'), headers, bypassProxy: false })
  await next('task-completed')
  expect([readFileSync(at('new/model'), 'utf8'), seen]).toEqual(['the model', ['secret', undefined]])
  expect(existsSync(at('unused'))).toBe(false)
})

/** Starts an HTTP proxy that connects every client to `port`, and returns the proxy's own port. */
async function serveTunnelTo(port: number): Promise<number> {
  const proxy = createServer().on('connect', (_request, socket) => {
    // The client sends its request through the tunnel only after this answer, so it must come
    // before the piped data.
    socket.write('HTTP/1.1 200 OK\r\n\r\n')
    // Carries bytes both ways. The empty callback absorbs the errors of connections that close
    // early.
    pipeline(socket, connect(port, '127.0.0.1'), socket, () => {})
  })
  // Port 0 lets the system pick a free port, which is known once the server listens.
  await once(proxy.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => void proxy.close())
  return (proxy.address() as AddressInfo).port
}
