// A sync that fails has to report it and leave every file whole.
import { existsSync, rmSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { userDataFolder } from '../../host'
import { ownUserData } from '../../host/testing/own-user-data'
import { DOWNLOAD_NAME } from './plain-file'
import { documentRecord, Folder } from './testing/folder'
import type { Fault } from './testing/relay'
import { account } from './testing/servers'
import { twoLibraries } from './testing/two-libraries'
import { Connection } from './webdav/connection'

ownUserData()
const peers = twoLibraries('rclone')
const { sync, trySync } = peers

/**
 * The status claims success, as with a network that puts its own page before the server. Only a
 * look at the content shows that the answer is wrong.
 */
const LOGIN_PAGE = { status: 200, body: '<html>Please log in</html>' }
const [x, y] = [documentRecord('x'), documentRecord('y')]

/**
 * Answers the requests whose line, method and path, matches the pattern with the fault, and lets
 * the others through. A further call replaces the pattern instead of adding one.
 */
const breakRequests = (pattern: RegExp, fault: Fault) => {
  peers.relay.onRequest = (line) => (pattern.test(line) ? fault : undefined)
}

// Each row holds the title, the requests to break, the fault and the code that the failure has to
// report. The acknowledged MOVE never reaches the server, so the sync must not take the status 201
// as proof that the file is there.
test.each<[string, RegExp, Fault, string]>([
  ['a full server', /^PUT/, { status: 507 }, 'serverFull'],
  ['an upload that is acknowledged but not stored', /^MOVE/, { status: 201 }, 'serverFailed'],
  ['a cut download', /^GET.*pdf/, 'cutAnswer', 'serverUnreachable'],
  [
    'a cut listing',
    /^PROPFIND.*x\/$/,
    { status: 207, body: '<multistatus><response>' },
    'webdavAddressWrong',
  ],
  ['a list that cannot be fetched', /^GET.*file\.json/, { status: 500 }, 'serverFailed'],
  ['a login page for a list', /^GET.*file\.json/, LOGIN_PAGE, 'serverFailed'],
  ['a login page for a document', /^GET.*pdf/, LOGIN_PAGE, 'serverFailed'],
  ['a login page for everything', /./, LOGIN_PAGE, 'webdavAddressWrong'],
])('%s fails the sync, and the next one finishes the work', async (_, pattern, fault, code) => {
  const { a, remote, relay } = peers
  remote.write({ 'file.json': [x], 'pdf/x/x.pdf': 'x'.repeat(1e5) })
  a.write({ 'file.json': [y], 'pdf/y/y.pdf': 'y' })
  breakRequests(pattern, fault)
  expect(await trySync(a)).toMatchObject({ success: false, reason: { code } })
  // Wherever the sync broke off, both lists are as they were before, so neither names a document
  // that the other side may lack.
  expect([a.list('file.json'), remote.list('file.json')]).toEqual([[y], [x]])
  // The document is either missing or complete with its 100,000 characters. A shorter one would be
  // a cut download under its final name.
  expect([undefined, 1e5]).toContain(a.text('pdf/x/x.pdf')?.length)

  relay.reset()
  await sync(a)
  // The list and the two documents. The next sync also has to clear away the temporary files that
  // the failed one may have left on either side.
  expect(Object.keys(a.contents())).toHaveLength(3)
  expect(remote.contents()).toEqual(a.contents())
  expect([...a.names(), ...remote.names()].filter((name) => name.endsWith('.tmp'))).toEqual([])
})

test('a full disk fails the sync', async () => {
  const { a, remote, relay } = peers
  remote.write({ 'pdf/x.pdf': 'x' })
  relay.onRequest = (line) => {
    // Writing to `/dev/full` fails on Linux as on a disk without space. The link takes the name of
    // the temporary download while the folder is being listed, so the download that follows writes
    // into it.
    if (line.endsWith('/pdf/')) symlinkSync('/dev/full', join(a.path, DOWNLOAD_NAME))
    return undefined
  }
  expect(await trySync(a)).toMatchObject({ success: false, reason: { code: 'diskFull' } })
  expect(a.names()).toEqual([])
})

test('a list that is a link out of the library is not uploaded', async () => {
  const { a, b, remote } = peers
  b.write({ 'private.json': [x] })
  // Following the link would upload the content of a file from outside the library under the name
  // of a list.
  symlinkSync(join(b.path, 'private.json'), join(a.path, 'file.json'))
  expect(await trySync(a)).toMatchObject({ success: false, reason: { code: 'linkLeavesLibrary' } })
  expect(remote.text('file.json')).toBeUndefined()
})

test('a cancel stops a file halfway; a second sync of the library is refused meanwhile', async () => {
  const { a, remote, relay, handlers } = peers
  remote.write({ 'x.pdf': 'x'.repeat(1e6) })
  breakRequests(/^GET.*pdf/, 'stallAnswer')
  const running = trySync(a, { id: 'long' })
  // Waits until part of the file is on disk, so that the cancel comes in the middle of the
  // download and not before it.
  await expect.poll(() => a.text(DOWNLOAD_NAME)).toBeTruthy()
  expect(await trySync(a)).toMatchObject({ success: false, reason: { code: 'libraryBusy' } })
  handlers['sync.cancel']('long')
  expect(await running).toMatchObject({ success: false, error: '同步已取消' })
  // A cancel has to clean up as well: the partial download is gone, and the last request releases
  // the lock on the server, which would otherwise keep other devices out.
  expect([a.names(), relay.requests.at(-1)]).toEqual([[], expect.stringMatching(/^UNLOCK/)])
})

test('silence ends a request', async () => {
  // The promise never settles, so only the connection's own limit can end the request.
  peers.relay.onRequest = () => new Promise(() => {})
  const connection = new Connection({ url: peers.relay.url, ...account }, undefined, 50)
  await expect(connection.request('GET', '/', {}, () => {})).rejects.toThrow('has not answered for')
})

test('a device that finds the folder locked gives up after a while', async () => {
  // Kept from before the mock, which would call itself without end if it used `Date.now`.
  const now = Date.now
  let lateMs = 0
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => now() + lateMs)
  peers.relay.onRequest = (line) => {
    if (!line.startsWith('LOCK')) return undefined
    // Each refused lock moves the clock on by four seconds, so the sync's patience runs out after
    // a few attempts instead of in real time.
    lateMs += 4000
    return { status: 423 }
  }
  const result = await trySync(peers.a).finally(() => clock.mockRestore())
  expect(result).toMatchObject({
    reason: { code: 'otherDeviceSyncs' },
    error: expect.stringContaining('second device is syncing'),
  })
})

test('a server without MOVE and LOCK works, and a list that changes meanwhile is not overwritten', async () => {
  const { a, remote, relay } = peers
  a.write({ 'file.json': [x], 'pdf/x/x.pdf': 'x' })
  breakRequests(/^(MOVE|LOCK)/, { status: 501 })
  await sync(a)
  expect(remote.contents()).toEqual(a.contents())

  a.write({ 'file.json': [{ ...x, name: 'renamed' }] })
  // The list changes on the server just as A's upload arrives, after A has read the old one.
  // Without LOCK nothing keeps others out, so the upload itself has to be refused, or y would be
  // lost.
  relay.onRequest = (line) => {
    if (line.startsWith('PUT')) remote.write({ 'file.json': [x, y] })
    return /^(MOVE|LOCK)/.test(line) ? { status: 501 } : undefined
  }
  expect(await trySync(a)).toMatchObject({ success: false, reason: { code: 'otherDeviceSyncs' } })
  expect(remote.list('file.json')).toEqual([x, y])
})

// One text is no JSON at all, the other is valid JSON but no list. Taken for an empty list, either
// could pass for a deletion of what the library holds.
test.each(['{"cut": ', '{"no": "list"}'])('a server list %s changes nothing here', async (damaged) => {
  const { a, remote } = peers
  a.write({ 'file.json': [x] })
  remote.write({ 'file.json': damaged, 'tags.json': [{ uuid: 't' }] })
  expect(await trySync(a, { strategy: 'pull' })).toEqual({
    success: false,
    error: '"file.json" on the server is damaged',
  })
  // The damage stops only the list concerned; the tags arrive all the same.
  expect([a.list('file.json'), a.list('tags.json')]).toEqual([[x], [{ uuid: 't' }]])
  // A sync in both directions repairs the server from the local list, and keeps the damaged text
  // in A.
  await sync(a)
  expect([remote.list('file.json'), a.replaced('file.json')]).toEqual([[x], [damaged]])
})

test('a damaged local list is put aside and never uploaded', async () => {
  const { a, remote } = peers
  a.write({ 'file.json': '[{"cut', 'tags.json': '[{"cut' })
  remote.write({ 'file.json': [x] })
  await sync(a)
  // `toEqual` treats an undefined field as a missing one: the record on the server has no
  // `workspaceId`, while A's own list keeps the full record. No `tags.json` appears, as its only
  // version was damaged.
  expect(remote.contents()).toEqual({ 'file.json': [{ ...x, workspaceId: undefined }] })
  expect(a.list('file.json')).toEqual([x])
  expect(a.names().filter((name) => name.includes('.damaged-'))).toHaveLength(2)
})

test('only a listed library that exists is synced', async () => {
  const { a, relay } = peers
  rmSync(a.path, { recursive: true })
  expect(await trySync(a)).toMatchObject({ success: false })
  expect(await trySync(new Folder(userDataFolder()))).toMatchObject({ success: false })
  // A missing library isn't created anew, where an empty folder could pass for one whose files
  // were all deleted. Both cases are refused before any request is sent.
  expect([existsSync(a.path), relay.requests]).toEqual([false, []])
})

test('a hostile listing reaches nothing outside the library, and endless folders end', async () => {
  const { a, relay, configOf } = peers
  const base = new URL(relay.url).pathname
  const outside = () => new Folder(join(a.path, '../../..')).names().filter((name) => name.includes('evil'))
  // Names that lead out of a folder once they are decoded, or that can't be decoded at all, such
  // as `%zz`. The entry `more/` is a folder in each listing, so the tree has no end.
  const names = [
    '../evil',
    '..%2Fevil',
    '%2e%2e/evil',
    '..%5Cevil',
    'evil%00',
    'a/evil',
    '%zz',
    '.replaced/',
    'more/',
  ]
  const response = (href: string) =>
    `<response><href>${href}</href>${href.endsWith('/') ? '<collection/>' : ''}</response>`
  relay.onRequest = (line) => {
    // Whatever file is asked for exists and contains "evil", so a name that slips through would
    // leave a file behind.
    if (!line.startsWith('PROPFIND')) return { status: 200, body: 'evil' }
    const own = base + encodeURI(line.slice('PROPFIND '.length))
    const hrefs = [own, '/../evil', '/evil', ...names.map((name) => own + name)]
    return { status: 207, body: `<multistatus>${hrefs.map(response).join('')}</multistatus>` }
  }
  a.write({ 'file.json': [x] })
  expect(await trySync(a, { strategy: 'pull' })).toMatchObject({
    success: false,
    error: expect.stringContaining('32 folders deep'),
  })
  // Looks three folders above the library as well. The pull may leave neither a new file nor a
  // change to the list.
  expect([outside(), a.names(), a.list('file.json')]).toEqual([[], ['file.json'], [x]])

  breakRequests(/./, { status: 404 })
  expect(await trySync(a)).toMatchObject({ success: false, reason: { code: 'webdavAddressWrong' } })
  // The redirect is reported and not followed, as the next request would carry the account to
  // another host.
  breakRequests(/./, { status: 302, headers: { location: 'http://localhost:1/steal' } })
  expect(await peers.handlers['sync.connection'](configOf(a))).toMatchObject({
    error: 'The server redirects to http://localhost:1',
  })
})
