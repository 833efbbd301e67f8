import { writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import type { PageFacts } from '../../bridge/wire/messages'
import { wavHeader } from '../../engines/common/audio/wav'
import { TestDesktop } from './testing/test-desktop'
import type { AppWindow } from './types'

// Globals of the test's pages.
declare const atFirst: string[]
declare const facts: PageFacts
declare const links: unknown[]
declare const hostChannel: { invoke(name: string, ...args: unknown[]): Promise<unknown> }

const outsideRequests: string[] = []
const outside = createServer((request, response) => {
  outsideRequests.push(request.url ?? '')
  response.setHeader('content-type', 'text/html').end(`<script>
    const socket = new WebSocket(decodeURIComponent(location.search.slice(1)))
    socket.onopen = () => { document.title = 'connected' }
    socket.onerror = () => { document.title = 'refused ' + typeof SIVU + typeof __sivuPageFacts }
  </script>`)
})
let site: string

const desktop = new TestDesktop()
const messages: unknown[] = []
let window: AppWindow
let page: Page

beforeAll(async () => {
  await new Promise<void>((resolve) => outside.listen(0, '127.0.0.1', resolve))
  site = `http://127.0.0.1:${(outside.address() as AddressInfo).port}`
  const silence = join(desktop.folder, 'silence.wav')
  writeFileSync(silence, Buffer.concat([wavHeader(16_000, 32_000), Buffer.alloc(32_000)]))
  vi.stubEnv('SIVU_MICROPHONE', silence)
  await desktop.start(
    {
      'index.html': `<!doctype html><title>Index</title><script src="first.js"></script>
        <iframe name="own" src="frame.html"></iframe><iframe name="outside"></iframe>
        <input type="file"><div id="ways-out"></div>`,
      'first.js': `globalThis.atFirst = [typeof SIVU, typeof hostChannel, typeof __sivuPageFacts]
        globalThis.links = []
        addEventListener('load', () => SIVU.handleOpenUrl((link) => links.push(link)))
        addEventListener('pagehide', () => hostChannel.send('unload messages', 'saved'))`,
      'frame.html': '<!doctype html><script src="frame.js"></script>',
      'frame.js': 'globalThis.atFirst = [typeof SIVU, typeof hostChannel, typeof __sivuPageFacts]',
    },
    {
      beforePageScript: 'globalThis.facts = { ...globalThis.__sivuPageFacts };',
      async onRequest(name, args, from) {
        if (name === 'fail') throw new Error('This is why')
        if (name === 'answer a function') return () => {}
        return [name, args, from.id]
      },
      onMessage: (name, payload, from) => messages.push([name, payload, from.id]),
    },
  )
  await desktop.connectUser()
  ;({ window, page } = await desktop.open('index.html#/home'))
})

afterAll(async () => {
  await desktop.dispose()
  outside.close()
})

it('gives the top frame its bridge before the first script, also after a reload', async () => {
  for (const load of [async () => {}, () => page.reload()]) {
    await load()
    expect(await page.evaluate(() => atFirst)).toEqual(['object', 'object', 'undefined'])
    expect(await page.frame('own')?.evaluate(() => atFirst)).toEqual(['undefined', 'undefined', 'undefined'])
    expect(await page.evaluate(() => hostChannel.invoke('ask', 1, null))).toEqual([
      'ask',
      [1, null],
      window.id,
    ])
  }
})

it('keeps an outside page in a frame from the host, even when it knows the address', async () => {
  const { socketAddress } = await page.evaluate(() => facts)
  const frame = page.frame('outside')
  await frame?.goto(`${site}/?${encodeURIComponent(socketAddress)}`)
  await expect.poll(() => frame?.title()).toBe('refused undefinedundefined')
})

it('opens the microphone for our own pages, and for no outside page in a frame', async () => {
  const openMicrophone = () =>
    navigator.mediaDevices.getUserMedia({ audio: true }).then(
      (stream) => {
        for (const track of stream.getTracks()) track.stop()
        return 'open'
      },
      (error: Error) => error.name,
    )
  await expect.poll(() => page.frame('outside')).toBeTruthy() // Playwright learns of frames with a delay
  const frame = page.frame('outside')
  await frame?.goto(site)
  expect(await page.evaluate(openMicrophone)).toBe('open')
  expect(await frame?.evaluate(openMicrophone)).toBe('NotAllowedError')
})

it.each([
  ['fail', 'This is why'],
  ['answer a function', 'A function cannot cross the bridge'],
])('sends the page the reason of a failed request: %s', async (name, message) => {
  await expect(page.evaluate((name) => hostChannel.invoke(name), name)).rejects.toThrow(message)
})

it('pushes in order, from before the page has loaded', async () => {
  const earlier = desktop.pages()
  const other = await desktop.platform.windows.open({
    page: 'index.html',
    title: '',
    size: { width: 400, height: 300 },
  })
  for (let number = 0; number < 100; number++) other.push('deeplink-navigation', number)
  await new Promise<void>((resolve) => other.on('loaded', resolve))
  other.push('deeplink-navigation', 100)
  const otherPage = await desktop.pageSince(earlier)
  await expect.poll(() => otherPage.evaluate(() => links.length)).toBe(101)
  expect(await otherPage.evaluate(() => links)).toEqual(Array.from({ length: 101 }, (_, index) => index))
  await other.close()
})

it('never leaves its page, and reports the address that was refused', async () => {
  const refused: string[] = []
  const stop = window.on('outsideAddress', (address) => refused.push(address))
  const questions: string[] = []
  page.on('dialog', (question) => {
    questions.push(question.type())
    void question.accept()
  })
  await page.evaluate((site) => {
    Object.assign(globalThis, { isSamePage: true })
    addEventListener('beforeunload', (event) => event.preventDefault())
    document.getElementById('ways-out')?.insertAdjacentHTML(
      'beforeend',
      `<a href="${site}/link">link</a> <a href="${site}/blank" target="_blank">blank</a>
       <a href="missing.html">missing</a> <a href="mailto:someone@example.test">mail</a>
       <form action="${site}/form" method="post"><button>form</button></form>`,
    )
  }, site)
  await page.getByText('link', { exact: true }).click()
  await expect.poll(() => refused).toEqual([`${site}/link`])
  await page.getByText('blank').click()
  await page.getByText('link', { exact: true }).click({ modifiers: ['Control'] })
  await page.getByText('link', { exact: true }).click({ button: 'middle' })
  await page.getByText('missing').click()
  await page.getByText('mail').click()
  await page.getByText('form').click()
  await expect.poll(() => refused.at(-1)).toBe(`${site}/form`)
  stop()

  expect(questions).toEqual([])
  expect(await page.evaluate(() => 'isSamePage' in globalThis)).toBe(true)
  expect(outsideRequests).not.toContainEqual(expect.stringMatching(/link|blank|form/))
  await expect.poll(() => desktop.pages()).toHaveLength(1)
})

it('closes a window that a page could open, before it requests its address', async () => {
  const refused = new Promise((resolve) => window.on('outsideAddress', resolve))
  const frame = page.frame('own')
  await frame?.evaluate((site) => {
    document.body.innerHTML = `<form action="${site}/popup" target="_blank"><button>popup</button></form>`
  }, site)
  await frame?.getByText('popup').click()
  expect(await refused).toBe(`${site}/popup?`)
  await page.reload()
  expect(outsideRequests).not.toContainEqual(expect.stringContaining('popup'))
  await expect.poll(() => desktop.pages()).toHaveLength(1)
})

it('gives the path of a picked file, and none for one made in memory', async () => {
  const path = join(desktop.folder, 'picked 中.txt')
  writeFileSync(path, '')
  await page.locator('input[type=file]').setInputFiles(path)
  await page.evaluate(() => {
    const [picked] = document.querySelector('input')?.files ?? []
    Object.assign(globalThis, { picked, made: new File(['x'], 'made.txt') })
  })
  expect([
    await window.pathOfFile('picked'),
    await window.pathOfFile('made'),
    await window.pathOfFile('none'),
  ]).toEqual([path, undefined, undefined])
})

it('compiles a function for the page without running it, and throws on a syntax error', async () => {
  await window.defineFunction('add', ['a', 'b'], 'return a + b // a last comment')
  expect(await page.evaluate('add(1, 2)')).toBe(3)
  await expect(window.defineFunction('broken', [], 'export default 1')).rejects.toThrow('SyntaxError')
})

it('draws the pages in the chosen theme', async () => {
  const { theme } = desktop.platform
  const changes: boolean[] = []
  theme.onChange((isDark) => changes.push(isDark))
  const isPageDark = () => page.evaluate(() => matchMedia('(prefers-color-scheme: dark)').matches)

  theme.source = 'dark'
  expect(theme.isDark).toBe(true)
  await expect.poll(isPageDark).toBe(true)
  await page.reload()
  expect(await isPageDark()).toBe(true)
  theme.source = 'system'
  await expect.poll(() => changes).toEqual([true, false])
  expect(() => Object.assign(theme, { source: 'blue' })).toThrow('blue')
  expect(theme.source).toBe('system')
})

it('reports the errors of a page', async () => {
  const errors: unknown[] = []
  window.on('consoleError', ({ message }) => errors.push(message))
  window.on('crashed', ({ reason }) => errors.push(reason))
  await page.evaluate(() => {
    console.error('Written', 1)
    setTimeout(() => {
      throw new Error('Uncaught')
    })
  })
  await expect.poll(() => errors).toEqual(['Written 1', expect.stringContaining('Uncaught')])

  const missing = await desktop.platform.windows.open({
    page: 'missing.html',
    title: '',
    size: { width: 400, height: 300 },
  })
  const failure = await new Promise((resolve) => missing.on('loadFailed', resolve))
  expect(failure).toMatchObject({ errorCode: -20, errorDescription: 'ERR_BLOCKED_BY_CLIENT' })
  await missing.close()
})

it('gets the unload messages of a closing window, and then reports that all are closed', async () => {
  const events: unknown[] = []
  window.on('closed', () => events.push('closed'))
  desktop.platform.windows.onAllClosed(() => events.push('all closed'))
  messages.length = 0
  await window.close()
  await expect.poll(() => messages).toEqual([['unload messages', 'saved', window.id]])
  expect(events).toEqual(['closed', 'all closed'])
  expect(window.isClosed).toBe(true)
})

it('reports that the browser has ended by itself', async () => {
  const gone = new Promise((resolve) => desktop.platform.onGone(resolve))
  const session = await desktop.browser?.newBrowserCDPSession()
  session?.send('Browser.crash').catch(() => {})
  expect(await gone).toMatchObject({ code: null })
  await expect(desktop.platform.userAgent()).rejects.toThrow('the browser is gone')
})
