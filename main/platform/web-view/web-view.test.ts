import { cpSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { afterAll, beforeAll, expect, it, onTestFinished, vi } from 'vitest'
import { Browser } from '../chromium/browser'
import type { Session } from '../chromium/session'
import type { WebView, WebViewEvents } from '../types'
import { WebViews } from './web-view'

const { waitFor: until } = vi

const EVENTS: (keyof WebViewEvents)[] = [
  'startedLoading',
  'navigated',
  'navigatedInPage',
  'loadFailed',
  'newWindow',
  'domReady',
  'stoppedLoading',
  'closed',
]

// Every page forbids framing. The server is reached as two sites, 127.0.0.1 and localhost.
const contents: Record<string, string> = {
  '/popups': `<body style="margin: 0; font-size: 40px">
    <a href="/link" target="_blank">link</a><br>
    <button style="font: inherit" onclick="document.body.dataset.opened = window.open('/opened')">open</button>
    <script>window.open('/unasked')</script>`,
  '/long': `<body style="margin: 0"><a href="/next" style="position: fixed">next</a>
    <script>addEventListener('load', () => { document.body.style.height = '9000px' })</script>`,
  '/attacks': `<output></output><iframe src="/framed"></iframe><script>
    const outcome = (deed) => { try { return deed() } catch (error) { return error.name } }
    onload = async () => {
      const tried = [
        outcome(() => { top.location = '/escaped' }),
        outcome(() => top.document.title),
        await fetch(location.search.slice(1)).then(() => 'read', (error) => error.name),
        typeof secret,
        document.querySelector('iframe').contentDocument, // a site's ban on frames inside it holds
      ]
      document.querySelector('output').textContent = tried.map(String).join(' ')
    }</script>`,
  '/with-worker': `<script>
    navigator.serviceWorker.register('/worker.js')
    navigator.serviceWorker.addEventListener('controllerchange', () => { document.title = 'controlled' })</script>`,
}
const WORKER = `
  addEventListener('activate', (event) => event.waitUntil(clients.claim()))
  addEventListener('fetch', (event) => event.respondWith(fetch(event.request)))`
const requests: IncomingMessage[] = []
const server = createServer((request, response) => {
  requests.push(request)
  const { url = '' } = request
  if (url === '/worker.js') {
    response.writeHead(200, { 'content-type': 'text/javascript' }).end(WORKER)
    return
  }
  if (url === '/silent') return
  if (url.endsWith('.zip')) {
    const name = url.slice(1)
    response.writeHead(200, { 'content-disposition': `attachment; filename="${name}"` })
    return void response.end('file')
  }
  if (url === '/paper.pdf') {
    response
      .writeHead(200, { 'content-type': 'application/pdf' })
      .end(readFileSync('tests/fixtures/paper.pdf'))
    return
  }
  response.writeHead(200, {
    'content-type': 'text/html; charset=utf-8',
    'content-encoding': 'gzip',
    'x-frame-options': 'DENY',
    'content-security-policy': "script-src 'self' 'unsafe-inline'; frame-ancestors 'none'",
    'set-cookie': ['lax=1; SameSite=Lax', 'strict=1; SameSite=Strict'],
  })
  response.end(
    gzipSync(`<!doctype html><title>Ünder ${url}</title>${contents[url.split('?')[0] ?? ''] ?? ''}`),
  )
})

const folder = mkdtempSync(join(tmpdir(), 'sivu-web-view-'))
let browser: Browser
let page: Session
let origin: string
let site: string
let otherSite: string
let view: WebView
let events: string[] = []

beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo
  site = `http://127.0.0.1:${port}`
  otherSite = `http://localhost:${port}`

  const pages = mkdtempSync(join(folder, 'pages-'))
  cpSync('ui/public', pages, { recursive: true }) // Tests the permissions of the manifest too.
  writeFileSync(
    join(pages, 'index.html'),
    '<!doctype html><body style="margin: 0"><iframe id="view"></iframe>',
  )
  browser = new Browser({
    profileFolder: mkdtempSync(join(folder, 'profile-')),
    isHeadless: true,
    args: ['--no-startup-window', '--enable-unsafe-extension-debugging'],
  })
  const { connection } = browser
  const { id } = await connection.browser.send('Extensions.loadUnpacked', { path: pages })
  origin = `chrome-extension://${id}`
  const { targetId } = await connection.browser.send('Target.createTarget', { url: `${origin}/index.html` })
  page = await connection.attach(targetId)
  await until(async () => expect(await page.evaluate('!!document.getElementById("view")')).toBe(true))

  view = await new WebViews(page, browser.connection).open('view')
  for (const name of EVENTS) {
    view.on(name, (detail) => events.push([name, detail].filter(Boolean).join(' ')))
  }
})

afterAll(async () => {
  await browser.close()
  server.closeAllConnections()
  server.close()
  await rm(folder, { recursive: true, maxRetries: 5 })
})

it('shows a site that forbids it, signed in as in a tab of its own', async () => {
  expect(await after(() => view.load(`${site}/one`))).toEqual([
    'startedLoading',
    `navigated ${site}/one`,
    'domReady',
    'stoppedLoading',
  ])
  expect(await view.run('document.title')).toBe('Ünder /one')

  await after(() => view.load(`${otherSite}/`))
  await after(() => view.load(`${site}/two`))
  expect(requests.at(-1)?.headers.cookie).toBe('lax=1; strict=1')
})

it('keeps the site away from the application, and from our scripts', async () => {
  await after(() => view.load(`${site}/attacks?${origin}/index.html`))
  await view.run('globalThis.secret = 1')
  const attacks = () => view.run('document.querySelector("output").textContent.trim()')
  await until(async () =>
    expect(await attacks()).toBe('SecurityError SecurityError TypeError undefined null'),
  )
})

it('opens no windows, but reports those that the user wanted', async () => {
  await after(() => view.load(`${site}/popups`))
  const isPainted = () => view.run('performance.getEntriesByType("paint").length > 0')
  await until(async () => expect(await isPainted()).toBe(true)) // before that, clicks are dropped
  events = []
  await click(20, 20)
  await until(() => expect(events).toEqual([`newWindow ${site}/link`]))
  await click(20, 20, { button: 'middle' })
  await until(() => expect(events).toEqual(Array(2).fill(`newWindow ${site}/link`)))
  await click(20, 80)
  await until(() => expect(events.at(-1)).toBe(`newWindow ${site}/opened`))
  expect(await view.run('document.body.dataset.opened')).toBe('null') // The site's script has gone on.
})

it('goes back and forward among its own visits', async () => {
  await after(() => view.load(`${site}/first`))
  await after(() => view.run(`history.pushState({}, '', '/second')`))
  await after(() => view.run(`location.replace('/instead')`))
  await after(() => view.run(`location.href = '/third'`))
  expect(await view.history()).toMatchObject({ canGoBack: true, canGoForward: false })

  expect(await after(() => view.back())).toContain(`navigated ${site}/instead`)
  expect(await after(() => view.back())).toContain(`navigated ${site}/first`)
  expect(await after(() => view.forward())).toContain(`navigated ${site}/instead`)
  expect(await view.history()).toMatchObject({ canGoBack: true, canGoForward: true })
  await after(() => view.load(`${otherSite}/fourth`))
  expect(await view.history()).toMatchObject({ canGoBack: true, canGoForward: false })
})

it('shows a page where it was left when going back', async () => {
  const scrollY = () => view.run<number>('scrollY')
  await after(() => view.load(`${site}/long`))
  await until(async () => expect(await view.run('document.body.offsetHeight')).toBe(9000))
  await view.run('scrollTo(0, 5000)')
  await until(async () => expect(await scrollY()).toBe(5000))
  await click(5, 5)
  await until(() => expect(events).toContain(`navigated ${site}/next`))
  await after(() => view.back())
  await until(async () => expect(await scrollY()).toBe(5000))
  await after(() => view.run(`location.hash = 'top'`))
  await until(async () => expect(await scrollY()).toBe(0))
  await after(() => view.back())
  await until(async () => expect(await scrollY()).toBe(5000))
  await after(() => view.load(`${site}/long`))
  await until(async () => expect(await view.run('document.body.offsetHeight')).toBe(9000))
  expect(await scrollY()).toBe(0)
})

it('reports a download', async () => {
  const updates: unknown[] = []
  const stop = view.on('download', (update) => updates.push(update))
  await page.send('Browser.setDownloadBehavior', { behavior: 'deny' })
  await view.load(`${site}/file.zip`)
  await until(() =>
    expect(updates).toEqual([
      { name: 'file.zip', state: 'started' },
      { name: 'file.zip', state: 'canceled' },
    ]),
  )
  stop()
})

it('reports an address that cannot be loaded, and can try again', async () => {
  const laterServer = createServer((_, response) => response.end('up again'))
  const start = (port = 0) => new Promise<void>((resolve) => laterServer.listen(port, '127.0.0.1', resolve))
  await start()
  const { port } = laterServer.address() as AddressInfo
  await new Promise((resolve) => laterServer.close(resolve))
  const address = `http://127.0.0.1:${port}/`
  expect(await after(() => view.load(address))).toContain(`loadFailed ${address}`)
  expect(await after(() => view.reload())).toContain(`loadFailed ${address}`)
  await start(port)
  onTestFinished(() => void laterServer.close())
  const { urls } = await view.history()
  expect(await after(() => view.reload())).toContain(`navigated ${address}`)
  expect((await view.history()).urls).toEqual(urls)
  await expect(view.load('file:///etc/passwd')).rejects.toThrow("can't show")
})

it('shows a site that has a worker for its answers', async () => {
  await after(() => view.load(`${site}/with-worker`))
  await until(async () => expect(await view.run('document.title')).toBe('controlled'))
  expect(await after(() => view.load(`${site}/one`))).toContain(`navigated ${site}/one`)
})

it('reports a PDF as a failure', async () => {
  await view.load(`${site}/paper.pdf`)
  await until(() => expect(events).toContain(`loadFailed ${site}/paper.pdf`))
})

it('reloads and leaves an address whose server stays silent', async () => {
  const timesAsked = () => requests.filter(({ url }) => url === '/silent').length
  await view.load(`${site}/silent`)
  await until(() => expect(timesAsked()).toBe(1))
  await until(async () => {
    await view.reload() // For the first seconds the browser takes it for a double click.
    expect(timesAsked()).toBeGreaterThan(1)
  })
  await view.load(`${site}/instead-of-silence`)
  await until(() => expect(events).toContain(`navigated ${site}/instead-of-silence`))
})

it('fails scripts in a site that loops endlessly, and leaves it', async () => {
  await until(() => expect(events.at(-1)).toBe('stoppedLoading'))
  await expect(view.run('for (;;);')).rejects.toThrow('does not respond')
  expect(await after(() => view.load(`${site}/free`))).toContain(`navigated ${site}/free`)
})

it('ends with the page that holds its frame', async () => {
  await page.send('Page.reload')
  await until(() => expect(events).toContain('closed'))
})

/** Runs the action, and returns the events until the loading that it causes has ended. */
async function after(action: () => Promise<unknown>): Promise<string[]> {
  events = []
  await action()
  await until(() => expect(events.join()).toMatch(/startedLoading.*stoppedLoading/)) // The page before may end late.
  return events
}

async function click(x: number, y: number, { button = 'left' }: { button?: 'left' | 'middle' } = {}) {
  for (const type of ['mousePressed', 'mouseReleased'] as const) {
    await page.send('Input.dispatchMouseEvent', { type, x, y, button, clickCount: 1 })
  }
}
