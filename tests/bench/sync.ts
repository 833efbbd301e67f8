// A sync in the running application with Apache on loopback, beside the same requests made bare, one at a time.
import { createHash, randomBytes } from 'node:crypto'
import {
  appendFileSync,
  createReadStream,
  createWriteStream,
  mkdtempSync,
  readFileSync,
  rmSync,
} from 'node:fs'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { SyncConfig, SyncStrategy } from '../../bridge/records'
import type { Sivu } from '../../bridge/sivu'
import { fetchOutside } from '../../main/host'
import type { Folder } from '../../main/library/sync/testing/folder'
import { Relay } from '../../main/library/sync/testing/relay'
import { account, startServer, type WebdavServer } from '../../main/library/sync/testing/servers'
import { residentMemoryOf } from '../processes'
import { RunningApp } from '../running-app'
import { type Figure, ratio, timed } from './figure'
import { PlainPage } from './reference/plain-page'
import { heartbeat, longestStandstill, standstillFigure, startIdleProcess } from './standstill'
import { writeDocuments } from './thousand-documents'

/**
 * Exists only in the page, so it may be used just inside functions that are evaluated there.
 */
declare const SIVU: Sivu

/**
 * Sets the file's size, its content-length and the figure's label together.
 */
const LARGE_MB = 600

interface Bench {
  server: WebdavServer
  library: Folder
  hostPid: number
  /** Returns the milliseconds from the window's request to its answer. */
  sync(strategy: SyncStrategy, url?: string, remotePath?: string): Promise<number>
}

/**
 * The three measurements share one library and one server, and their order matters: countRequests
 * changes a record of paper-7, and measureLarge then deletes all the documents.
 */
export async function measureSync(folder: string): Promise<Figure[]> {
  const userData = mkdtempSync(join(folder, 'sync-'))
  const library = writeDocuments(userData)
  const server = await startServer('apache')
  const app = new RunningApp('dist', userData, { env: { NODE_OPTIONS: heartbeat } })
  const idle = await startIdleProcess()
  try {
    await app.open()
    const page = await PlainPage.takeOver(app)
    // The defaults suit the library's own syncs. countRequests replaces the address with its
    // relay's, and measureLarge takes another remote folder, so that the documents in /books don't
    // take part.
    const sync: Bench['sync'] = (strategy, url = server.url, remotePath = '/books') =>
      timed(async () => {
        const config = {
          id: 'bench',
          strategy,
          localPath: library.path,
          remotePath,
          credentials: { url, ...account },
        }
        // The function runs in the page and can't see variables of this process, so the config
        // travels as an argument.
        const result = await page.evaluate((config: SyncConfig) => SIVU.sync.start(config, 'bench'), config)
        // A sync that fails early would otherwise count as a very fast one.
        if (!result.success) throw new Error(result.error)
      })
    const bench = { server, library, hostPid: app.host.pid ?? 0, sync }
    await Promise.all([app.host, idle].map(longestStandstill)) // Forgets the standstills of the start.
    const figures = [
      ...(await measureLibrary(bench)),
      ...(await countRequests(bench)),
      ...(await measureLarge(bench)),
    ]
    page.close()
    // The await keeps the application and the idle process alive until the figure is there;
    // without it the finally block would kill them first.
    return [...figures, await standstillFigure(app.host, idle)]
  } finally {
    idle.kill()
    await Promise.all([app.stop(), server.stop()])
  }
}

/**
 * The order of steps matters: the bare push creates the folders that the bare listing reads, and
 * the first push fills the remote side, so that the second sync finds nothing to change.
 */
async function measureLibrary({ server, library, sync }: Bench): Promise<Figure[]> {
  const files = library.names()
  // Cutting off the file name leaves the folder: "pdf/paper-7/metadata.json" gives "pdf/paper-7/".
  // The root and "pdf/" stand first because MKCOL fails when the parent doesn't exist yet. The Set
  // leaves one entry for the files that share a folder.
  const folders = [...new Set(['', 'pdf/', ...files.map((name) => name.replace(/[^/]+$/, ''))])]
  const barePush = await timed(async () => {
    // Reading the text waits for the whole answer, so the requests really follow one another.
    for (const path of folders) await (await send(server, 'MKCOL', `/bare/${path}`)).text()
    for (const name of files)
      await (await send(server, 'PUT', `/bare/${name}`, readFileSync(join(library.path, name)))).text()
  })
  const push = await sync('push')
  const bareListing = await timed(async () => {
    for (const path of folders) await (await send(server, 'PROPFIND', `/bare/${path}`)).text()
  })
  return [
    ratio('First push of 1,000 documents', push, 3, 'MKCOL and PUT', barePush),
    ratio('Sync without changes', await sync('both'), 1.5, 'listing each folder', bareListing),
  ]
}

/** Counts the requests at a relay. Its address is a new server to the application, so the first sync there isn't counted. */
async function countRequests({ server, library, sync }: Bench): Promise<Figure[]> {
  const relay = await Relay.start(server.url)
  const requestsOfSync = async () => {
    // Only the requests of the coming sync remain to be counted.
    relay.reset()
    await sync('both', relay.url)
    return relay.requests
  }
  await requestsOfSync()
  const unchanged = await requestsOfSync()
  // One record in one of the 1,000 documents changes, so the difference between the two counts is
  // the price of a single edit.
  library.changeRecord('pdf/paper-7/annotations.json', 'id', { id: 'MARK0', comment: 'Changed' })
  const changed = await requestsOfSync()
  relay.dispose()
  const bare = { what: 'all without changes', value: unchanged.length }
  // Listings don't count as transfers: a line that starts with "PUT " and has "/pdf/" in its path
  // matches, one that starts with PROPFIND doesn't.
  const transfers = unchanged.filter((line) => /^(GET|PUT|MOVE) .*\/pdf\//.test(line)).length
  return [
    { what: 'Transfers of unchanged documents', value: transfers, unit: 'requests', limit: 0, bare },
    {
      what: 'More for one changed annotation',
      value: changed.length - unchanged.length,
      unit: 'requests',
      limit: 10,
      bare,
    },
  ]
}

async function measureLarge({ server, library, hostPid, sync }: Bench): Promise<Figure[]> {
  // Without the documents, the large file makes up nearly all that is transferred.
  rmSync(join(library.path, 'pdf'), { recursive: true })
  library.write({ 'file.json': [] }) // Without this list the library would count as missing.
  const file = join(library.path, 'film.mp4')
  const megabyte = randomBytes(1e6)
  // Appending the same megabyte 600 times gives 600,000,000 bytes, the length announced below,
  // without ever holding the file in memory.
  for (let count = 0; count < LARGE_MB; count++) appendFileSync(file, megabyte)

  // Lies beside the library and not in it, so no sync picks it up.
  const copy = join(library.path, '../copy.mp4')
  // The bare streams run in this process, so its own memory is the one to compare with the host's.
  const bareMemory = watchMemory(process.pid)
  const bare = await timed(async () => {
    await (
      await send(
        server,
        'PUT',
        '/film.mp4',
        Readable.from(withDigest(createReadStream(file))),
        LARGE_MB * 1e6,
      )
    ).text()
    const { body } = await send(server, 'GET', '/film.mp4')
    // With flush, the time includes bringing the data to the disk and not just into the system's
    // cache.
    await pipeline(withDigest(body as AsyncIterable<Buffer>), createWriteStream(copy, { flush: true }))
  })
  const bareGrowth = bareMemory()
  // Frees the space of two copies, 1.2 GB, before the application makes its own.
  for (const path of [copy, join(server.files, 'film.mp4')]) rmSync(path)

  const memory = watchMemory(hostPid)
  const up = await sync('push', server.url, '/large')
  // With the local file gone, the pull has to fetch it again.
  rmSync(file)
  const down = await sync('pull', server.url, '/large')
  return [
    ratio(`${LARGE_MB} MB up and down`, up + down, 1.5, 'streams with a digest', bare),
    {
      what: 'Growth of the host meanwhile',
      value: memory(),
      unit: 'MB',
      limit: 100,
      bare: { what: 'the bare streams', value: bareGrowth },
    },
  ]
}

/**
 * Throws on any status outside 200 to 299, so a refused request can't pass as a quick one. The
 * body of the answer is left to the caller.
 */
async function send(
  server: WebdavServer,
  method: string,
  path: string,
  body?: Buffer | Readable,
  size?: number,
) {
  const authorization = `Basic ${Buffer.from(`${account.username}:${account.password}`).toString('base64')}`
  // Spreading false or undefined adds nothing, so each header appears only where it applies. Depth
  // 1 asks for a folder and its direct children, which is why the bare listing needs one request
  // per folder.
  const headers = {
    authorization,
    ...(method === 'PROPFIND' && { depth: '1' }),
    ...(size && { 'content-length': String(size) }),
  }
  const response = await fetchOutside(server.url + path, { method, headers, body })
  if (!response.ok) throw new Error(`${method} ${path}: ${response.status}`)
  return response
}

/**
 * Passes the chunks on unchanged. The digest itself is never read; the hashing is there for its
 * cost.
 */
async function* withDigest(chunks: AsyncIterable<Buffer>) {
  const hash = createHash('sha256')
  for await (const chunk of chunks) {
    hash.update(chunk)
    yield chunk
  }
}

/** Returns a function that stops watching and returns the largest growth in megabytes. */
function watchMemory(pid: number): () => number {
  // The peak starts at this value, so the growth is never negative, even if the process shrinks.
  const before = residentMemoryOf(pid)
  let peak = before
  // Growth that comes and goes between two samples is missed. The timer runs until the returned
  // function is called.
  const timer = setInterval(() => {
    peak = Math.max(peak, residentMemoryOf(pid))
  }, 20)
  return () => {
    clearInterval(timer)
    return peak - before
  }
}
