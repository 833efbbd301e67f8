// Lists the plugins and AI services that can translate texts, and resolves which of them is chosen.

import type { PluginManifest } from '../../../bridge/plugins'
import { type AgentService, pickPreferredServiceModel } from '../../common/ai-services'
import { compareNames } from '../../common/name-order'
import type { SettingsRecord } from '../../common/types'
import {
  getPluginCategories,
  getPluginId,
  getPluginTitle,
  type PluginStore,
  resolvePluginIconUrl,
} from '../../plugins'
import { readLastChoice } from '../form/last-choice'
import type { NestedServiceEntry, ServiceModel } from '../form/nested-service-selector'
import { toServiceEntry } from '../form/service-entry'
import { PDF_TRANSLATE_PLUGIN_ID } from '../pdf/pdf-params'

const PLUGIN_MODEL = 'default'

export interface SourceChoice {
  kind: 'plugin' | 'service'
  id: string
  modelId: string
}

export interface Sources {
  /** Sorted by name. */
  plugins: NestedServiceEntry[]
  services: AgentService[]
}

export function listPluginSources(
  store: Pick<PluginStore, 'mainConfig' | 'isDisabled'>,
  language: string,
): NestedServiceEntry[] {
  return [...store.mainConfig.values()]
    .filter(isTranslationPlugin)
    .map((manifest) => ({
      id: getPluginId(manifest),
      name: getPluginTitle(manifest, language),
      detail: getPluginId(manifest),
      iconUrl: resolvePluginIconUrl(manifest),
      models: [{ id: PLUGIN_MODEL, name: PLUGIN_MODEL }],
    }))
    .filter(({ id }) => id && id !== PDF_TRANSLATE_PLUGIN_ID && !store.isDisabled(id))
    .sort(byName)
}

/**
 * Returns the user's choice, or else the source of the last translation. If that source is no longer available, nothing
 * is returned: a text meant for one service must not go to another. Without any earlier choice the first source is
 * used.
 */
export function resolveSource(
  { plugins, services }: Sources,
  picked: SourceChoice | undefined,
  settings: SettingsRecord,
): SourceChoice | undefined {
  const plugin = (id: string | undefined): SourceChoice | undefined =>
    id && plugins.some((one) => one.id === id) ? { kind: 'plugin', id, modelId: PLUGIN_MODEL } : undefined
  const service = (id?: string, modelId?: string): SourceChoice | undefined => {
    const preferred = pickPreferredServiceModel(services, id, modelId)
    return preferred ? { kind: 'service', id: preferred.service.id, modelId: preferred.model.id } : undefined
  }
  if (picked) return picked.kind === 'plugin' ? plugin(picked.id) : service(picked.id, picked.modelId)

  const { cached, agentCached } = readLastChoice(settings)
  const lastPluginId = cached.providerType === 'plugin' ? cached.pluginId || cached.translatePluginId : ''
  if (lastPluginId) return plugin(lastPluginId)
  if (agentCached.serviceId) return service(agentCached.serviceId, agentCached.modelId || cached.modelName)
  return service() ?? plugin(plugins[0]?.id)
}

// A plugin and a service may have the same id, so the ids in the menu begin with their kind.

export const toMenuEntries = ({ plugins, services }: Sources): NestedServiceEntry[] =>
  [
    ...plugins.map((plugin) => ({ ...plugin, id: `plugin:${plugin.id}` })),
    ...services.map((service) => ({ ...toServiceEntry(service), id: `service:${service.id}` })),
  ].sort(byName)

export const toMenuChoice = ({ kind, id, modelId }: SourceChoice): ServiceModel => ({
  serviceId: `${kind}:${id}`,
  modelId,
})

export const fromMenuChoice = ({ serviceId, modelId }: ServiceModel): SourceChoice => ({
  kind: serviceId.startsWith('plugin:') ? 'plugin' : 'service',
  id: serviceId.slice(serviceId.indexOf(':') + 1),
  modelId,
})

function isTranslationPlugin(manifest: PluginManifest): boolean {
  const features = manifest.features ?? []
  const categories = getPluginCategories({ category: [manifest.category, manifest.categoryName].join(',') })
  return (
    categories.includes('translation') ||
    features.includes('translatePlugin') ||
    (features.includes('translate') && !features.includes('AImodel'))
  )
}

const byName = (a: NestedServiceEntry, b: NestedServiceEntry) => compareNames(a.name, b.name)
