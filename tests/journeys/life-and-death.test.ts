// How the application begins, is called again, and ends, also when something kills a part of it.
import { expect, test } from 'vitest'
import { startApp } from '../app'
import type { RunningApp } from '../running-app'

/**
 * Registers the handler in the page and resolves with the first link it receives. Call it before
 * the second start and await it afterwards, or the link may arrive with nobody listening.
 */
const nextLink = ({ page }: RunningApp) =>
  page.evaluate(() => new Promise((resolve) => SIVU.handleOpenUrl(resolve)))

test('a second start hands its link to the open window and ends', async () => {
  const app = await startApp()
  const link = nextLink(app)
  // The bare percent sign is not a valid escape and must survive as it is, while "a%20b" must
  // still be decoded to "a b".
  expect(await app.startAgain('sivu://#/reader/7?name=100%&note=a%20b')).toBe(0)
  expect(await link).toEqual({ route: '/pdf-reader/7', params: { name: '100%', note: 'a b' } })
  expect(app.pages()).toHaveLength(1)
})

test('closing the window ends the application', async () => {
  const app = await startApp()
  await app.page.close()
  expect(await app.ended).toEqual({ code: 0, signal: null })
})

test.each(['SIGTERM', 'SIGKILL'] as const)(
  '%s to the host ends the browser, and the next start works',
  async (signal) => {
    const app = await startApp()
    // Only the host gets the signal, so the browser has to end as a consequence. The next start
    // uses the same data folder, where anything left behind by the killed run would get in its
    // way.
    app.host.kill(signal)
    await expect.poll(() => app.browser.isConnected()).toBe(false)
    const next = await startApp({ userData: app.userData })
    await next.page.getByRole('link', { name: 'Home' }).waitFor()
  },
)

test('a killed browser ends the host, and the next start works', async () => {
  const app = await startApp()
  process.kill(await browserProcess(app), 'SIGKILL')
  // The host ends by itself with code 1; a null signal shows that it was not killed too.
  expect(await app.ended).toEqual({ code: 1, signal: null })
  const next = await startApp({ userData: app.userData })
  await next.page.getByRole('link', { name: 'Home' }).waitFor()
})

/**
 * Asks the browser over the DevTools protocol for its processes. The one of type "browser" is the
 * main process; killing a renderer would take down only a page.
 */
async function browserProcess({ browser }: RunningApp): Promise<number> {
  const session = await browser.newBrowserCDPSession()
  const { processInfo } = await session.send('SystemInfo.getProcessInfo')
  const main = processInfo.find(({ type }) => type === 'browser')
  if (!main) throw new Error('The browser does not name its process')
  return main.id
}
