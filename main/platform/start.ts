import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { BridgeServer } from './bridge/bridge-server'
import { LocalFiles } from './bridge/local-files'
import { ApplicationPages } from './chromium/application-pages'
import { Browser, isHeadlessHere } from './chromium/browser'
import { findBrowser } from './chromium/find-browser'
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
  pages.catch(() => {}) // whoever opens a window hears of it

  const files = new LocalFiles()
  const bridge = new BridgeServer(files)
  const theme = new PageTheme(options.themeSource ?? 'system')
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
    get browserProgram() {
      return findBrowser()
    },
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
      const tell = async () => {
        await (await pages).origin // who opens a window hears of a browser that doesn't even start
        const exit = await (await browser).exited
        if (isListening && !isClosing) listener(exit)
      }
      tell().catch(() => {})
      return () => {
        isListening = false
      }
    },
    async close() {
      isClosing = true
      await windows.close()
      await bridge.close()
      const ended = browser.then(
        (browser) => browser.close(),
        () => {}, // it never started
      )
      await Promise.all([ended, hiddenPages.close()])
    },
  }
}

/** Starts the process at once, and tells a failure to whoever needs the browser. */
async function startBrowser({ profileFolder, useGpu, themeSource }: PlatformOptions): Promise<Browser> {
  askWhereToSaveDownloads(profileFolder)
  const port = process.env.SIVU_DEBUG_PORT
  const recording = process.env.SIVU_MICROPHONE
  const browser = new Browser({
    profileFolder,
    isHeadless: isHeadlessHere(),
    isDark: themeSource === 'dark',
    args: [
      '--no-startup-window',
      '--enable-unsafe-extension-debugging', // allows the host to load the folder of pages
      '--class=sivu',
      ...(useGpu ? [] : ['--disable-gpu']),
      ...(port ? [`--remote-debugging-port=${port}`] : []),
      // The permission is still needed, as for a real microphone.
      ...(recording
        ? ['--use-fake-device-for-media-stream', `--use-file-for-fake-audio-capture=${recording}%noloop`]
        : []),
    ],
  })
  await browser.started
  return browser
}

/** Our windows have no place where the browser could show a download, so a silent one would seem lost. */
function askWhereToSaveDownloads(profileFolder: string) {
  const preferences = join(profileFolder, 'Default', 'Preferences')
  if (existsSync(preferences)) return
  mkdirSync(join(profileFolder, 'Default'), { recursive: true, mode: 0o700 })
  writeFileSync(preferences, JSON.stringify({ download: { prompt_for_download: true } }))
}
