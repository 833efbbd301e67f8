// The plugin page and the screens that plugins bring, without any plugin server.
import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { startApp } from '../app'
import { filesHolding } from '../files-holding'
import { startFileServer } from '../plugins/file-server'
import { installProbe, packProbe } from '../plugins/pack-probe'
import { card, newFolder, openPluginPage, openScreen } from '../plugins/plugin-page'

test('an imported plugin gets its key, and a built-in one is uninstalled and installed again', async () => {
  // The value is easy to recognise, because the end of the test searches the files and all output
  // for it.
  const key = 'sk-probe-4711'
  const [userData, builtIn] = [newFolder(), newFolder()]
  await packProbe(builtIn)
  // The second plugin is the same probe with another id and title, packed into a folder that the
  // app does not know as built in.
  const second = await packProbe(newFolder(), {
    pluginId: 'second-id',
    title: 'Second',
    titleLangs: { zh: '第二个' },
  })
  // This writes the settings file with the proxy, so it has to come before the app starts.
  const outgoing = await watchOutgoingRequests(userData)
  const env = { SIVU_BUILTIN_PLUGINS: builtIn }
  const app = await startApp({ userData, env, dialogs: [second, 0] })
  const { page } = app
  let logged = ''
  // Messages of the window are collected from here on, to be searched for the key at the end.
  page.on('console', (message) => {
    logged += message.text()
  })

  await openPluginPage(page)
  await card(page, 'Probe').getByText('Installed', { exact: true }).waitFor()
  // An image has a natural width above 0 only once it is loaded and readable, so a broken icon
  // fails here.
  await expect
    .poll(() =>
      card(page, 'Probe')
        .locator('img')
        .evaluate((icon: HTMLImageElement) => icon.naturalWidth),
    )
    .toBeGreaterThan(0)
  await page.getByRole('button', { name: 'Import Plugin' }).click()
  await page.getByText('The plugin has been imported').waitFor()
  // The search also finds a plugin by its id, which the title does not contain. Probe has to
  // vanish from the list.
  await page.getByRole('searchbox', { name: 'Search plugins' }).fill('second-id')
  await card(page, 'Probe').waitFor({ state: 'detached' })
  await openScreen(page, 'Second')

  // Each letter is saved, which must not take the focus from the field.
  const keyOfPlugin = (page: Page) => page.evaluate(() => SIVU.plugin.exec('second-id', 'describe'))
  // The field gets the focus only once. If saving a letter took it away, the next letter would be
  // lost and the comparison below would fail.
  await page.getByLabel('API key').focus()
  for (let length = 1; length <= key.length; length++) {
    await page.keyboard.type(key.charAt(length - 1))
    // After the third letter, for example, the plugin must be given 'sk-'. Waiting for each
    // beginning makes sure that every letter has been saved before the next.
    await expect
      .poll(() => keyOfPlugin(page))
      .toMatchObject({ data: { context: { apiKey: key.slice(0, length) } } })
  }
  await page.getByRole('button', { name: 'Save', exact: true }).click() // This replaces all settings by those that the screen was given.

  // Language and theme change while the plugin's screen is open, and the screen must show both
  // without being opened again.
  await page.evaluate(async () => {
    await SIVU.setting.changeSetting('language', 'zh')
    await SIVU.setting.changeSetting('themeSource', 'dark')
  })
  await page.getByText('Version 1.0.0, zh, dark').waitFor()
  await page.getByRole('button', { name: '插件中心' }).last().click()
  await card(page, '第二个').waitFor()
  // The search for the second plugin is cleared, because it would keep the card of Probe hidden.
  await page.getByRole('searchbox', { name: '搜索插件' }).fill('')
  await card(page, 'Probe').getByRole('button', { name: '卸载' }).press('Enter')
  await page.getByRole('dialog', { name: '卸载 Probe？' }).getByRole('button', { name: '卸载' }).click()
  await card(page, 'Probe').getByText('未安装').waitFor()
  // The first app has to end before the second one starts on the same folder.
  await app.stop()

  const again = await startApp({ userData, env })
  // The key has survived the restart, and so has the empty address beside it.
  expect(await keyOfPlugin(again.page)).toMatchObject({
    data: { context: { apiKey: key, modelBaseUrl: '' } },
  })
  // The language was saved, too, so the way to the plugin page has Chinese names after the
  // restart.
  await openPluginPage(again.page, ['设置', '插件中心'])
  await card(again.page, 'Probe').getByRole('button', { name: '安装' }).press('Enter')
  await card(again.page, 'Probe').getByText('已安装').waitFor()
  await again.page.keyboard.press('Enter') // The card still has the focus.
  await again.page.getByLabel('API key').waitFor()
  await again.stop()

  // The plugin gets its key back after a restart, yet no file in the user data may hold it as
  // readable text.
  expect(filesHolding(key, userData)).toEqual([])
  expect(app.output + again.output + logged).not.toContain(key)
  // Both runs used the recording proxy, so neither has sent a request through it.
  expect(outgoing).toEqual([])
})

test('a model is downloaded, cancelled, moved and deleted on the screen of its plugin', async () => {
  const [userData, served, otherFolder] = [newFolder(), newFolder(), newFolder()]
  // Random bytes make a wrong or mixed-up file show in the comparison at the end.
  const model = randomBytes(1_000_000)
  for (const name of ['tiny.bin', 'large.bin']) writeFileSync(join(served, name), model)
  // Both servers offer the same folder, so the mirror can deliver what the first server redirects.
  const [server, mirror] = [await startFileServer(served), await startFileServer(served)]
  onTestFinished(() => [server, mirror].forEach(({ stop }) => void stop()))
  // The small file first gets an error and then a redirect. It arrives only if the download tries
  // again and follows to the mirror.
  server.script('/tiny.bin', { status: 503 }, { redirect: `${mirror.url}/tiny.bin` })
  // The large file stops after 400,000 of its 1,000,000 bytes. The download thus shows some
  // progress but cannot finish before it is cancelled.
  server.script('/large.bin', { stallAfter: 400_000 })
  installProbe(userData)
  const { page } = await startApp({ userData, dialogs: [otherFolder] })
  await openPluginPage(page)
  await openScreen(page, 'Probe')
  await page.getByLabel('Model server').fill(server.url)
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await page.getByText(`Models come from ${server.url}`).waitFor()
  const [tiny, large] = [
    page.getByRole('row', { name: 'tiny.bin' }),
    page.getByRole('row', { name: 'large.bin' }),
  ]

  // The large download is started first and still hangs while the small one runs, so cancelling
  // the one must not disturb the other.
  await large.getByRole('button', { name: 'Download' }).click()
  await tiny.getByRole('button', { name: 'Download' }).click()
  // A missing value becomes 0 through Number(null), and the poll simply tries again.
  await expect
    .poll(async () => Number(await large.getByRole('progressbar').getAttribute('value')))
    .toBeGreaterThan(0)
  await large.getByRole('button', { name: 'Cancel' }).click()
  await large.getByRole('button', { name: 'Download' }).waitFor()
  await tiny.getByText('Present').waitFor()
  // A request at the mirror proves that the redirect was followed.
  expect(mirror.requests).not.toEqual([])
  // Cancelling has to close the connection as well, or the stalled request would stay open at the
  // server.
  await expect.poll(() => server.requests.filter(({ isOpen }) => isOpen)).toEqual([])

  await page.getByRole('button', { name: 'Move to another folder' }).click()
  await page.getByText(otherFolder).waitFor()
  await tiny.getByText('Present').waitFor()
  // Only the finished model is moved. Nothing of the cancelled one may turn up in the new folder.
  expect(readdirSync(otherFolder)).toEqual(['tiny.bin'])
  expect(readFileSync(join(otherFolder, 'tiny.bin')).equals(model)).toBe(true)

  await tiny.getByRole('button', { name: 'Delete' }).click()
  await tiny.getByText('Missing').waitFor()
  expect(readdirSync(otherFolder)).toEqual([])
})

test('a broken plugin screen shows an error box, and the settings still work', async () => {
  // Each screen fails at another point: when it is drawn, when it asks for a module, when it is
  // parsed, and when its export is used. The order must match the list of reasons below.
  const brokenScreens = {
    Throws: "module.exports = () => { throw new Error('No') }",
    Requires: "require('fs'); module.exports = () => 'Shown'",
    Syntax: 'export default () => null',
    Exports: 'exports.default = {}',
  }
  const userData = newFolder()
  for (const [pluginId, source] of Object.entries(brokenScreens)) {
    installProbe(userData, { pluginId, title: pluginId }, { 'components.js': source })
  }
  // The screen draws the type of createPortal and a setting that the probe does not have. Its text
  // is therefore 'function undefined' if react-dom can be required.
  const working =
    "module.exports = ({ pluginConfig }) => typeof require('react-dom').createPortal + ' ' + pluginConfig.key"
  installProbe(userData, {}, { 'components.js': working })
  const { page } = await startApp({ userData })
  await openPluginPage(page)

  // The reasons belong to the broken screens by their position.
  const reasons = ['No', 'Module "fs" not found', 'Unexpected token', 'it exports no component']
  for (const [index, name] of Object.keys(brokenScreens).entries()) {
    await openScreen(page, name)
    const alert = page.getByRole('alert', { name: 'Failed to load plugin' })
    // A short reason such as 'No' can also match other words in the alert, so the last match is
    // taken.
    await alert
      .getByText(reasons[index] ?? '')
      .last()
      .waitFor()
    // The way back to the list has to work after each error, since the next screen is opened from
    // there.
    await page.getByRole('button', { name: 'Plugins' }).last().click()
  }
  await openScreen(page, 'Probe')
  await page.getByText('function undefined').waitFor()
})

/** Sets a proxy that refuses all requests of the host and records them. */
async function watchOutgoingRequests(userData: string): Promise<string[]> {
  // The list is returned before the app has started and goes on filling. The caller reads it at
  // the end.
  const asked: string[] = []
  // Plain HTTP requests arrive here with their address, which is noted before they are refused.
  const proxy = createServer((request, response) => {
    asked.push(request.url ?? '')
    response.writeHead(502).end()
  }).listen(0, '127.0.0.1')
  // For HTTPS the client asks the proxy for a tunnel with CONNECT, which does not reach the
  // handler above. Closing the socket refuses it.
  proxy.on('connect', (request, socket) => {
    asked.push(request.url ?? '')
    socket.destroy()
  })
  // Port 0 lets the system choose a free one, which is known only after the server has begun to
  // listen.
  await once(proxy, 'listening')
  onTestFinished(() => void proxy.close())
  const { port } = proxy.address() as AddressInfo
  const setting = { type: 'custom', proxy: [{ type: 'http', hostname: '127.0.0.1', port, active: true }] }
  // This throws if the folder exists, so it needs fresh user data that no app has used yet.
  mkdirSync(join(userData, 'SivuData'))
  // English and the light theme are fixed here, because the test looks for English names first and
  // later switches both settings.
  writeFileSync(
    join(userData, 'SivuData/setting.json'),
    JSON.stringify({ language: 'en', themeSource: 'light', proxy: setting }),
  )
  return asked
}
