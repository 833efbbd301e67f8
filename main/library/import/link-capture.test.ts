/*
 * Drives the 'file.saveLink' handler with a real headless page against small local HTTP servers,
 * then compares its reply with the files it leaves in a temporary library. One page host serves
 * all the tests and is closed after the last. The tests reuse the id "id" and expect it to be
 * free, so they depend on the fixture starting each of them with an empty library. Icons arrive
 * after the reply, which is why their outcome is polled and not read at once.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import type { LibraryFileRecord } from '../../../bridge/records'
import { appLogger, type Handler } from '../../host'
import { FakePlatform, FakeWindow } from '../../host/testing/fake-platform'
import { HeadlessPages } from '../../platform/window/hidden-pages'
import { serve, temporaryLibrary } from '../testing/fixtures'
import { linkRequests } from './link-capture'

const place = temporaryLibrary()
const hiddenPages = new HeadlessPages()
afterAll(() => hiddenPages.close())

const saveLink = linkRequests({
  platform: { ...new FakePlatform(), hiddenPages } as never,
  window: new FakeWindow(1, { page: '', title: '', size: { width: 1, height: 1 } }),
})['file.saveLink'] as Handler<'file.saveLink'>

const inLink = (...names: string[]) => join(place.library, 'link', ...names)

/**
 * Every path except /icon.ico answers with the same HTML, so the icon's bytes are the only other
 * thing a test can vary.
 */
const servePage = (html: string, icon = Buffer.from('icon')) =>
  serve(({ url }, response) => {
    if (url === '/icon.ico') response.end(icon)
    else response.writeHead(200, { 'content-type': 'text/html' }).end(html)
  })

test('a page is stored with cover, text, archive and icon, and cannot read a local service', async () => {
  const service = await serve((_request, response) => response.end('secret'))
  // The rel is "shortcut icon", which the exact selector for "icon" passes over, so this also
  // covers the second choice. The request is synchronous, so its outcome is in the body before the
  // text is read.
  const site = await servePage(`<title>A/B: why?</title><meta name="description" content="About">
    <link rel="shortcut icon" href="icon.ico"><body><script>
    const request = new XMLHttpRequest()
    request.open('GET', '${service}', false)
    try { request.send(); document.body.append(request.responseText) } catch { document.body.append('refused') }
    </script>`)
  // The cover's path is split off because only the reply carries it; meta.json must equal the
  // rest.
  const { coverUrl, ...record } = (await saveLink('id', ` ${site} `)) as LibraryFileRecord

  expect(record).toMatchObject({
    fileId: 'id',
    link: `${site}/`,
    path: '/link/id/page.mhtml',
    name: 'A-B- why-',
    description: 'About',
    favicon: `${site}/icon.ico`,
  })
  expect(JSON.parse(readFileSync(inLink('id', 'meta.json'), 'utf8'))).toEqual(record)
  expect(readFileSync(inLink('id', 'content.json'), 'utf8')).toBe('"refused"')
  expect(readFileSync(inLink('id', 'page.mhtml'), 'utf8')).toContain('multipart/related')
  const cover = readFileSync(join(place.library, coverUrl ?? ''))
  // A PNG holds its width and height as big-endian numbers at bytes 16 and 20.
  expect([cover.readUInt32BE(16), cover.readUInt32BE(20)]).toEqual([1280, 900])
  await expect.poll(() => existsSync(inLink('id', 'favicon.ico'))).toBe(true)
})

test('a taken id gets a suffix, a page without a title its host name, and a huge icon is refused', async () => {
  const warn = vi.spyOn(appLogger, 'warn')
  const site = await servePage('<link rel="icon" href="/icon.ico">', Buffer.alloc(2_000_000))
  // Both captures run at once, so either may get the plain id. Sorting makes the comparison
  // independent of that.
  const records = (await Promise.all([saveLink('id', site), saveLink('id', site)])) as LibraryFileRecord[]

  expect(records.map(({ fileId, name }) => `${fileId} ${name}`).sort()).toEqual([
    'id 127.0.0.1',
    'id-1 127.0.0.1',
  ])
  // Waiting for both warnings first gives the next check its meaning: by then the downloads have
  // ended, not merely not begun.
  await expect.poll(() => warn.mock.calls.filter(([text]) => text === '下载favicon失败:').length).toBe(2)
  expect(existsSync(inLink('id', 'favicon.ico'))).toBe(false)
})

test('a page that never answers is given up and leaves no folder', async () => {
  let isConnectionClosed = false
  // The server accepts the request but never responds; it only notes when the page lets go of the
  // connection.
  const site = await serve(({ socket }) => socket.on('close', () => (isConnectionClosed = true)))
  expect(await saveLink('id', site)).toEqual({
    success: false,
    error: 'load link page timed out after 15000ms',
  })
  expect(readdirSync(inLink())).toEqual([])
  await expect.poll(() => isConnectionClosed).toBe(true)
})

test.each([
  ['id', ' ', 'URL is required'],
  ['id', 'ftp://example.invalid/', 'Only HTTP(S) URLs are supported'],
  ['../id', 'example.invalid', 'no place for a document'],
])('the id "%s" with the address "%s" is refused', async (id, address, message) => {
  await expect(saveLink(id, address)).rejects.toThrow(message)
  expect(readdirSync(place.library)).toEqual([])
})
