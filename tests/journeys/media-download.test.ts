// Downloads that are cancelled or killed. A complete one is in `speech-engines.test.ts`.
import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { startApp } from '../app'
import { downloadMedia, jobProcesses } from '../plugins/engine-calls'
import { startFileServer } from '../plugins/file-server'
import { newFolder, openPluginPage, openScreen } from '../plugins/plugin-page'
import { isRunning } from '../processes'
import type { RunningApp } from '../running-app'

async function startSite() {
  const served = newFolder()
  writeFileSync(join(served, 'film.html'), '<title>Film</title><video src="film.mp4"></video>')
  // The content is only zeros: no test here plays the film, and the download needs nothing but its
  // size.
  writeFileSync(join(served, 'film.mp4'), Buffer.alloc(100_000))
  const site = await startFileServer(served)
  onTestFinished(site.stop)
  return site
}

/** Reads only the folder of the plugins. Folders of the browser's profile may vanish while they are read. */
const filesOf = ({ userData }: RunningApp) =>
  readdirSync(join(userData, 'integration'), { recursive: true, encoding: 'utf8' }).filter((path) =>
    /\.mp4/.test(path),
  )

test('a cancelled download and one whose host is killed leave no process and no partial file', async () => {
  const [app, site] = await Promise.all([startApp({ builtinPlugins: 'real' }), startSite()])
  async function startDownload() {
    // The server stops sending after 50,000 of the 100,000 bytes, so the download stays half done
    // until something ends it.
    site.script('/film.mp4', { stallAfter: 50_000 })
    // A rejection is turned into its text. This allows a plain comparison below, and in the second
    // round, where nobody awaits the outcome, it prevents an unhandled rejection.
    const outcome = downloadMedia(app, `${site.url}/film.html`, 'film').catch(String)
    // The partial file proves that the download is really under way. Cancelling or killing earlier
    // could pass without testing anything.
    await expect.poll(() => filesOf(app)).toEqual([expect.stringMatching(/\.part$/)])
    return { outcome, processes: jobProcesses(app) }
  }

  const { outcome } = await startDownload()
  await app.page.evaluate(() => SIVU.plugin.ytdlpCancelDownload('film'))
  expect(await outcome).toBe('Error: Cancelled')
  // There is no poll here: once the download has reported its end, the partial file must be gone
  // already. The process may take a moment longer.
  expect(filesOf(app)).toEqual([])
  await expect.poll(() => jobProcesses(app)).toEqual([])

  const { processes } = await startDownload()
  // Without a process in the list, the check after the kill would pass for the wrong reason.
  expect(processes).toHaveLength(1)
  app.host.kill('SIGKILL')
  await app.ended
  await expect.poll(() => processes.filter(isRunning)).toEqual([])

  const again = await startApp({ builtinPlugins: 'real', userData: app.userData })
  await openPluginPage(again.page)
  await openScreen(again.page, 'Media download (yt-dlp)')
  await again.page.getByRole('cell', { name: 'Unlicense' }).waitFor()
  // The killed host could not remove its partial file, so the folder has to be clean after the
  // next start.
  expect(filesOf(again)).toEqual([])

  await again.page.getByRole('textbox', { name: 'Path of the program' }).fill('/nowhere/yt-dlp')
  await again.page.keyboard.press('Enter')
  await again.page.getByText(/^There is no program at \/nowhere/).waitFor()
  // The wrong path must stop a download as well, with the same message that the settings show.
  await expect(downloadMedia(again, `${site.url}/film.html`)).rejects.toThrow('There is no program at')
})
