// Reads the provider and the models from the manifest of an installed plugin.
import { isRecord } from '../../base/values'
import type { PluginManifest } from '../../bridge/plugins'
import type { OpenRecord } from '../common/types'
import { getPluginLabel } from './plugin-records'

interface ProviderModel {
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
  /** Models that the user has added, by provider. They are included only if a feature is given. */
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
 * Follows the keys of `path` into the manifest. In a list, a key names the element with that `key` or `value`. If a key finds
 * nothing, the next key starts at the manifest again, so that a model without limits gets those of its plugin.
 */
export function fieldAt(manifest: PluginManifest, path: string[]): unknown {
  return path.reduce<unknown>((current, key) => {
    if (!current) return manifest[key]
    if (Array.isArray(current)) return current.find((item) => item?.key === key || item?.value === key)
    return isRecord(current) ? current[key] : current
  }, undefined)
}

const modelsIn = (list: unknown): ProviderModel[] => (Array.isArray(list) ? list.filter(Boolean) : [])
