/*
 * Puts the parts of the host together into one platform object. The browser comes as a promise, so
 * the object is there at once and whatever needs the browser waits for it, or fails, when it is
 * used. Closing and the report of a lost browser share one flag, which tells an intended end from
 * a crash.
 */
import { BridgeServer } from './bridge/bridge-server'
import { LocalFiles } from './bridge/local-files'
import { ApplicationPages } from './chromium/application-pages'
import type { Browser } from './chromium/browser'
import { findBrowser } from './chromium/find-browser'
import { createDialogs } from './dialogs/dialogs'
import { createClipboard } from './system/clipboard'
import { resolveProxy } from './system/proxy'
import { registerScheme } from './system/scheme'
import { createShell } from './system/shell'
import { PageTheme } from './system/theme'
import { createTrayHost } from './tray'
import type { Platform, PlatformOptions } from './types'
import { HeadlessPages } from './window/hidden-pages'
import { ApplicationWindows } from './window/windows'

export function createPlatform(options: PlatformOptions, browser: Promise<Browser>): Platform {
  const pages = browser.then(({ connection }) => new ApplicationPages(connection, options.pagesFolder))
  pages.catch(() => {}) // Opening a window throws the error.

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
    // A getter, so the search runs at each access and throws there when no browser is installed.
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
    // The returned function stops the report. It can't cancel the waiting, so the listener is held
    // back by a flag that is read only after the exit.
    onGone(listener) {
      let isListening = true
      const reportExit = async () => {
        await (await pages).origin // If the browser doesn't even start, opening a window throws the error.
        const exit = await (await browser).exited
        if (isListening && !isClosing) listener(exit)
      }
      reportExit().catch(() => {})
      return () => {
        isListening = false
      }
    },
    async close() {
      // Has to come before the first `await`: the browser's exit, which the steps below cause,
      // would otherwise reach the listeners as a loss.
      isClosing = true
      await windows.close()
      await bridge.close()
      // The second handler covers only a failed start; an error of `browser.close()` itself still
      // reaches the caller.
      const ended = browser.then(
        (browser) => browser.close(),
        () => {}, // The browser never started.
      )
      await Promise.all([ended, hiddenPages.close()])
    },
  }
}
