// Installing and updating plugins from a server. A failed update leaves the installed version.
import { createHash, randomBytes } from 'node:crypto'
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { afterAll, expect, inject, test } from 'vitest'
import type { PluginManifest } from '../../bridge/plugins'
import { startApp } from '../app'
import { startFileServer } from '../plugins/file-server'
import { installProbe, packProbe } from '../plugins/pack-probe'
import type { RunningApp } from '../running-app'

/**
 * Both tests share this folder and the server on it: publish puts the packages and list.json here,
 * so an app sees the version that was published last.
 */
const served = mkdtempSync(join(tmpdir(), 'sivu-plugin-server-'))
const server = await startFileServer(served)
const env = { SIVU_PLUGIN_LIST_URL: `${server.url}/list.json` }
// The server stops first, so that it no longer serves the folder when it is removed.
afterAll(() => {
  server.stop()
  rmSync(served, { recursive: true })
})

/** Makes this version the only entry of the server's list. */
async function publish(version: string, fields: Partial<PluginManifest> = {}): Promise<PluginManifest> {
  // Random bytes hardly compress, so the package stays near 2 MB and a transfer that is cut or
  // stalled after 500,000 bytes is well short of its end.
  const path = await packProbe(served, { version }, { 'ballast.bin': randomBytes(2_000_000) })
  // The digest is taken from the packed file itself, so the entry matches its download unless a
  // caller overrides fileHash.
  const fileHash = createHash('sha256').update(readFileSync(path)).digest('hex')
  const link = `${server.url}/${basename(path)}`
  const entry = {
    pluginId: 'Probe',
    title: 'Probe',
    version,
    platforms: [process.platform],
    link,
    fileHash,
    ...fields,
  }
  writeFileSync(join(served, 'list.json'), JSON.stringify({ success: true, data: [entry] }))
  return entry
}

/**
 * The function runs in the page and can't see the test's variables, so the entry is handed over as
 * an argument.
 */
const update = ({ page }: RunningApp, entry: PluginManifest) =>
  page.evaluate((entry) => SIVU.plugin.updateAIPlugin(entry), entry)

/**
 * A failed call gives its error message in place of a version, so a failing comparison shows the
 * reason.
 */
const runningVersion = ({ page }: RunningApp) =>
  page.evaluate(async () => {
    const reply = await SIVU.plugin.exec('Probe', 'describe', { needAgent: false })
    return reply.success ? (reply.data as { version: string }).version : reply.error.message
  })

/** Returns the folders of versions, and what an install has left behind. */
const folders = ({ userData }: RunningApp) =>
  readdirSync(join(userData, 'integration')).filter((name) => /@|^_/.test(name))

test('a plugin is updated, and still works after a wrong digest, a cut download, a cancel and a kill', async () => {
  const first = await publish('1.0.9')
  const app = await startApp({ env })
  expect(await app.page.evaluate(() => SIVU.plugin.getOnlinePluginList())).toEqual({
    success: true,
    source: 'online',
    data: [first],
  })

  // The handle refers to an array that lives in the page and goes on filling. Its contents are
  // copied out when jsonValue is called, after the update.
  const percentages = await app.page.evaluateHandle(() => {
    const received: string[] = []
    SIVU.handleMessage((_, { type, data }) => {
      if (type === 'plugin-update:progress') received.push((data as { percentage: string }).percentage)
    }, 'journey')
    return received
  })
  expect(await update(app, first)).toMatchObject({ success: true })
  // One or two digits before the point mean a value below 100, such as 99.87, so the last step
  // must be the one that reaches 100.00.
  expect((await percentages.jsonValue()).slice(-2)).toEqual([
    expect.stringMatching(/^\d\d?\.\d\d$/),
    '100.00',
  ])
  expect(await runningVersion(app)).toBe('1.0.9')

  // As text, 1.0.10 sorts before 1.0.9, so this pair tells a numeric order of versions from an
  // alphabetical one.
  await update(app, await publish('1.0.10'))
  expect(await runningVersion(app)).toBe('1.0.10')

  const next = await publish('1.1.0')
  const failure = (text: string) => ({ success: false, error: expect.stringContaining(text) })
  // The download is complete here, but it is the package of 1.1.0 with the digest of 1.0.9.
  expect(await update(app, { ...next, fileHash: first.fileHash })).toEqual(failure('does not match'))
  // One reply for each of the next three updates, in this order: the cut one, the cancelled one
  // and the one that is killed. A stalled transfer stays open, so the cancel and the kill can't
  // come too late.
  server.script('/Probe@1.1.0.zevar', { cutAfter: 500_000 }, { stallAfter: 500_000 }, { stallAfter: 500_000 })
  expect(await update(app, next)).toEqual(failure('Failed to download plugin'))

  const isDownloading = () => folders(app).some((name) => name.endsWith('.downloading'))
  const cancelled = update(app, next)
  await expect.poll(isDownloading).toBe(true)
  expect(await app.page.evaluate(() => SIVU.plugin.cancelPluginUpdate('Probe'))).toBe(true)
  expect(await cancelled).toEqual(failure('Download cancelled'))
  // Cancelling must also close the connection to the server, not just answer the caller.
  await expect.poll(() => server.requests.filter(({ isOpen }) => isOpen)).toEqual([])
  expect(folders(app)).toEqual(['Probe@1.0.10'])
  expect(await runningVersion(app)).toBe('1.0.10')

  // The catch is attached at once, because the rejection may come before Promise.all starts to
  // wait for it.
  const interrupted = update(app, next).catch(() => {}) // The request fails when the host is killed.
  await expect.poll(isDownloading).toBe(true)
  // SIGKILL can't be handled, so the host has no chance to tidy up, and the next start has to cope
  // with the unfinished download.
  app.host.kill('SIGKILL')
  // The old app must be gone before another one starts on the same user data.
  await Promise.all([app.ended, interrupted])
  const restarted = await startApp({ userData: app.userData, env })
  expect(await runningVersion(restarted)).toBe('1.0.10')
  expect(folders(restarted)).toEqual(['Probe@1.0.10'])
})

test('a forced update is installed at the start, and an error in a timer of a plugin does not end the host', async () => {
  const userData = mkdtempSync(join(inject('userDataFolders'), 'data-'))
  installProbe(userData)
  // The list is published before the start, as no call in this test asks for the update.
  await publish('2.0.0', { forceUpdate: true })
  const app = await startApp({ userData, env })
  // Until the installation is done, the answer may be another version or an error message, so it
  // is polled.
  await expect.poll(() => runningVersion(app)).toBe('2.0.0')

  await app.page.evaluate(() => SIVU.plugin.exec('Probe', 'throwInTimer'))
  await expect.poll(() => app.output).toContain('The probe threw in a timer')
  // An answer after the error shows that the host still runs.
  expect(await runningVersion(app)).toBe('2.0.0')
})
