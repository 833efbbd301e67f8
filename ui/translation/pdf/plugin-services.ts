// Lists the translation services that the PDF translation plugin offers.
import { uniq } from 'es-toolkit'
import { useEffect, useState } from 'react'
import { isRecord, textOf } from '../../../base/values'
import { host } from '../../common/host'
import type { OpenRecord } from '../../common/types'
import { type PluginStore, unwrapPluginExecData } from '../../plugins'
import type { NestedServiceEntry, ServiceModel } from '../form/nested-service-selector'
import { PDF_TRANSLATE_PLUGIN_ID } from './pdf-params'

const PDF_TRANSLATE_DEFAULT_SERVICES = [
  { name: 'Google', provider: 'google' },
  { name: 'Bing', provider: 'bing' },
]

/** The models offered for providers that list none. */
const PDF_TRANSLATE_COMMON_MODELS = new Map([
  ['openai', ['gpt-4o', 'gpt-4o-mini', 'gpt-4-turbo']],
  ['zhipu', ['glm-4-plus', 'glm-4-0520', 'glm-4']],
  [
    'siliconflow',
    ['deepseek-ai/DeepSeek-V2.5', 'Qwen/Qwen2.5-72B-Instruct', 'meta-llama/Meta-Llama-3.1-70B-Instruct'],
  ],
  ['grok', ['grok-beta', 'grok-vision-beta', 'grok-2-1212']],
  ['deepseek', ['deepseek-chat', 'deepseek-reasoner', 'deepseek-coder']],
  ['gemini', ['gemini-2.0-flash-exp', 'gemini-1.5-flash', 'gemini-1.5-pro']],
  ['azureopenai', ['gpt-4o', 'gpt-4o-mini', 'gpt-4-turbo']],
  ['modelscope', ['qwen2.5-72b-instruct', 'llama3.1-70b-instruct', 'deepseek-v2.5']],
  ['xinference', ['qwen2.5-72b-instruct', 'llama-3.1-70b-instruct', 'deepseek-v2.5']],
  ['anythingllm', ['gpt-4o-mini', 'claude-3-haiku', 'llama-3.1-70b']],
  ['dify', ['gpt-4o-mini', 'claude-3-haiku', 'llama-3.1-70b']],
  ['groq', ['llama-3.1-70b-versatile', 'llama-3.1-8b-instant', 'mixtral-8x7b-32768']],
  ['openaicompatible', ['gpt-4o', 'gpt-4o-mini', 'claude-3-sonnet']],
])

export function storedPdfSettings({ pluginConfig }: Pick<PluginStore, 'pluginConfig'>): OpenRecord {
  const settings = pluginConfig[PDF_TRANSLATE_PLUGIN_ID]
  return isRecord(settings) ? settings : {}
}

/**
 * Returns undefined while the plugin's answer is pending, or when it is not installed. An empty answer counts too; only
 * when the plugin fails to answer are its stored settings used. The plugin is asked again when its manifest or
 * `agentServices` changes.
 */
export function usePdfTranslateServices(
  pluginStore: Pick<PluginStore, 'mainConfig' | 'pluginConfig'>,
  agentServices: object | undefined,
): NestedServiceEntry[] | undefined {
  const manifest = pluginStore.mainConfig.get(PDF_TRANSLATE_PLUGIN_ID)
  const stored = storedPdfSettings(pluginStore)
  const [answer, setAnswer] = useState<{ config: OpenRecord | undefined }>()
  const storedServices = JSON.stringify([stored.serviceList, stored.serviceEnabledMap])
  // biome-ignore lint/correctness/useExhaustiveDependencies: changed settings may change the plugin's answer
  useEffect(() => {
    if (!manifest || !agentServices) return
    let isCurrent = true
    void askPlugin().then((config) => isCurrent && setAnswer({ config }))
    return () => {
      isCurrent = false
    }
  }, [manifest, storedServices, agentServices])
  return manifest && answer && normalizePdfTranslateServiceList(answer.config ?? stored)
}

export function normalizePdfTranslateServiceList({
  serviceList,
  serviceEnabledMap,
}: OpenRecord): NestedServiceEntry[] {
  const listed: unknown[] = Array.isArray(serviceList) ? serviceList : []
  const services = new Map<string, NestedServiceEntry>()
  for (const item of [...PDF_TRANSLATE_DEFAULT_SERVICES, ...listed]) {
    if (!isRecord(item)) continue
    const id = textOf(item.provider)
    const own = uniq((Array.isArray(item.models) ? item.models : []).map(textOf).filter(Boolean))
    const names = own.length ? own : (PDF_TRANSLATE_COMMON_MODELS.get(id) ?? [])
    const models = names.map((name) => ({ id: name, name }))
    const isRestored = item.isRestored === true
    if (id) services.set(id, { id, iconServiceId: id, name: textOf(item.name) || id, models, isRestored })
  }
  return [...services.values()].filter(
    ({ id }) => !isRecord(serviceEnabledMap) || serviceEnabledMap[id] !== false,
  )
}

/**
 * Returns the service that was chosen for documents, or nothing if it is no longer offered: documents must not go to
 * another service. Without a choice, returns the service that was last used elsewhere, or the first one that isn't from a
 * backup. A service without models has the model "".
 */
export function resolvePdfService(
  services: NestedServiceEntry[],
  chosen: Partial<ServiceModel> | undefined,
  usedElsewhere?: Partial<ServiceModel>,
): ServiceModel | undefined {
  const find = (wanted?: Partial<ServiceModel>) => services.find(({ id }) => id === wanted?.serviceId)
  const service = chosen?.serviceId
    ? find(chosen)
    : (find(usedElsewhere) ?? services.find(({ isRestored }) => !isRestored))
  const modelId = chosen?.modelId || usedElsewhere?.modelId
  const model = service?.models.find(({ id }) => id === modelId) ?? service?.models[0]
  return service && { serviceId: service.id, modelId: model?.id ?? '' }
}

async function askPlugin(): Promise<OpenRecord | undefined> {
  try {
    const reply = await host.plugin.exec(PDF_TRANSLATE_PLUGIN_ID, 'getServiceConfig', {})
    const config = reply.success && unwrapPluginExecData(reply)
    return isRecord(config) ? config : undefined
  } catch (error) {
    console.warn('The PDF translation plugin did not list its services:', error)
    return undefined
  }
}
