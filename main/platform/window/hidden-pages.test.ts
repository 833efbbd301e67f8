/*
 * Checks HeadlessPages against a local server that gives the same page for every request. Most
 * tests share one instance, and the user agents are kept in order of arrival, so the first test
 * must also make the first request.
 */
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { HeadlessPages } from './hidden-pages'

/**
 * The alert holds up the parser, so the text below it exists only once the dialog has been
 * answered.
 */
const PAGE = `<!doctype html><title>Long</title><body style="margin: 0">
<script>alert('waits for ever'); document.cookie = document.cookie + 'x'</script>
<p>Some text</p><div style="height: 3000px"></div>`

let server: Server
let address: string
const pages = new HeadlessPages()
const agents: (string | undefined)[] = []

beforeAll(async () => {
  server = createServer((request, response) => {
    agents.push(request.headers['user-agent'])
    response.writeHead(200, { 'content-type': 'text/html' }).end(PAGE)
  })
  // Port 0 lets the system choose a free port, which is known only after listening has begun.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
})

afterAll(async () => {
  await pages.close()
  // Connections kept alive would delay the end of the server.
  server.closeAllConnections()
  server.close()
})

it('captures a page as picture, archive and PDF', async () => {
  const page = await pages.open(address, { size: { width: 640, height: 400 }, userAgent: 'Reader' })
  expect(agents[0]).toBe('Reader')
  expect(await page.run('Promise.resolve(document.body.innerText.trim())')).toBe('Some text')
  expect(sizeOf(await page.png())).toEqual([640, 400])
  const [, fullHeight] = sizeOf(await page.png({ fullPage: true }))
  expect(fullHeight).toBeGreaterThan(3000)
  expect(await page.mhtml()).toContain(`Snapshot-Content-Location: ${address}`)
  expect(Buffer.from(await page.pdf()).toString('latin1')).toMatch(/^%PDF-[\s\S]*%%EOF\s*$/)
})

it('shares nothing between pages, and ends when idle to start anew when needed', async () => {
  // An instance of its own can end without taking the shared browser from the other tests.
  const pages = new HeadlessPages(50)
  const [one, other] = await Promise.all([pages.open(address), pages.open(address)])
  expect(await one.run('document.cookie')).toBe(await other.run('document.cookie'))
  // This promise never settles, so only closing the page can end the run.
  const endless = one.run('new Promise(() => {})')
  await Promise.all([one.close(), other.close()])
  await expect(endless).rejects.toThrow()

  const isGone = () => expect(other.run('1')).rejects.toThrow('the browser is gone')
  await vi.waitFor(isGone)
  const again = await pages.open(address)
  expect(await again.run('document.title')).toBe('Long')
  await pages.close()
})

it('reaches a page through the given proxy', async () => {
  // The server plays the proxy: it answers whatever host is asked for, so the name needn't exist.
  const page = await pages.open('http://behind.the.proxy/', { proxyServer: address.replace(/\/$/, '') })
  expect(await page.run('document.title')).toBe('Long')
  await page.close()
})

it('says when a page is out of reach', async () => {
  await expect(pages.open('http://127.0.0.1:1/')).rejects.toThrow('could not be loaded: net::ERR_')
})

/**
 * A PNG has its width at byte 16 and its height at byte 20, both big-endian, as DataView reads by
 * default. The offset matters when the array is a view into a larger buffer.
 */
const sizeOf = (png: Uint8Array) => {
  const header = new DataView(png.buffer, png.byteOffset)
  return [header.getUint32(16), header.getUint32(20)]
}
