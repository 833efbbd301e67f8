/*
 * Runs `fetchWebsiteContent` against a local server whose paths each misbehave in their own way:
 * an error status, a wrong type, a redirect, an endless body and extreme nesting. The server must
 * be listening before the first test, since the tests build their addresses from `origin`. The
 * first tests compare the returned content and error texts; the last also measures whether the
 * event loop stays free during the fetch.
 */
import { once } from 'node:events'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { fetchWebsiteContent } from './fetch-website'

const paragraph = '<p>Trees keep whole streets cool in summer, by day and by night.</p>'

/**
 * A path that isn't listed gets no response. The PDF contains a readable paragraph, so only its
 * content type can cause the rejection.
 */
const pages: Record<string, (response: ServerResponse) => void> = {
  '/missing': (response) => response.writeHead(404).end('no'),
  '/paper': (response) => response.setHeader('content-type', 'application/pdf').end(`%PDF ${paragraph}`),
  '/moved': (response) => response.writeHead(302, { location: '/new/place' }).end(),
  '/new/place': (response) => response.end(`<img src="tree.png">${paragraph}`),
  '/endless': async (response) => {
    // The paragraph goes first, so that it lies within the part that is kept when reading stops at
    // the size limit.
    response.write(paragraph)
    // Ends when the client closes the connection, which happens after about eleven of these
    // chunks, once 5 MiB are exceeded.
    while (!response.destroyed) {
      response.write(`<!--${'x'.repeat(500_000)}-->`)
      await wait(1)
    }
  },
  '/nested': (response) => response.end('<div>'.repeat(1000) + paragraph),
}
const server = createServer(({ url = '' }, response) => pages[url]?.(response))
let origin = ''
beforeAll(async () => {
  // Port 0 lets the system pick a free port, which is known only after the server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterAll(() => {
  server.close()
  // `close` only stops new connections, so those still open are ended separately.
  server.closeAllConnections()
})

test('returns the reason when a page has no content', async () => {
  const lists = { headings: [], paragraphs: [], bullets: [], quotes: [], imageUrls: [] }
  expect(await fetchWebsiteContent(`${origin}/missing`)).toEqual({
    url: `${origin}/missing`,
    title: '127.0.0.1',
    description: '',
    text: '',
    ...lists,
    fetchedAt: expect.any(String),
    fetchError: 'HTTP 404',
  })
  expect(await fetchWebsiteContent(`${origin}/paper`)).toMatchObject({
    title: '127.0.0.1',
    text: '',
    ...lists,
    fetchError: 'The address leads to no page, but to application/pdf',
  })
  expect(await fetchWebsiteContent('http://127.0.0.1:1/')).toMatchObject({
    fetchError: expect.stringContaining('ECONNREFUSED'),
  })
})

test('pictures lie beside the page to which a redirect led', async () => {
  // `url` stays the requested address, but the relative picture is resolved against the final one:
  // `tree.png` beside `/new/place` is `/new/tree.png`.
  expect(await fetchWebsiteContent(`${origin}/moved`)).toMatchObject({
    url: `${origin}/moved`,
    imageUrls: [`${origin}/new/tree.png`],
  })
})

test.each(['endless', 'nested'])(
  '%s: the page is read in a few seconds, while the host goes on',
  async (page) => {
    let longestPauseMs = 0
    const start = performance.now()
    let last = start
    // The timer shares the event loop with the fetch, so any blocking work shows up as a late
    // tick.
    const timer = setInterval(() => {
      longestPauseMs = Math.max(longestPauseMs, performance.now() - last)
      last = performance.now()
    }, 10)
    const content = await fetchWebsiteContent(`${origin}/${page}`)
    clearInterval(timer)
    expect(content.text).toContain('Trees keep whole streets cool')
    // The limit is relative to the total time, so a slow machine doesn't fail the test by itself.
    expect(longestPauseMs).toBeLessThan((last - start) / 2) // Parsing here would be one long pause.
  },
)
