import type { DeepLinkNavigation } from '../../../bridge/records'
import type { AppWindow, Platform } from '../../platform'
import { appLogger } from '../diagnostics/logger'
import { systemContext } from '../diagnostics/system-context'

const isMac = process.platform === 'darwin'
/** On other systems the size includes the window's frame. */
const size = isMac ? { width: 1500, height: 950 } : { width: 1516, height: 950 }
const minimumSize = isMac ? { width: 540, height: 600 } : { width: 556, height: 639 }

/** The page of the main window and of child windows. */
export const startPage = 'index.html'

/** `link` is passed in the page's address, so that the window shows the linked page at once. */
export async function openMainWindow(platform: Platform, link?: DeepLinkNavigation): Promise<AppWindow> {
  const page = link ? `${startPage}?${new URLSearchParams({ link: JSON.stringify(link) })}` : startPage
  const window = await platform.windows.open({ page, title: 'Sivu', size, minimumSize })
  watchRendererHealth(window)
  openOutsideAddresses(window, platform)
  window.on('loadFailed', (failure) =>
    appLogger.error('Window failed to load:', { ...failure, timestamp: new Date().toISOString() }),
  )
  window.on('domReady', () => appLogger.info('DOM is ready'))
  window.on('closed', () => appLogger.info('close'))
  return window
}

export function watchRendererHealth(window: AppWindow) {
  window.on('consoleError', (error) =>
    appLogger.error('Renderer Process Error:', { ...error, context: systemContext() }),
  )
  window.on('crashed', (end) =>
    appLogger.error('Renderer Process Crashed:', { ...end, context: systemContext() }),
  )
  window.on('unresponsive', () =>
    appLogger.error('Renderer Process Unresponsive', { context: systemContext() }),
  )
  window.on('loadFailed', (failure) =>
    appLogger.error('Page Load Failed:', { ...failure, context: systemContext() }),
  )
}

/** Opens links to other sites in the system's browser, because the window must not leave the application's page. */
export function openOutsideAddresses(window: AppWindow, { shell }: Platform) {
  window.on('outsideAddress', (url) => {
    if (!url.startsWith('https:')) return
    shell.open(url).catch((error) => appLogger.error('Failed to open an outside address:', error))
  })
}
