// Gives the window access to the system's file dialogs, file manager and clipboard.
import { existsSync, realpathSync, statSync } from 'node:fs'
import { basename, extname, isAbsolute, join } from 'node:path'
import type { PickedPath } from '../../bridge/records'
import { appLogger } from './diagnostics/logger'
import { isProgramFolder, openPath } from './open-path'
import { getAppPaths } from './paths'
import type { RequestGroup } from './requests'

export const dialogRequests: RequestGroup = ({ platform: { dialogs, shell, clipboard } }) => ({
  openDialog: async (kind, options = {}, multiple = false) => {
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
  },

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

const isPlainFolder = (path: string) => statSync(path).isDirectory() && !isProgramFolder(realpathSync(path))

const describePath = (path: string): PickedPath => ({
  path,
  extension: extname(path).slice(1).toLowerCase(),
  name: basename(path),
})
