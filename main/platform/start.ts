import { BridgeServer } from './bridge/bridge-server'
import { LocalFiles } from './bridge/local-files'
import { ApplicationPages } from './chromium/application-pages'
import { Browser, isHeadlessHere } from './chromium/browser'
import { createClipboard } from './clipboard'
import { createDialogs } from './dialogs'
import { HeadlessPages } from './hidden-pages'
import { resolveProxy } from './proxy'
import { registerScheme } from './scheme'
import { createShell } from './shell'
import { PageTheme } from './theme'
import { createTrayHost } from './tray'
import type { Platform, PlatformOptions } from './types'
import { ApplicationWindows } from './windows'

export function startPlatform(options: PlatformOptions): Platform {
  const browser = startBrowser(options)
  const pages = browser.then(({ connection }) => new ApplicationPages(connection, options.pagesFolder))
  pages.catch(() => {}) // whoever needs the browser hears of it

  const files = new LocalFiles()
  const bridge = new BridgeServer(files)
  const theme = new PageTheme()
  const hiddenPages = new HeadlessPages()
  const windows = new ApplicationWindows(options, pages, bridge, theme)
  let isClosing = false

  return {
    windows,
    theme,
    files,
    dialogs: createDialogs(),
    clipboard: createClipboard((text) => windows.writeClipboard(text)),
    shell: createShell(),
    tray: createTrayHost(),
    hiddenPages,
    registerScheme,
    resolveProxy,
    async graphicsCards() {
      const { gpu } = await (await browser).connection.browser.send('SystemInfo.getInfo')
      return gpu.devices.map((card) => ({ vendor: card.vendorString, model: card.deviceString }))
    },
    async userAgent() {
      return (await (await browser).connection.browser.send('Browser.getVersion')).userAgent
    },
    onGone(listener) {
      let isListening = true
      browser.then(async ({ exited }) => {
        const exit = await exited
        if (isListening && !isClosing) listener(exit)
      })
      return () => {
        isListening = false
      }
    },
    async close() {
      isClosing = true
      bridge.close()
      await Promise.all([hiddenPages.close(), browser.then((browser) => browser.close())])
    },
  }
}

async function startBrowser({ profileFolder, useGpu }: PlatformOptions) {
  const port = process.env.SIVU_DEBUG_PORT
  return new Browser({
    profileFolder,
    isHeadless: isHeadlessHere(),
    args: [
      '--no-startup-window',
      '--enable-unsafe-extension-debugging', // allows the host to load the folder of pages
      '--class=sivu',
      ...(useGpu ? [] : ['--disable-gpu']),
      ...(port ? [`--remote-debugging-port=${port}`] : []),
    ],
  })
}
