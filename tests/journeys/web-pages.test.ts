// Browsing in a tab. The site needs a login, forbids framing, requires Trusted Types and adds text late.
import { existsSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { LibraryFileRecord } from '../../bridge/records'
import { NORMAL_MODE, startApp } from '../app'
import { startChatService } from '../stand-ins/start-chat-service'
import { addressField, enterAddress, viewOf } from '../steps/web-pages'
import { storesOf } from '../window-stores'

/**
 * Runs a small site on the local machine and drives the app's browser tab through it. Without a
 * cookie the site answers with a login form, a POST sets the cookie, and then the article can be
 * opened. The first test clicks through gallery pages, which need no login. The second is one long
 * journey whose steps build on each other, from the login through translating, asking and saving
 * to a restart on the same user data. The server notes the requested paths in a list, which shows
 * what the page has loaded.
 */
const LOGIN = '<title>Login</title><form method="post"><input name="user"><button>Sign in</button></form>'
const WELCOME = '<title>Welcome</title><a href="/article" target="_blank">Article</a>'
// The stand-in service repeats what it is sent, so the comment's code comes back as part of a translation.
const ARTICLE = `<title>Whales</title><article><h1>Whales</h1><p>They <a href="/sing">sing</a>.</p>
  <p id="comment">Nice<img src="/missing" onerror="if (window.isArmed) fetch('/attack')"></p></article>
  <button onclick="window.isArmed = true; this.after('Added late')">More</button>
  <a href="/nothing">Nothing</a> <a href="/songs.zip">Songs</a>
  <button onclick="document.querySelector('p').removeChild(firstWord)">Shorten</button>
  <script>const firstWord = document.querySelector('p').firstChild</script>`

const requested: string[] = []
const server = createServer(({ url = '', method, headers }, response) => {
  requested.push(url)
  if (method === 'POST') {
    // Max-Age makes the cookie outlive the browser process. A cookie without it would end with the
    // session, and the restarted app would meet the login form.
    const cookie = 'user=ada; Max-Age=3600; SameSite=Lax; HttpOnly'
    // Status 303 makes the browser follow with a GET of the start page, which now carries the
    // cookie.
    return response.writeHead(303, { location: '/', 'set-cookie': cookie }).end()
  }
  // Status 204 leaves the current page in place, so the click can be noticed only in the list of
  // requests.
  if (url === '/nothing') return response.writeHead(204).end()
  if (url === '/songs.zip') return response.writeHead(200, { 'content-type': 'application/zip' }).end('songs')
  if (url.startsWith('/gallery')) {
    // For /gallery/1, next is 2: the title says Picture 1 and the link leads to /gallery/2.
    const next = Number(url.split('/').at(-1)) + 1
    return response.end(`<title>Picture ${next - 1}</title><a href="/gallery/${next}">Next ${next}</a>`)
  }
  // DENY keeps the page out of an ordinary iframe, and the policy makes scripts fail when they
  // assign a plain string to innerHTML. The app has to show and translate the page in spite of
  // both.
  response.writeHead(200, {
    'content-type': 'text/html; charset=utf-8',
    'x-frame-options': 'DENY',
    'content-security-policy': "require-trusted-types-for 'script'",
  })
  const page = url === '/article' ? ARTICLE : WELCOME
  // Any cookie counts as a login. Other paths get a page with status 200 too, also /missing, which
  // is no picture and so sets off the image's onerror.
  response.end(`<!doctype html>${headers.cookie ? page : LOGIN}`)
})

let site: string
let service: Awaited<ReturnType<typeof startChatService>>
beforeAll(async () => {
  // Port 0 lets the system choose a free port, so the address is known only after listening has
  // begun.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  site = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  service = await startChatService()
})
afterAll(() => {
  service.stop()
  server.closeAllConnections()
  server.close()
})

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

async function chooseOption(page: Page, name: string) {
  await button(page, 'More Options').click()
  await page.getByRole('menuitem', { name }).click()
}

/** The second half of a double click, whose first half has hit what was there before the page. */
async function finishDoubleClick(page: Page, element: Locator) {
  await element.hover()
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })
}

// The click count rises from 1 to 6 as in one fast series, although each click meets a new page.
// Six clicks starting at Picture 1 must end at Picture 7, so none may be swallowed as the rest of
// a double click.
test('quick clicks on a link that each page has lead on as often', async () => {
  const { page } = await startApp()
  await page.getByRole('button', { name: 'Open Web Page' }).click()
  await enterAddress(page, `${site}/gallery/1`)
  for (let clickCount = 1; clickCount <= 6; clickCount++) {
    await page.getByRole('tab', { name: `Picture ${clickCount}` }).waitFor()
    await viewOf(page).getByRole('link').hover()
    await page.mouse.down({ clickCount })
    await page.mouse.up({ clickCount })
  }
  await page.getByRole('tab', { name: 'Picture 7' }).waitFor()
})

test('a page behind a login is translated, asked about and saved, and opens signed in after a restart', async () => {
  const app = await startApp(NORMAL_MODE)
  const { page } = app
  const view = viewOf(page)
  // The function runs in the window and can't see the variables of the test, so the address is
  // passed as an argument.
  await page.evaluate(
    (sdkBaseURL) =>
      SIVU.agent.createService({ name: 'Stand-in', apiKey: 'k', sdkBaseURL, models: [{ id: 'plain' }] }),
    service.url,
  )
  await (await storesOf(page)).evaluate(({ workspaceStore }) => workspaceStore.addFolder())

  await page.getByRole('button', { name: 'Open Web Page' }).click()
  await enterAddress(page, site)
  await page.getByRole('tab', { name: 'Login' }).waitFor()
  // This press must do nothing. If it submitted the form, the site would sign the user in, and the
  // next step would find no text box.
  await finishDoubleClick(page, view.getByRole('button', { name: 'Sign in' }))
  await view.getByRole('textbox').fill('ada')
  await view.getByRole('button', { name: 'Sign in' }).click()
  await view.getByRole('link', { name: 'Article' }).click()
  await page.getByRole('tab', { name: 'Whales' }).waitFor()
  expect(await addressField(page).inputValue()).toBe(`${site}/article`)
  // Arms the image's handler before the translation, and adds the text that the question must
  // contain later.
  await view.getByRole('button', { name: 'More' }).click()
  await view.getByRole('link', { name: 'Nothing' }).click()
  await expect.poll(() => requested).toContain('/nothing')
  await view.getByRole('link', { name: 'Songs' }).click()
  // Without a screen, the browser can't ask where to save the file.
  await page.getByText('The file was not downloaded').waitFor()

  await button(page, 'Translate').click()
  await page.getByRole('dialog').getByRole('button', { name: 'Translate', exact: true }).click()
  await view.getByRole('heading', { name: '译：Whales' }).waitFor()
  // The link inside the sentence must survive the translation as an element, not as text.
  expect(await view.locator('p').first().innerHTML()).toBe('译：They <a href="/sing">sing</a>.')
  expect(await view.locator('#comment').innerHTML()).toBe('译：Nice<img src="/missing">')
  // The site removes a text from where it has put it, and its own text is shown again.
  await view.getByRole('button', { name: 'Shorten' }).click()
  await view.getByText('sing.', { exact: true }).waitFor()
  await button(page, 'Show Original').click()
  await view.getByRole('heading', { name: 'Whales', exact: true }).waitFor()
  // The handler was armed before the translation. Had the translated image been created with its
  // onerror, the failing picture would have requested this path.
  expect(requested).not.toContain('/attack')

  await chooseOption(page, 'Q&A')
  await page.locator('#ai-sidebar').getByText('Whales').waitFor()
  await page.locator('#ai-sidebar').getByRole('textbox').fill('Why?')
  await page.keyboard.press('Enter')
  // The text was added by a click after loading, so the question must be sent with the page's
  // present content.
  await expect.poll(async () => JSON.stringify(await service.log())).toContain('Added late')

  await chooseOption(page, 'Save Page')
  await page.getByText('Print function activated').waitFor()

  await button(page, 'Add to Sivu').click()
  await button(page, 'Folder: Workspace').click()
  await page.getByRole('dialog').getByRole('treeitem').last().click()
  await button(page, 'Save').click()
  await page.getByText('Page saved').waitFor({ timeout: 60_000 })
  const [record] = app.readJson('Sivu.library/file.json') as [LibraryFileRecord]
  expect(record).toMatchObject({
    name: 'Whales',
    link: `${site}/article`,
    folderId: expect.stringMatching(/./),
  })
  const folder = `Sivu.library/link/${record.fileId}`
  expect(app.readJson(`${folder}/page-document.json`)).toMatchObject({ title: 'Whales', blockCount: 3 })
  expect(existsSync(join(app.userData, folder, 'page.mhtml'))).toBe(true)
  // Once the page is saved, the button for adding it is gone.
  expect(await button(page, 'Add to Sivu').count()).toBe(0)

  // Chromium refuses port 9 whatever may listen there, so this load fails without waiting.
  await enterAddress(page, 'http://127.0.0.1:9/typo')
  await page.getByText('Browser error').waitFor()
  await page.getByRole('main').getByRole('button', { name: 'Retry' }).click() // The chat beside it may have one too.
  await button(page, 'Back').click()
  await view.getByRole('heading', { name: 'Whales' }).waitFor()
  await addressField(page).click()
  // The failed address is not offered, and the page visited last comes first.
  await expect.poll(() => page.getByRole('option').allInnerTexts()).toEqual([`${site}/article`, `${site}/`])
  await page.keyboard.press('Escape')

  // The click moves the focus into the web page, so the shortcut has to work from there too.
  await view.getByRole('heading').click()
  // The key removes the frame that would acknowledge it, so the press may never return. Its effect is checked next.
  page.keyboard.press('Control+w').catch(() => {})
  await expect.poll(() => page.frames().some((frame) => frame.url().startsWith(site))).toBe(false)

  await app.stop()
  // The same user data brings back the saved page and the cookie. The heading exists only in the
  // article, so the login form would fail here.
  const { page: restarted } = await startApp({ userData: app.userData })
  await restarted.getByRole('main').getByText('Whales').click()
  await viewOf(restarted).getByRole('heading', { name: 'Whales' }).waitFor()
})
