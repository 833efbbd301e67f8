// Gives the rest of the host access to the instances of plugins.
import { omit } from 'es-toolkit'
import { CodedError } from '../../../base/errors/coded-error'
import type { PluginInstance } from '../../../base/plugin/instance'
import type { OpenRecord } from '../../../bridge/records'
import { readEncryptedPluginConfig, resolveProxyAgent } from '../../host'
import { getPluginManager } from '../manager'

/** Plugin id → the JSON of the stored settings with which its instance was last made. */
const pluginInstanceCache = new Map<string, string>()

/**
 * Returns the plugin's instance. A new one is made when its stored settings have changed, and for every call with a
 * `configuration` of its own. Its events go to the main window.
 */
export async function loadConfiguredPlugin(
  pluginId: string,
  configuration?: OpenRecord,
): Promise<PluginInstance> {
  const manager = getPluginManager()
  if (!manager) throw new CodedError('pluginNotInstalled', {}, { message: `Plugin ${pluginId} not found` })
  const section = configuration ?? (await readEncryptedPluginConfig(pluginId)) ?? {}
  const force = configuration !== undefined || noteSettings(pluginId, section)
  const httpAgent = await resolveProxyAgent()
  // A stored proxy would count whenever the user has set none.
  const options = omit(section, ['httpAgent'])
  return manager.getPluginInstance(pluginId, { ...options, ...(httpAgent && { httpAgent }) }, force)
}

/** Returns true when the settings have changed since the last call. */
function noteSettings(pluginId: string, section: OpenRecord): boolean {
  const json = JSON.stringify(section)
  const hasChanged = pluginInstanceCache.get(pluginId) !== json
  pluginInstanceCache.set(pluginId, json)
  return hasChanged
}

/**
 * For stopping and cancelling: returns the current instance and the replaced ones that still run a call or a service.
 * It loads the plugin only when there is none, since new settings that fail to load must not prevent a stop.
 */
export async function getPluginInstances(pluginId: string): Promise<PluginInstance[]> {
  const live = getPluginManager()?.instances.all(pluginId) ?? []
  return live.length ? live : [await loadConfiguredPlugin(pluginId)]
}

/**
 * Runs the call on all instances of `getPluginInstances` in parallel. Returns the first result that isn't false or
 * undefined; without one it throws the first error, or returns the current instance's result.
 */
export async function callPluginInstances(
  pluginId: string,
  call: (instance: PluginInstance) => unknown,
): Promise<unknown> {
  const instances = await getPluginInstances(pluginId)
  const outcomes = await Promise.allSettled(instances.map(async (instance) => call(instance)))
  const results = outcomes.flatMap((outcome) => (outcome.status === 'fulfilled' ? [outcome.value] : []))
  const accepted = results.find((result) => result !== false && result !== undefined)
  if (accepted !== undefined) return accepted
  const failure = outcomes.find((outcome) => outcome.status === 'rejected')
  if (failure) throw failure.reason
  return results[0]
}

/** For a job of any kind: asks all instances in each of the ways in which plugins are asked to cancel one. */
export const cancelPluginJob = (pluginId: string, id: string): Promise<unknown> =>
  callPluginInstances(pluginId, (plugin) =>
    Promise.all([plugin.cancelRequest?.(id), plugin.cancelProcess?.(id), plugin.cancel?.({ uuid: id })]),
  )
