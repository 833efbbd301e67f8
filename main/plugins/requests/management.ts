// Requests that list, install and remove plugins, and that store their settings.
import { join } from 'node:path'
import { throttle } from 'es-toolkit'
import { collapseSpace, shorten } from '../../../base/cut-text'
import { toInterfaceLanguage } from '../../../base/interface-languages'
import { messageOf, textOf } from '../../../base/values'
import type {
  InstalledPlugin,
  OnlinePluginList,
  PluginInstallReply,
  PluginManifest,
} from '../../../bridge/plugins'
import type { OpenRecord } from '../../../bridge/records'
import {
  appLogger,
  getAppPaths,
  type Handlers,
  hostText,
  isUnconfiguredEndpoint,
  notify,
  pluginListUrl,
  readEncryptedPluginConfig,
  readJson,
  readSetting,
  writeEncryptedPluginConfig,
  writeJson,
} from '../../host'
import type { AppWindow, MessageDialog, Platform } from '../../platform'
import { getAvailablePlugins, type PluginManager } from '../manager'
import { readStoredPresets } from '../presets'
import { shortError } from './replies'

/**
 * The shortest time between two progress messages to the window during an update.
 */
const PROGRESS_INTERVAL_MS = 100

export const managementRequests = (manager: PluginManager, platform: Platform, window: AppWindow) =>
  ({
    'plugin.getLocalPluginList': () => listLocal(manager),
    'plugin.getOnlinePluginList': () => listOnline(manager),
    'plugin.importAIPlugin': () => importPlugin(manager, platform),
    'plugin.updateAIPlugin': (entry) => updatePlugin(manager, window, entry),
    'plugin.cancelPluginUpdate': (pluginId) => manager.cancelDownload(pluginId),
    'plugin.uninstallAIPlugin': (pluginId) => manager.uninstallPlugin(pluginId),
    'plugin.getPluginsConfig': async () => ({
      mainConfig: await manager.getPluginsConfig(),
      config: await readEncryptedPluginConfig(),
      aiAgentConfig: await readStoredPresets(),
    }),
    'plugin.setPluginsConfig': async (config) => {
      // The write comes first, so the log and the reply only ever show settings that were stored.
      await writeEncryptedPluginConfig(config)
      appLogger.info('set-plugin-config', config) // The logger masks the secrets.
      return config
    },
    'set-plugin-settings': async (settings) => {
      await writeJson(settingsPath(), settings, 2)
      return settings
    },
    'get-plugin-settings': async () => {
      // Undefined as the fallback keeps missing settings apart from empty ones: `{}` is returned,
      // while a missing file throws.
      const settings = await readJson<OpenRecord | undefined>(settingsPath(), undefined)
      if (settings === undefined) throw new Error(`${settingsPath()} does not exist`)
      return settings
    },
  }) satisfies Handlers

/**
 * A function, so that the folder is looked up at each use and not when the module loads.
 */
const settingsPath = () => join(getAppPaths().aiPlugin.path, 'settings.json')

/**
 * A failure gives an empty list with `success: false`, so callers can go through `data` in either
 * case.
 */
async function listLocal(manager: PluginManager) {
  try {
    return { success: true, data: await manager.getAiTools() }
  } catch (error) {
    appLogger.error('[plugin:get-local-plugin-list][failed]', { message: messageOf(error) })
    return { success: false, data: [] }
  }
}

/**
 * Falls back to the installed plugins when no address is configured or when the online list fails.
 * `source` tells the window which list it got.
 */
async function listOnline(manager: PluginManager): Promise<OnlinePluginList> {
  if (!isUnconfiguredEndpoint(pluginListUrl)) {
    try {
      const entries = await getAvailablePlugins(pluginListUrl)
      // Adding the built-in packages belongs to the `try`, so a failure there leads to the local
      // list too.
      return { success: true, source: 'online', data: await manager.withBuiltinPackages(entries) }
    } catch (error) {
      appLogger.warn('[plugin:get-online-plugin-list][failed]', {
        url: pluginListUrl,
        message: messageOf(error),
      })
    }
  }
  // This call stands outside the `try`: if the local list fails as well, the request itself fails.
  return { success: true, source: 'local', data: await manager.getAiTools() }
}

async function importPlugin(
  manager: PluginManager,
  { dialogs }: Platform,
): Promise<PluginInstallReply | undefined> {
  // Undefined means that the user backed out, either in the file dialog or at the question.
  // Failures come back as a reply.
  try {
    const [path] = await dialogs.open({ filters: [{ name: 'ZEVAR', extensions: ['zevar'] }] })
    if (!path) return undefined
    // Starts as true because the question may never be asked. Only an actual refusal sets it to
    // false.
    let isApproved = true
    const result = await manager.installFromLocal(path, {
      progressCallback: ({ progress, status }) => console.log('Plugin import:', progress, status),
      async approve(manifest, replaced) {
        // The answer is the index of the button, and 0 is the install button. Any other answer
        // refuses.
        isApproved = (await dialogs.message(foreignPluginQuestion(manifest, replaced))) === 0
        return isApproved
      },
    })
    // After a refusal the installer's result is dropped, so the user gets no error for their own
    // decision.
    return isApproved ? result : undefined
  } catch (error) {
    return shortError(error, 'pluginNotImported')
  }
}

/** Plugins have all rights of the host, so the user has to confirm a package from an unknown source. */
export function foreignPluginQuestion(manifest: PluginManifest, replaced?: InstalledPlugin): MessageDialog {
  // Without a replaced plugin the key chosen here goes unused, because the detail is left out
  // below.
  const replacedText = replaced?.isForeign ? 'pluginReplaced' : 'ownPluginReplaced'
  // The order of the buttons matters, since `importPlugin` takes index 0 as consent.
  return {
    kind: 'warning',
    title: hostText('installPlugin'),
    message: hostText('pluginRights', { name: nameOf(manifest) }),
    ...(replaced && {
      detail: hostText(replacedText, { name: nameOf(replaced), version: replaced.version }),
    }),
    buttons: [hostText('install'), hostText('cancel')],
  }
}

const MAX_NAME_CHARS = 60

/** The name is shortened, because a long one could push the rest of the question out of the dialog. */
function nameOf({ title, titleLangs, pluginId }: PluginManifest): string {
  // Prefers the title in the language of the interface, then the general title, and last the id,
  // which serves when both titles are empty.
  const name = textOf(titleLangs?.[toInterfaceLanguage(readSetting('language'))]) || textOf(title) || pluginId
  // White space is collapsed before the cut, so blank lines don't use up the 60 characters and
  // can't spread the dialog's text over many lines.
  return shorten(collapseSpace(name), MAX_NAME_CHARS)
}

async function updatePlugin(
  manager: PluginManager,
  window: AppWindow,
  entry: PluginManifest,
): Promise<PluginInstallReply> {
  // The installer may report progress far more often than the window needs it. In between, only
  // the latest value is kept, and it is sent as text with two decimals, so 41.6667 becomes
  // `41.67`.
  const pushProgress = throttle((pluginId: string, progress: number) => {
    notify(window, 'plugin-update:progress', {
      signalId: pluginId,
      pluginId,
      percentage: progress.toFixed(2),
    })
  }, PROGRESS_INTERVAL_MS)
  try {
    const result = await manager.installFromOnline(entry, {
      progressCallback: ({ pluginId, progress }) => pushProgress(pluginId, progress),
    })
    // Sends the value still waiting, so the window has the last progress before it gets the reply.
    if (result.success) pushProgress.flush()
    return result
  } catch (error) {
    return shortError(error, 'pluginNotUpdated')
  } finally {
    // After a failure this drops the waiting value, which would otherwise reach the window after
    // the error. After a success the flush has left nothing to drop.
    pushProgress.cancel()
  }
}
