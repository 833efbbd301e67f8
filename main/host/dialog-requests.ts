// Gives the window access to the system's file dialogs, file manager and clipboard.
import { existsSync, realpathSync, statSync } from 'node:fs'
import { basename, extname, isAbsolute, join } from 'node:path'
import { isEqual } from 'es-toolkit'
import type { PickedPath } from '../../bridge/records'
import { appLogger } from './diagnostics/logger'
import { isProgramFolder, openPath } from './open-path'
import { getAppPaths } from './paths'
import type { Handler, RequestGroup } from './requests'

export const dialogRequests: RequestGroup = ({ platform: { dialogs, shell, clipboard } }) => ({
  openDialog: ignoreDoubleClicks(async (kind, options = {}, multiple = false) => {
    const { properties = [], ...common } = options
    switch (kind) {
      case 'showSaveDialogSync': {
        const path = await dialogs.save(common)
        return path ? describePath(path) : undefined
      }
      case 'showOpenDialogSync': {
        const paths = await dialogs.open({
          ...common,
          directory: properties.includes('openDirectory'),
          multiple: properties.includes('multiSelections'),
        })
        const picked = paths.map(describePath)
        if (!picked.length) return undefined
        return multiple ? picked : picked[0]
      }
      default:
        throw new Error(`Unknown dialog "${kind}"`)
    }
  }),

  openFolderDialog: async (path, options) => {
    console.log('open-folder-dialog', path)
    const target = typeof path === 'string' ? path : join(...path)
    if (!isAbsolute(target) || !existsSync(target)) return false
    if (options?.foldersOnly && !isPlainFolder(target)) return false
    await openPath(shell, target)
    return true
  },

  'locales.openFolder': () => {
    const { path } = getAppPaths().locales
    shell.open(path).catch((error) => appLogger.warn('The language folder could not be opened:', error))
  },

  copyToClipboard: (text) => clipboard.writeText(text),
})

/** The longest pause within a double click that systems let users choose. */
const DOUBLE_CLICK_MS = 900

type OpenDialog = Handler<'openDialog'>

/**
 * The system's dialog takes a moment to cover the window, so the second half of a double click asks for it again. That
 * request is answered as if the user had cancelled. A later one opens another dialog, since the first may be out of sight.
 */
function ignoreDoubleClicks(openDialog: OpenDialog): OpenDialog {
  let opening: { request: unknown; time: number } | undefined
  return async (...request) => {
    const time = performance.now()
    if (opening && time - opening.time < DOUBLE_CLICK_MS && isEqual(request, opening.request))
      return undefined
    const current = { request, time }
    opening = current
    try {
      return await openDialog(...request)
    } finally {
      if (opening === current) opening = undefined
    }
  }
}

const isPlainFolder = (path: string) => statSync(path).isDirectory() && !isProgramFolder(realpathSync(path))

const describePath = (path: string): PickedPath => ({
  path,
  extension: extname(path).slice(1).toLowerCase(),
  name: basename(path),
})
