// From the command to the window, beside a bare extension window of the same browser.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { Browser } from '../../main/platform/chromium/browser'
import { type Figure, median, timed } from './figure'
import { whenReady } from './ready'

const RUNS = 5

export async function measureStart(folder: string): Promise<Figure[]> {
  const extension = writeExtension(folder)
  const profile = join(folder, 'bare-browser')
  await startSivu(folder) // new profiles are slower, on both sides
  await openBareWindow(extension, profile)

  const sivu = []
  const bareWindow = []
  const bareNpm = []
  for (let run = 0; run < RUNS; run++) {
    sivu.push(await startSivu(folder))
    bareWindow.push(await openBareWindow(extension, profile))
    bareNpm.push(await timed(() => once(spawn('npm', ['--version']), 'exit')))
  }
  return [
    {
      what: 'npm start, to the usable window',
      value: median(sivu.map(({ first }) => first)),
      unit: 'ms',
      limit: 1500,
      bare: { what: 'a bare window', value: median(bareWindow) },
      ratioLimit: 2,
    },
    {
      what: 'npm start, once it runs',
      value: median(sivu.map(({ second }) => second)),
      unit: 'ms',
      limit: 500,
      bare: { what: 'npm by itself', value: median(bareNpm) },
    },
  ]
}

async function startSivu(folder: string) {
  const npmStart = () =>
    spawn('npm', ['start'], {
      env: { ...process.env, SIVU_USER_DATA: join(folder, 'user-data') },
      stdio: ['ignore', 'pipe', 'inherit'],
      detached: true, // a group of its own, which ends together
    })
  const started = performance.now()
  const sivu = npmStart()
  await whenReady(sivu)
  const first = performance.now() - started
  const second = await timed(() => once(npmStart(), 'exit'))
  process.kill(-(sivu.pid as number))
  await once(sivu, 'close')
  return { first, second }
}

function writeExtension(folder: string): string {
  const extension = join(folder, 'bare-extension')
  const manifest = {
    manifest_version: 3,
    name: 'Bare',
    version: '1',
    background: { service_worker: 'open.js' },
  }
  mkdirSync(extension)
  writeFileSync(join(extension, 'manifest.json'), JSON.stringify(manifest))
  writeFileSync(join(extension, 'open.js'), `chrome.windows.create({ url: 'page.html', type: 'popup' })`)
  writeFileSync(join(extension, 'page.html'), '<title>Bare</title>Bare')
  return extension
}

function openBareWindow(extension: string, profileFolder: string): Promise<number> {
  const args = ['--no-startup-window', '--enable-unsafe-extension-debugging']
  let browser: Browser
  return timed(async () => {
    browser = new Browser({ profileFolder, isHeadless: true, args })
    const { connection } = browser
    const shown = new Promise<string>((resolve) => {
      connection.browser.on('Target.targetInfoChanged', ({ targetInfo }) => {
        const hasDocument = targetInfo.type === 'page' && targetInfo.title !== ''
        if (hasDocument) resolve(targetInfo.targetId)
      })
    })
    await connection.browser.send('Target.setDiscoverTargets', { discover: true })
    await connection.browser.send('Extensions.loadUnpacked', { path: extension })
    const page = await connection.attach(await shown)
    await page.evaluate(
      'new Promise((painted) => requestAnimationFrame(() => requestAnimationFrame(painted)))',
    )
  }).finally(() => browser.close())
}
