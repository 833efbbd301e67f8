// Starts the plugin that makes Sivu's plugins available to other programs, and gives it callbacks for its three kinds
// of jobs.
import { readFile } from 'node:fs/promises'
import { CHAT_ABORTED } from '../../../base/plugin/chat'
import type { PluginInstance } from '../../../base/plugin/instance'
import { isRecord, textOf } from '../../../base/values'
import type { TTSGenerateRequest } from '../../../bridge/plugins'
import type { OpenRecord } from '../../../bridge/records'
import { appLogger, type RequestGroup, readEncryptedPluginConfig } from '../../host'
import type { AppWindow } from '../../platform'
import { loadConfiguredPlugin } from '../instances'
import { requireSuccess } from '../instances/results'
import { callOperation } from './operations'
import { fullError, shortError } from './replies'
import { runTtsGenerate } from './speech'

const API_SERVER_ID = 'APIServer'
const TRANSLATION_FAILED = 'translationFailed'
const CHAT_FAILED = 'chatFailed'

export const apiServerRequests: RequestGroup = ({ window }) => ({
  async 'start-api-server'() {
    // The callbacks come after the stored settings, so a setting with the same name can't replace
    // one of them. Without stored settings the spread adds nothing.
    const server = await loadConfiguredPlugin(API_SERVER_ID, {
      ...(await readEncryptedPluginConfig(API_SERVER_ID)),
      pdfTranslate,
      // Speech needs the window, which the server plugin doesn't know, so it is bound here.
      ttsGenerate: (options: OpenRecord) => ttsGenerate(window, options),
      aiChat,
    })
    return callOperation(server, 'startService')
  },
})

/**
 * Reports a plugin that doesn't load, or a translation that fails, as a reply with `success:
 * false` instead of throwing.
 */
async function pdfTranslate(options: OpenRecord) {
  const plugin = await loadNamedPlugin(options)
  if (!plugin) return { success: false, message: '翻译插件加载失败' }
  try {
    // The request's own options come last and win. With a stored size of 1 and a requested size of
    // 2, the plugin gets 2, and the stored model stays if the request names none.
    const answer = await callOperation(plugin, 'translate', {
      ...(await providerSettings(options)),
      ...options,
    })
    // This stands inside the `try`, so that an error it throws becomes a reply like one thrown by
    // the plugin.
    const result = requireSuccess(answer, TRANSLATION_FAILED)
    // A result that is no record adds nothing to the data. The signal id is set last, so it is the
    // request's even if the plugin returns another.
    return { success: true, data: { ...(isRecord(result) && result), signalId: options.signalId } }
  } catch (error) {
    return { success: false, message: shortError(error, TRANSLATION_FAILED).error.message }
  }
}

/** Returns the plugin's own entry for the provider, or else the provider's stored settings. */
async function providerSettings({ pluginId, provider }: OpenRecord): Promise<OpenRecord | undefined> {
  // A plugin without settings, or with a service list that is no array, ends up with an empty
  // list, and the provider's own settings are used.
  const { serviceList } = (await readEncryptedPluginConfig(textOf(pluginId))) ?? {}
  const services = Array.isArray(serviceList) ? serviceList.filter(isRecord) : []
  return (
    services.find((service) => service.provider === provider) ?? readEncryptedPluginConfig(textOf(provider))
  )
}

async function ttsGenerate(win: AppWindow, options: OpenRecord) {
  const plugin = await loadConfiguredPlugin(textOf(options.pluginId))
  const textPath = textOf(options.textPath)
  // Given text wins, and the file is read only without it. An empty file therefore gets the same
  // reply as a request with neither.
  const text = options.text || (textPath && (await readFile(textPath, 'utf8')))
  if (!text) return { success: false, message: 'text or textPath is required' }
  return runTtsGenerate({ plugin, win }, { ...options, text } as TTSGenerateRequest)
}

async function aiChat(options: OpenRecord) {
  const plugin = await loadNamedPlugin(options)
  if (!plugin) return { success: false, message: '聊天插件加载失败' }
  try {
    const data = requireSuccess(await callOperation(plugin, 'chat', options), CHAT_FAILED)
    // An aborted chat arrives as a result and not as an exception, so it must be sorted out before
    // the reply that reports success.
    if (data === CHAT_ABORTED) return { success: false, error: { message: 'Chat request aborted' } }
    return { success: true, data, chatId: options.signalId, contextUsed: true }
  } catch (error) {
    appLogger.error('Error in RAG chat:', { signalId: options.signalId })
    // Unlike the short form used for translations, this reply can carry a code, such as 500 for a
    // plugin that fails with `Busy`.
    return fullError(error, CHAT_FAILED)
  }
}

/**
 * Returns undefined for a plugin that doesn't load, so that each caller can answer with its own
 * message.
 */
const loadNamedPlugin = ({ pluginId }: OpenRecord): Promise<PluginInstance | undefined> =>
  loadConfiguredPlugin(textOf(pluginId)).catch((error) => {
    appLogger.error('The API server asked for a plugin that does not load:', error)
    return undefined
  })
