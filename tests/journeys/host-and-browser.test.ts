// The processes of the application: a second start, the end, and a kill of the host or the browser.
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { startApp } from '../app'
import type { RunningApp } from '../running-app'

/** Listens for the next link. An earlier one would reach only the application's own listener. */
const listenForLink = ({ page }: RunningApp) =>
  page.evaluateHandle(() => ({ link: new Promise((resolve) => SIVU.handleOpenUrl(resolve)) }))

test('a second start hands its link to the open window and ends', async () => {
  const app = await startApp()
  // The promise is wrapped in an object, because Playwright would wait for a bare one. So the
  // listener is in place before the second start, and the link is awaited later.
  const received = await listenForLink(app)
  // `100%` is no valid escape and has to stay as it is, while `a%20b` is decoded to "a b". The
  // route `reader` becomes `pdf-reader`.
  expect(await app.startAgain('sivu://#/reader/7?name=100%&note=a%20b')).toBe(0)
  expect(await received.evaluate(({ link }) => link)).toEqual({
    route: '/pdf-reader/7',
    params: { name: '100%', note: 'a b' },
  })
  expect(app.pages()).toHaveLength(1)
})

test('the application goes on when its terminal is closed', async () => {
  const app = await startApp()
  // This closes the reading ends of the pipes, so whatever the host writes afterwards fails with
  // EPIPE.
  app.host.stdout?.destroy()
  app.host.stderr?.destroy()
  for (let time = 0; time < 3; time++) await app.page.reload() // Each reload is written to the output.
  await app.page.getByText('No documents').waitFor()
  const [log = ''] = readdirSync(join(app.userData, 'logs'))
  expect(readFileSync(join(app.userData, 'logs', log), 'utf8')).not.toContain('EPIPE')
})

test('closing the window ends the application', async () => {
  const app = await startApp()
  await app.page.close()
  expect(await app.ended).toEqual({ code: 0, signal: null })
})

// SIGKILL leaves the host no chance to clean up, so the browser has to end without its help.
test.each(['SIGTERM', 'SIGKILL'] as const)(
  '%s to the host ends the browser, and the next start works',
  async (signal) => {
    const app = await startApp()
    app.host.kill(signal)
    await expect.poll(() => app.browser.isConnected()).toBe(false)
    // The same user data are used on purpose: whatever the ended processes left there must not
    // block a new start.
    const next = await startApp({ userData: app.userData })
    await next.page.getByRole('link', { name: 'Home' }).waitFor()
  },
)

test('a killed browser ends the host, and the next start works', async () => {
  const app = await startApp()
  process.kill(await app.browserProcessId(), 'SIGKILL')
  // Code 1 tells a lost browser from a closed window, which ends the host with code 0.
  expect(await app.ended).toEqual({ code: 1, signal: null })
  const next = await startApp({ userData: app.userData })
  await next.page.getByRole('link', { name: 'Home' }).waitFor()
})
