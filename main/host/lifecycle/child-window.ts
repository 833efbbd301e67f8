// Opens the child window, which does work for the main window, such as an export.
import type { AppWindow, Platform } from '../../platform'
import { appLogger } from '../diagnostics/logger'
import { push } from '../push'
import type { RequestGroup } from '../requests'
import { openOutsideAddresses, startPage, watchRendererHealth } from './main-window'

/**
 * Set by openWin and cleared on close. The export and abort handlers read it to choose between
 * pushing at once, opening a window first, or doing nothing.
 */
let childWindow: AppWindow | undefined

/** Returns the child window that was opened last, until it closes. */
export const getChildWindow = () => childWindow

export async function openWin(platform: Platform): Promise<AppWindow> {
  const window = await platform.windows.open({
    page: startPage,
    title: 'Sivu',
    size: { width: 800, height: 600 },
  })
  childWindow = window
  watchRendererHealth(window)
  openOutsideAddresses(window, platform)
  window.on('closed', () => {
    // An older child can close after a newer one has taken its place. Without the comparison, that
    // event would make the newer window unreachable.
    if (childWindow === window) childWindow = undefined
  })
  return window
}

export const windowRequests: RequestGroup = ({ platform, window }) => ({
  'app.openWin': async () => {
    // Opens another window even if a child exists. From then on, the newest one gets the commands.
    await openWin(platform)
  },
  'get-file-path': (slot) => window.pathOfFile(slot),
  'file.exportPdfFile': async (fileId, translateOpts, { lineHeight, scale }) => {
    const command = { type: 'export-pdf', fileId, translateOpts, lineHeight, scale } as const
    if (childWindow) return push(childWindow, 'child-window-command', command)
    const opened = await openWin(platform)
    // The request is answered once the window is open, while the command follows when its page has
    // loaded. The listener removes itself first, so a reload finds none.
    const stopListening = opened.on('loaded', () => {
      stopListening()
      appLogger.info('Child window finished loading')
      push(opened, 'child-window-command', command)
    })
  },
  'file.abortExport': (fileId) => {
    if (childWindow) push(childWindow, 'child-window-command', { type: 'abort-export-pdf', fileId })
  },
})
