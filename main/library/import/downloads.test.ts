/*
 * Drives the download queue against a local HTTP server whose answers each test scripts, and
 * follows it through the messages meant for the window. `start` ties queue, server and message
 * list together. A test adds jobs, waits for a message or a request, and then checks the messages,
 * the number of requests or the files in the library. The waiting matters because `add` returns
 * before anything has arrived.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import type { RequestListener } from 'node:http'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { DownloadRequest } from '../../../bridge/records'
import { storeSetting } from '../../host'
import { readLibraryFileIndex } from '../disk/files'
import { serve, temporaryLibrary, writeWorkspaces } from '../testing/fixtures'
import { DownloadQueue } from './downloads'

const place = temporaryLibrary()
/**
 * With three pauses before a final failure, this adds only about 60 ms to a test.
 */
const RETRY_PAUSE_MS = 20

/**
 * Returns a queue, the address of its server, and the messages to the window: "<id> <status> <percent>" or "<id> done".
 */
async function start(answer: RequestListener) {
  const messages: string[] = []
  const done: { metadata: object }[] = []
  const queue = new DownloadQueue((_type, data) => {
    // The two kinds of message are told apart by `metadata`, which progress data lacks.
    if ('metadata' in data) {
      done.push(data)
      messages.push(`${data.metadata.fileId} done`)
    } else messages.push(`${data.uuid} ${data.status} ${data.progress}`)
  }, RETRY_PAUSE_MS)
  const url = await serve(answer)
  // The job is spread last and overrides the defaults. `fileId` follows the id unless it is given,
  // so { id: 'again', fileId: 'a' } is a new job for an old document.
  const add = (...jobs: (Partial<DownloadRequest> & { id: string })[]) =>
    queue.add(jobs.map((job) => ({ url, name: 'Paper', ext: 'txt', fileId: job.id, folderId: 'f', ...job })))
  const waitForMessage = (message: string) => vi.waitFor(() => expect(messages).toContain(message))
  // Stops what a test leaves running, such as a response that stays open. The ids are the first
  // words of the messages, so a job that has sent no message yet isn't reached.
  onTestFinished(() => queue.cancel(messages.map((message) => message.split(' ', 1).join())))
  return { queue, add, messages, waitForMessage, done, url }
}

test('a document arrives with its record, and its progress is told', async () => {
  let finish = () => {}
  const { add, waitForMessage, messages, done } = await start((_, response) => {
    // Four of the eight promised bytes make 50 percent. The response stays open until `finish`, so
    // the test can wait for that message before the rest comes.
    response.writeHead(200, { 'content-length': 8 }).write('half')
    finish = () => response.end('rest')
  })
  add({ id: 'a', ext: '.txt' })
  await waitForMessage('a downloading 50')
  finish()
  await waitForMessage('a done')
  // Comparing the whole list also shows that 100 is told once, as "downloaded", and not as a step
  // of "downloading".
  expect(messages).toEqual(['a downloading 50', 'a downloaded 100', 'a done'])
  // The folder takes the extension as it was given, dot included, while the file name gets no
  // second dot.
  const folder = join(place.library, '.txt', 'a')
  expect(readFileSync(join(folder, 'a.txt'), 'utf8')).toBe('halfrest')
  const record = { fileId: 'a', name: 'Paper', path: '/.txt/a/a.txt', size: 8, ext: '.txt', classify: 'md' }
  expect(done[0]).toMatchObject({ metadata: record, folderId: 'f' })
  expect(JSON.parse(readFileSync(join(folder, 'metadata.json'), 'utf8'))).toMatchObject(record)
})

test('neither a web page in the place of a PDF nor a cut body of unknown length counts as downloaded', async () => {
  let pageRequests = 0
  const { add, waitForMessage, messages, url } = await start((request, response) => {
    // The connection breaks after four bytes, and without a content-length the client can't tell
    // from a number how much is lacking.
    if (request.url === '/cut') return void response.write('half', () => response.destroy())
    pageRequests++
    response.writeHead(200, { 'content-type': 'text/html; charset=utf-8' }).end('Please wait')
  })
  add({ id: 'page', ext: 'pdf' }, { id: 'cut', url: `${url}/cut` })
  await waitForMessage('page failed 0')
  await waitForMessage('cut failed 0')
  // One message for each job means that the failed attempts in between weren't told. The page was
  // requested once, because a wrong type isn't retried.
  expect([messages.length, pageRequests]).toEqual([2, 1])
  expect(readdirSync(join(place.library, 'pdf', 'page'))).toEqual([])
})

test('three run at once, and each id only once', async () => {
  // Maps each requested id to the function that ends its response, so the test decides when a
  // download finishes.
  const asked = new Map<string, () => void>()
  const { add, waitForMessage, messages, url } = await start(({ url = '' }, response) => {
    asked.set(url.slice(1), () => response.end('x'))
  })
  const waitsFor = (...ids: string[]) => vi.waitFor(() => expect([...asked.keys()].sort()).toEqual(ids))
  // Both repeats are dropped by comparison with the waiting jobs, since nothing from this list
  // starts before all of it is queued.
  add(...['a', 'b', 'c', 'd', 'd', 'a'].map((id) => ({ id, url: `${url}/${id}` })))
  await waitsFor('a', 'b', 'c')
  // The second job ends first, and its place goes to `d`.
  asked.get('b')?.()
  await waitForMessage('b done')
  await waitsFor('a', 'b', 'c', 'd')
  for (const id of ['a', 'c', 'd']) {
    asked.get(id)?.()
    await waitForMessage(`${id} done`)
  }
  expect(messages.filter((message) => message.endsWith('done'))).toHaveLength(4)
})

test('a server that fails three times is asked a fourth time, and not again', async () => {
  const asked = { fails: 0, recovers: 0 }
  const { add, waitForMessage, messages, url } = await start(({ url }, response) => {
    const name = url?.slice(1) as keyof typeof asked
    asked[name]++
    // The fourth request is attempt 3: the first try is attempt 0, and three retries follow.
    if (name === 'recovers' && asked.recovers === 4) response.end('x')
    else response.writeHead(404).end()
  })
  add({ id: 'fails', url: `${url}/fails` }, { id: 'recovers', url: `${url}/recovers` })
  await waitForMessage('fails failed 0')
  await waitForMessage('recovers done')
  expect(asked).toEqual({ fails: 4, recovers: 4 })
  expect(messages.filter((message) => message.startsWith('fails'))).toHaveLength(1)
})

test('cancelling frees the place of a waiting, a running and a retrying download', async () => {
  const { queue, add, waitForMessage, url } = await start((request, response) => {
    if (request.url === '/gone') response.writeHead(404).end()
    else if (request.url === '/slow') response.writeHead(200, { 'content-length': 9 }).write('slow')
    else response.end('x')
  })
  const slow = { url: `${url}/slow` }
  // The first three jobs take the three places, and `d` and `e` have to wait.
  add({ id: 'a', ...slow }, { id: 'b', ...slow }, { id: 'c', url: `${url}/gone` }, { id: 'd' }, { id: 'e' })
  await waitForMessage('a downloading 44')
  queue.cancel(['d'])
  await waitForMessage('d pending 0')
  queue.cancel(['a', 'c'])
  await waitForMessage('a pending 0')
  await waitForMessage('c pending 0')
  // `b` still holds a place, so `e` can only finish if a cancelled job gave its place up.
  await waitForMessage('e done')
  // The partial file is gone, but the document's folder stays.
  expect(readdirSync(join(place.library, 'txt', 'a'))).toEqual([])
  // An id can be used again once its run has ended. Before that, `add` would ignore it.
  add({ id: 'a' })
  await waitForMessage('a done')
})

test('a repeated id keeps the stored document until the new one is whole', async () => {
  let isBroken = false
  const { add, waitForMessage } = await start((_, response) => {
    if (isBroken) response.writeHead(200, { 'content-length': 9 }).write('half', () => response.destroy())
    else response.end('whole')
  })
  add({ id: 'a' })
  await waitForMessage('a done')
  isBroken = true
  // The job's id is new, but the `fileId` leads to the same path as before, txt/a/a.txt.
  add({ id: 'again', fileId: 'a' })
  await waitForMessage('again failed 0')
  expect(readFileSync(join(place.library, 'txt/a/a.txt'), 'utf8')).toBe('whole')
})

test('after a switch the document still belongs to the library it was asked for', async () => {
  const other = join(place.root, 'other')
  writeWorkspaces({ first: place.library, other })
  // This older entry shows that the new record is put in front of the list and doesn't replace it.
  writeFileSync(join(place.library, 'file.json'), '[{"fileId":"old"}]')
  let end: (() => void) | undefined
  const { add, waitForMessage, messages } = await start((_, response) => {
    end = () => response.end('x')
    // The headers go out without the body, so the download is under way during the switch.
    response.writeHead(200, { 'content-length': 1 }).flushHeaders()
  })
  add({ id: 'a' })
  await vi.waitFor(() => expect(end).toBeDefined())
  // Only the order of the workspaces changes, and that makes `other` the current library.
  writeWorkspaces({ other, first: place.library })
  end?.()
  await waitForMessage('a downloaded 100')
  // "downloaded 100" is told twice here, after the fetch and after the listing. The wait above is
  // satisfied by the first, so the list has to be polled.
  await vi.waitFor(async () => {
    expect(await readLibraryFileIndex('first')).toMatchObject([
      { fileId: 'a', path: '/txt/a/a.txt', workspaceId: 'first', folderId: 'f', byteSize: '0.00' },
      { fileId: 'old' },
    ])
  })
  expect(messages).not.toContain('a done')
  expect(readdirSync(other)).toEqual([])
})

test('a title with a slash is no obstacle for the plain copy', async () => {
  const targetPath = join(place.root, 'backup')
  writeWorkspaces({ Mine: place.library })
  mkdirSync(targetPath)
  await storeSetting('backup', { enabled: true, backupType: 'files', targetPath })
  const { add, waitForMessage } = await start((_, response) => response.end('x'))
  add({ id: 'a', name: 'TCP/IP' })
  await waitForMessage('a done')
  expect(readdirSync(join(targetPath, 'Mine_files'))).toEqual(['TCP-IP.txt'])
  // Clears the setting again, so that no later test starts with this backup switched on.
  await storeSetting('backup', undefined)
})

// `ext` and `fileId` both become names of folders, so neither may be empty or climb out of the
// library.
test.each([
  { ext: '../..', fileId: 'a' },
  { ext: 'txt', fileId: '../../a' },
  { ext: '', fileId: 'a' },
  { ext: 'txt', fileId: '' },
])('a download to %j fails and writes nothing', async (hostile) => {
  const { add, waitForMessage } = await start((_, response) => response.end('x'))
  const before = readdirSync(place.root, { recursive: true })
  add({ id: 'a', ...hostile })
  await waitForMessage('a failed 0')
  expect(readdirSync(place.root, { recursive: true })).toEqual(before)
})
