// The smallest program with a window of this browser: an extension with one empty page.
import { mkdtempSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { Browser } from '../../../main/platform/chromium/browser'

/** Returns a function that starts the program, always with the same profile, and resolves once its page is painted. */
export function prepareBareWindow(folder: string): () => Promise<Browser> {
  // Both folders are made once, outside the returned function, so only the first start meets an
  // empty profile.
  const extension = writeExtension(folder)
  const profileFolder = mkdtempSync(join(folder, 'bare-browser-'))
  return () => openWindow(extension, profileFolder)
}

function writeExtension(folder: string): string {
  const extension = mkdtempSync(join(folder, 'bare-extension-'))
  const manifest = {
    manifest_version: 3,
    name: 'Bare',
    version: '1',
    background: { service_worker: 'open.js' },
  }
  writeFileSync(join(extension, 'manifest.json'), JSON.stringify(manifest))
  // The browser starts without a window, so this worker opens the only one as soon as the
  // extension is loaded.
  writeFileSync(join(extension, 'open.js'), `chrome.windows.create({ url: 'page.html', type: 'popup' })`)
  writeFileSync(join(extension, 'page.html'), '<title>Bare</title>Bare')
  return extension
}

async function openWindow(extension: string, profileFolder: string): Promise<Browser> {
  const args = ['--no-startup-window', '--enable-unsafe-extension-debugging']
  const browser = new Browser({ profileFolder, isHeadless: true, args })
  const { connection } = browser
  // The listener is in place before discovery is turned on and the extension loaded, so the change
  // that announces the page can't be missed.
  const shown = new Promise<string>((resolve) => {
    connection.browser.on('Target.targetInfoChanged', ({ targetInfo }) => {
      // The type leaves out the extension's service worker, and the title a page that has none
      // yet.
      const hasDocument = targetInfo.type === 'page' && targetInfo.title !== ''
      if (hasDocument) resolve(targetInfo.targetId)
    })
  })
  await connection.browser.send('Target.setDiscoverTargets', { discover: true })
  await connection.browser.send('Extensions.loadUnpacked', { path: extension })
  const page = await connection.attach(await shown)
  // A frame's callbacks run before it is painted, so the second callback shows that the first
  // frame is done.
  await page.evaluate('new Promise((painted) => requestAnimationFrame(() => requestAnimationFrame(painted)))')
  return browser
}
