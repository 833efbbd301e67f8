// Reads the models of a plugin from the plugin itself.
import { firstText, isRecord, textOf } from '../../base/values'
import { host } from '../common/host'
import { instance } from '../common/texts'
import { errorTextOf } from './replies'

/**
 * The common form of the differing entries that plugins return.
 */
export interface PluginModelOption {
  id: string
  name: string
  /** In lower case. */
  status: string
  isBuiltin?: boolean
  /** The entry as the plugin returned it. */
  raw: unknown
}

/**
 * No models and no error together mean that the plugin answered but named none. An error can also
 * stand beside models, when a failed reply still carried some.
 */
export interface PluginModelFetchResult {
  models: PluginModelOption[]
  missingRequiredModels: string[]
  /** An empty text on success. */
  error: string
}

interface FetchOptions {
  locale?: string
  needAgent?: boolean
  category?: string
  methods?: readonly string[]
  /**
   * Applied before a reply is judged, so a method whose models are all filtered out counts as
   * having named none.
   */
  filterItem?(model: PluginModelOption): boolean
}

/** The methods that can return a plugin's models. A plugin needs to have only one of them. */
export const DEFAULT_PLUGIN_MODEL_METHODS = [
  'checkModelExists',
  'getModelList',
  'getModels',
  'listModels',
  'modelLists',
]

const INSTALLED_MODEL_STATUSES = new Set(['downloaded', 'installed', 'ready', 'completed'])

/** Tries the methods in order until one names a model. Never rejects. */
export async function fetchPluginModelsByExec(
  pluginId: string,
  {
    locale,
    needAgent = false,
    category,
    methods = DEFAULT_PLUGIN_MODEL_METHODS,
    filterItem,
  }: FetchOptions = {},
): Promise<PluginModelFetchResult> {
  // `||` replaces an empty locale too. Without a category the key is left out altogether.
  const options = { locale: locale || instance.language || 'en', needAgent, ...(category && { category }) }
  let lastError = ''
  let hasAnswered = false
  for (const method of methods) {
    // A rejection becomes a failed reply, so the next method is still tried.
    const reply: { success: boolean; data?: unknown; error?: unknown } = await host.plugin
      .exec(pluginId, method, options)
      .catch((error) => ({ success: false, error }))
    const { models: listed, missingRequiredModels, isList } = readModelList(reply.data)
    const models = filterItem ? listed.filter(filterItem) : listed
    if (reply.success) hasAnswered = true
    else lastError = errorTextOf(reply.error)
    // An empty list may only mean that the plugin keeps its models behind another method.
    const isFinal = reply.success && !isList
    // A success with the data `true` ends the search without models, while `{ models: [] }` lets
    // it go on. Missing required models are an answer even when no model is listed.
    if (isFinal || models.length || missingRequiredModels.length)
      return { models, missingRequiredModels, error: reply.success ? '' : lastError }
  }
  // One success is enough to drop the errors of other methods: failure, empty list, failure gives
  // an empty error.
  return { models: [], missingRequiredModels: [], error: hasAnswered ? '' : lastError }
}

/**
 * Returns null for an entry without a usable id, which `readModelList` then drops. A bare text is
 * both id and name, and counts as downloaded.
 */
export function normalizePluginModelOption(entry: unknown): PluginModelOption | null {
  if (typeof entry === 'string') {
    const id = entry.trim()
    return id ? { id, name: id, status: 'downloaded', raw: id } : null
  }
  if (!isRecord(entry)) return null
  const id = firstText(entry.id, entry.value, entry.modelId, entry.name)
  if (!id) return null
  // The flags matter only when the entry has no status text, and only a real `true` counts.
  const isPresent = entry.installed === true || entry.download === true
  return {
    id,
    name: firstText(entry.name, entry.label, entry.title, id),
    status: textOf(entry.status).toLowerCase() || (isPresent ? 'downloaded' : 'not-downloaded'),
    isBuiltin: Boolean(entry.isBuiltin),
    raw: entry,
  }
}

/**
 * Lowers the case again, because callers may pass a status that was not normalized.
 */
export const isInstalledPluginModel = ({ status }: { status?: string }) =>
  INSTALLED_MODEL_STATUSES.has(textOf(status).toLowerCase())

export const normalizeMissingRequiredModels = (value: unknown): string[] =>
  Array.isArray(value) ? value.map(textOf).filter(Boolean) : []

/** The languages that a model supports, for display. */
export function normalizePluginModelSupportLangs(raw: unknown): string | undefined {
  if (!isRecord(raw)) return undefined
  // `??` skips only null and undefined. An empty list is therefore taken: `{ languages: [], lang:
  // 'zh' }` gives undefined, not 'zh'.
  const languages = raw.supportLangs ?? raw.languages ?? raw.langs ?? raw.langLabel ?? raw.lang
  if (!Array.isArray(languages)) return textOf(languages) || undefined
  const names = languages.map((one) =>
    isRecord(one) ? firstText(one.label, one.name, one.value) : textOf(one),
  )
  return names.filter(Boolean).join(' / ') || undefined
}

export const normalizePluginModelSupportLangsTooltip = (raw: unknown): string | undefined =>
  (isRecord(raw) && firstText(raw.supportLangsTooltip, raw.support_langs_tooltip)) || undefined

/**
 * Accepts a bare list as well as a record with `models`. For anything else `models` falls back to
 * the data itself, so `isList` is false, and `fetchPluginModelsByExec` takes a successful reply of
 * that kind as final.
 */
function readModelList(data: unknown) {
  const { models = data, missingRequiredModels } = isRecord(data) ? data : ({} as Record<string, unknown>)
  return {
    isList: Array.isArray(models),
    models: (Array.isArray(models) ? models : []).flatMap((entry) => normalizePluginModelOption(entry) ?? []),
    missingRequiredModels: normalizeMissingRequiredModels(missingRequiredModels),
  }
}
