/*
 * Checks that messages which a page sends while it unloads reach the host, complete and in order.
 * The test page writes a large message on `beforeunload` and a short one on `pagehide`; the host
 * turns each request into a line of text in `received`. The tests share one desktop, but each gets
 * a new window and starts with an empty list once the page's first `read` has arrived. Tests that
 * close a window twice or reload it must empty the list in between, because `closeWindow` compares
 * all of it.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { TestDesktop } from '../testing/test-desktop'
import type { AppWindow } from '../types'

// Globals of the test's page.
declare const hostChannel: { invoke(name: string, ...args: unknown[]): Promise<unknown> }
declare const records: unknown[]
declare const __sivuUnloadMessage: (text: string) => void

const RECORDS = 8000 // together 5 MB, and as many bytes

const desktop = new TestDesktop()
let received: string[] = []
let window: AppWindow
let page: Page

beforeAll(async () => {
  await desktop.start(
    {
      'index.html':
        '<!doctype html><script src="index.js"></script><iframe name="own" src="blank.html"></iframe>',
      'index.js': `
        hostChannel.invoke('read')
        const records = Array.from({ length: ${RECORDS} }, (_, id) => ({ id, text: '中 comment '.repeat(60) }))
        addEventListener('beforeunload', () => hostChannel.invoke('write', records, new Uint8Array(5e6).fill(7)))
        addEventListener('pagehide', () => hostChannel.invoke('write', 'the end'))`,
    },
    {
      async onRequest(name, [content, bytes]) {
        const records = Array.isArray(content) ? `${content.length} records to ${content.at(-1).id}` : content
        // `join` writes undefined parts as empty text, which explains the spaces at the end of
        // expected lines: `read` without arguments becomes "read" and two spaces, and `write` with
        // a text but no bytes ends in one.
        received.push([name, records, bytes && `${(bytes as Uint8Array).length} bytes`].join(' '))
      },
      onMessage() {},
    },
  )
  await desktop.connectUser()
})
afterAll(() => desktop.dispose())

beforeEach(async () => {
  received = []
  ;({ page, window } = await desktop.open('index.html'))
  await expect.poll(() => received).toEqual(['read  ']) // may arrive after the page has loaded
  received = []
})

/**
 * Ids start at 0, so 8000 records end with id 7999. Checking both numbers shows that the list
 * arrived whole.
 */
const unloadMessages = [`write ${RECORDS} records to ${RECORDS - 1} 5000000 bytes`, 'write the end ']

async function closeWindow() {
  await window.close()
  // On a busy machine the browser closes the window before the page has sent its last message.
  await expect.poll(() => received).toEqual(unloadMessages)
}

test('messages of a closing page arrive, even several megabytes', () => closeWindow())

test('messages of a reloading page arrive once, in order, and before the new page reads', async () => {
  // Nothing is awaited before the reload, so both messages may still be on their way when the page
  // unloads.
  await page.evaluate(() => {
    hostChannel.invoke('write', records)
    hostChannel.invoke('write', 'a little')
    location.reload()
  })
  await expect.poll(() => received.at(-1)).toMatch(/^read/)
  expect(received).toEqual([
    `write ${RECORDS} records to ${RECORDS - 1} `,
    'write a little ',
    ...unloadMessages,
    'read  ',
  ])
  received = []
  await closeWindow()
})

test('a page that stays after all goes on as before', async () => {
  await page.evaluate(async () => {
    // The event is only simulated: the page's listener sends its large message, but no unloading
    // follows. `pagehide` therefore never fires, and only the first of the unload messages is
    // expected.
    dispatchEvent(new Event('beforeunload'))
    await hostChannel.invoke('write', 'at once')
    await new Promise((resolve) => setTimeout(resolve, 1500))
    await hostChannel.invoke('write', 'later')
  })
  expect(received).toEqual([unloadMessages[0], 'write at once ', 'write later '])
  received = []
  await closeWindow()
})

test('a page can ask the user to stay, but the host closes it without an answer', async () => {
  await page.mouse.click(1, 1) // The browser asks only for pages that were used.
  await page.evaluate(() => addEventListener('beforeunload', (event) => event.preventDefault()))
  page.once('dialog', (question) => question.dismiss())
  // The elements are evaluated from left to right, so `isClosed` is read after the request has
  // been refused.
  expect([await window.requestClose(), window.isClosed]).toEqual([false, false])
  // The refused attempt has already run the page's `beforeunload` listener, whose message must not
  // count for the real closing.
  received = []
  page.on('dialog', () => {}) // Without a listener Playwright would answer.
  await closeWindow()
})

test('the host closes a page whose question nobody has answered', async () => {
  await page.mouse.click(1, 1)
  await page.evaluate(() => addEventListener('beforeunload', (event) => event.preventDefault()))
  // Waits for the dialog from before the request, so it can't be missed. The request itself is not
  // awaited yet, because it is still undecided while the question is open.
  const question = page.waitForEvent('dialog')
  const decision = window.requestClose()
  await question
  await closeWindow()
  expect(await decision).toBe(true)
})

test('frames have no unload messages', async () => {
  const say = (text: string) => __sivuUnloadMessage(text)
  // Calls the binding from the frame with a made-up request. The later message from the top page
  // shows that the host is still receiving, and that the made-up one was not passed on.
  await page.frame('own')?.evaluate(say, '1 text [{"kind":"request","id":9,"name":"write","args":["a lie"]}]')
  await page.evaluate(() => hostChannel.invoke('write', 'the truth'))
  expect(received).toEqual(['write the truth '])
})

// The last test, since the browser may put the next window into the process that hangs.
test('a page that hangs can be closed', async () => {
  // The console message proves that the script is running, directly before it enters the endless
  // loop.
  const isHanging = page.waitForEvent('console')
  // This call can't finish normally because of the loop, so it is not awaited, and its rejection
  // when the page goes away is swallowed.
  page
    .evaluate(() => {
      console.log('from now on')
      for (;;);
    })
    .catch(() => {})
  await isHanging
  expect(await window.requestClose()).toBe(true)
})
