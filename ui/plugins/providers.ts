// What an installed plugin's manifest says about its provider and models.
import { isRecord } from '../../base/values'
import type { PluginManifest } from '../../bridge/plugins'
import type { OpenRecord } from '../common/types'
import { getPluginLabel } from './plugin-records'

export interface ProviderModel {
  label: string
  value: string
  type?: string
  maxTokens?: number
  key?: string
}

export interface ProviderModelGroup {
  provider: { label: string; value: string }
  models: ProviderModel[]
}

interface ModelQuery {
  feature?: string
  modelType?: string
  /** The models that the user added, by provider. They count only when a feature is asked for. */
  addedModels: OpenRecord
}

export function providerGroupOf(
  manifest: PluginManifest,
  { feature, modelType, addedModels }: ModelQuery,
): ProviderModelGroup {
  const provider = manifest.provider ?? { label: getPluginLabel(manifest), value: manifest.pluginId }
  const models = [...modelsIn(feature && addedModels[provider.value]), ...modelsIn(manifest.models)].filter(
    ({ type }) => !modelType || type === modelType,
  )
  const needsDefault = feature ? models.length === 0 : !manifest.models
  return { provider, models: needsDefault ? [{ label: provider.label, value: 'default' }] : models }
}

/**
 * Follows the keys into the manifest; in a list a key names the element with that `key` or `value`. After a key that
 * finds nothing, the next one starts at the manifest again: a model without limits gets those of its plugin.
 */
export function fieldAt(manifest: PluginManifest, path: string[]): unknown {
  return path.reduce<unknown>((current, key) => {
    if (!current) return manifest[key]
    if (Array.isArray(current)) return current.find((item) => item?.key === key || item?.value === key)
    return isRecord(current) ? current[key] : current
  }, undefined)
}

const modelsIn = (list: unknown): ProviderModel[] => (Array.isArray(list) ? list.filter(Boolean) : [])
