// Requests that are forwarded to a plugin's instance.
import type { PluginInstance } from '../../../base/plugin/instance'
import { isRecord } from '../../../base/values'
import type { IpcResult, OpenRecord } from '../../../bridge/records'
import { encode } from '../../../bridge/wire/encoding'
import { type Handlers, redactSecrets, resolveProxyAgent } from '../../host'
import { callPluginInstances, getPluginInstances, loadConfiguredPlugin } from '../instances'
import { getPluginManager } from '../manager'
import { callOperation } from './operations'
import { fullError, shortError } from './replies'

export const instanceRequests = {
  'plugin.loadPlugin': async (pluginId, configuration) => {
    try {
      await loadConfiguredPlugin(pluginId, configuration ?? undefined)
      return { success: true }
    } catch (error) {
      return shortError(error, 'pluginNotLoaded')
    }
  },
  'plugin.exec': exec,
  'plugin.getPluginModels': async (pluginId) => {
    try {
      return { success: true, data: await callOperation(await loadConfiguredPlugin(pluginId), 'modelLists') }
    } catch (error) {
      return fullError(error, 'modelListFailed')
    }
  },
  'plugin.startPluginService': async (pluginId) => {
    try {
      return await callOperation(await loadConfiguredPlugin(pluginId), 'startService')
    } catch (error) {
      return fullError(error, 'serviceNotStarted')
    }
  },
  'plugin.stopPluginService': async (pluginId) => {
    try {
      // A failure of any instance is reported, because that instance may be the one whose service is running.
      const instances = await getPluginInstances(pluginId)
      await Promise.all(instances.map((instance) => callOperation(instance, 'stopService')))
      return { success: true, data: '服务停止成功' }
    } catch (error) {
      return fullError(error, 'serviceNotStopped')
    }
  },
  'plugin.checkServiceStart': checkService,
} satisfies Handlers

async function exec(pluginId: string, method: string, given?: OpenRecord | string): Promise<IpcResult> {
  try {
    const data = await executePluginMethod(pluginId, method, given)
    // Data that can't be sent over the bridge must throw here, where it still becomes the error of this request.
    encode(data)
    return { success: true, data }
  } catch (error) {
    return shortError(error, 'pluginFailed')
  }
}

/** Calls an operation and adds the proxy agent to its options, unless they contain `needAgent: false`. */
export async function executePluginMethod(
  pluginId: string,
  method: string,
  given?: OpenRecord | string,
): Promise<unknown> {
  const { needAgent = true, ...options } = parseOptions(given)
  console.log('[plugin:exec][request]', pluginId, method, JSON.stringify(redactSecrets(options)))
  const call = async (instance: PluginInstance) => {
    const agent = needAgent ? await resolveProxyAgent() : undefined
    return callOperation(instance, method, { ...options, ...(agent && { agent, httpAgent: agent }) })
  }
  return method.startsWith('cancel')
    ? callPluginInstances(pluginId, call)
    : call(await loadConfiguredPlugin(pluginId))
}

function parseOptions(given: OpenRecord | string | undefined): OpenRecord {
  let options: unknown = given
  try {
    if (typeof given === 'string') options = JSON.parse(given || '{}')
  } catch {
    // The parser's own message is dropped because it quotes the text, which may contain a key.
    throw new Error('The options are not valid JSON')
  }
  return isRecord(options) ? options : {}
}

/** Asks the instance that started the service, even if it has been replaced, because only that one knows its state. */
async function checkService(pluginId: string): Promise<unknown> {
  const instance =
    getPluginManager()?.instances.withStartedService(pluginId) ?? (await loadConfiguredPlugin(pluginId))
  return callOperation(instance, 'checkService')
}
