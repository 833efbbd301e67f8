// Checks what can differ between servers: names, times, uploads, locks and logins.
import { describe, expect, test } from 'vitest'
import { freePort } from '../../../tests/free-port'
import { ownUserData } from '../../host/testing/own-user-data'
import { documentRecord } from './testing/folder'
import { account, serverKinds } from './testing/servers'
import { twoLibraries } from './testing/two-libraries'

ownUserData()

/**
 * Each name changes if a step escapes it too seldom or decodes it too often: "a%20b" would turn
 * into "a b", "a&amp;b" into "a&b", and a parser that guesses types would make 7 of "007".
 */
const ODD_NAMES = [
  '100% a#b?c 论文 é.pdf',
  'a&b <c>.txt',
  'a+b;c=d',
  '007',
  'a%20b',
  ' blank ',
  `q'"x`,
  'a&amp;b',
]

describe.each(serverKinds)('%s', (kind) => {
  const peers = twoLibraries(kind)
  const { sync, trySync } = peers

  test('a library arrives whole, and a sync without changes transfers no document', async () => {
    const { a, b, remote, relay } = peers
    a.write(Object.fromEntries(ODD_NAMES.map((name) => [`odd ${name}/${name}`, name])))
    a.write({ 'file.json': [documentRecord('x')], 'pdf/x/x.pdf': 'x'.repeat(2e6), 'pdf/x/empty': '' })
    await sync(a)
    await sync(b)
    expect(b.contents()).toEqual(a.contents())
    expect(remote.contents()).toEqual(a.contents())

    relay.reset()
    await sync(a)
    await sync(b)
    // The record list and the settings bundle may be transferred again, but no document may be
    // read, sent, moved or given a new folder.
    expect(
      relay.requests.filter(
        (line) => /^(GET|PUT|MOVE|MKCOL)/.test(line) && !/\/(file|sivu)\.json$/.test(line),
      ),
    ).toEqual([])
  })

  // Each text is one byte long, so the size reveals nothing, and a modification time in whole
  // seconds may stay the same too. The roles swap, so both uploading and downloading devices have
  // to notice.
  test('changes of equal size within one second are not missed', async () => {
    const { a, b } = peers
    for (const [writer, reader, text] of [
      [a, b, '1'],
      [b, a, '2'],
      [a, b, '3'],
    ] as const) {
      writer.write({ 'md/m/m.md': text })
      await sync(writer)
      await sync(reader, { strategy: 'pull' })
      expect(reader.text('md/m/m.md')).toBe(text)
    }
  })

  test('a cut upload leaves the old file, and the next sync sends only what is missing', async () => {
    const { a, remote, relay } = peers
    a.write({ 'a/1.pdf': 'old', 'a/2.pdf': 'old' })
    await sync(a)
    a.write({ 'a/1.pdf': 'new', 'a/2.pdf': 'new'.repeat(1e5) })
    relay.reset()
    const hasMoved = () => relay.requests.some((line) => line.startsWith('MOVE'))
    // An upload is sent with PUT and then moved into place. Cutting each PUT after the first MOVE
    // lets one file through and stops the other. Which one gets through doesn't matter to the
    // checks below.
    relay.onRequest = (line) => (line.startsWith('PUT') && hasMoved() ? 'cutRequest' : undefined)
    expect(await trySync(a)).toMatchObject({ success: false, reason: { code: 'serverUnreachable' } })
    expect([remote.text('a/1.pdf'), remote.text('a/2.pdf')].filter((text) => text === 'old')).toHaveLength(1)

    relay.reset()
    await sync(a)
    // The file that got through the first time must not be sent again.
    expect(relay.requests.filter((line) => /^MOVE.*pdf$/.test(line))).toHaveLength(1)
    expect(remote.contents()).toEqual(a.contents())
  })

  test('a lock that was not given back keeps others out, but not its owner', async () => {
    const { a, b, relay } = peers
    relay.onRequest = (line) => (line.startsWith('UNLOCK') ? 'cutRequest' : undefined)
    await sync(a)
    relay.reset()
    // Not awaited yet, because B can finish only when A has given the lock back. More than two
    // LOCK requests show that B keeps trying.
    const waiting = sync(b)
    await expect
      .poll(() => relay.requests.filter((line) => line.startsWith('LOCK')).length)
      .toBeGreaterThan(2)
    a.write({ 'late.md': 'late' })
    await sync(a)
    await waiting
    // A uploaded this file while B was waiting, so B must list the server after it gets the lock,
    // not before.
    expect(b.text('late.md')).toBe('late')
  })

  test('a connection test tells a wrong password, a wrong address and an unreachable server apart', async () => {
    const { a, relay, handlers, configOf } = peers
    const tryAccount = async (change: object) => {
      const credentials = { url: relay.url, ...account, ...change }
      const { success, reason, error } = await handlers['sync.connection'](
        configOf(a, { credentials, localPath: '/', remotePath: '/' }),
      )
      // The message may reach the user or a log, so it must not repeat the password that was
      // tried.
      expect(error ?? '').not.toMatch(/wrong|p.sswort/)
      return success || reason?.code
    }
    // The separate fields are empty, so the login has to be taken from the address.
    const inAddress = (password: string) => ({
      url: relay.url.replace('//', `//ann:${password}@`),
      username: '',
      password: '',
    })
    expect(await tryAccount({})).toBe(true)
    expect(await tryAccount(inAddress(account.password))).toBe(true)
    expect(await tryAccount(inAddress('wrong'))).toBe('serverLoginRefused')
    expect(await tryAccount({ url: `${relay.url}/missing` })).toBe('webdavAddressWrong')
    expect(await tryAccount({ url: 'ann:wrong@dav' })).toBe('webdavAddressWrong')
    expect(await tryAccount({ url: `http://127.0.0.1:${await freePort()}` })).toBe('serverUnreachable')
    // Testing a connection must only look, and change nothing on the server.
    expect(relay.requests.every((line) => line.startsWith('PROPFIND'))).toBe(true)
  })
})
