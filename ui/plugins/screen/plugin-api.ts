// `pluginAPI`: the functions that a plugin's screen can call, bound to that plugin.
import { messageOf } from '../../../base/values'
import type { PushMessage } from '../../../bridge/records'
import type { Sivu } from '../../common/host'
import type { OpenRecord } from '../../common/types'
import type { PluginStore } from '../plugin-store'
import { createFileAPI } from './file-api'

type ConfigStore = Pick<PluginStore, 'readPluginConfig' | 'mergePluginConfig'>

export type PluginAPI = ReturnType<typeof createPluginAPI>

/**
 * The API has no state. The bridge keeps the listeners by name, and they stay after the screen has closed unless it
 * removes them.
 */
export function createPluginAPI(pluginId: string, host: Sivu, store: ConfigStore) {
  const listenerName = (name?: string) => `PluginAPI:${pluginId}:${name?.trim() || 'default'}`
  const offEvent = (name?: string) => {
    host.removePluginHandler(listenerName(name))
    return { success: true }
  }
  return {
    plugin: {
      exec: (method: string, args?: OpenRecord | string) =>
        host.plugin.exec(pluginId, method, args).catch((error) => ({
          success: false,
          error: { message: messageOf(error) || 'Plugin exec failed' },
        })),
      loadPlugin: (argument?: OpenRecord) => host.plugin.loadPlugin(pluginId, argument),
      getConfig: () =>
        store.readPluginConfig(pluginId).then((data) => ({ success: true, data }), configFailure),
      setConfig: (changes: OpenRecord) => store.mergePluginConfig(pluginId, changes).catch(configFailure),
      onEvent(callback: (message: PushMessage) => void, name?: string) {
        host.handlePluginEvent(pluginId, (_event, message) => callback(message), listenerName(name))
        return { success: true, remove: () => offEvent(name) }
      },
      offEvent,
    },
    file: createFileAPI(host),
    app: host.app,
    setting: host.setting,
  }
}

const configFailure = (error: unknown) => ({ success: false, error: { message: messageOf(error) } })
