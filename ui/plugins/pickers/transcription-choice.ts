// The plugin, model and language for transcribing recordings. They are stored in one setting that all screens share.
import { clamp, orderBy } from 'es-toolkit'
import { useEffect, useState } from 'react'
import { isRecord, textOf } from '../../../base/values'
import { useStores } from '../../common/inject'
import type { TextPair } from '../../common/texts'
import { isInstalledPluginModel, type PluginModelOption } from '../models'
import { isAsrPluginService } from '../plugin-records'
import { collectPluginServiceOptions, type PluginServiceOption } from './service-options'
import { usePluginModels } from './use-plugin-models'

const SETTING = 'agentTranscriptCached'
const DEFAULT_MAX_LENGTH = 120
const MAX_MAX_LENGTH = 300

/** The options of a transcription task. */
export interface TranscriptTaskConfig {
  serviceId: string
  modelId: string
  modelValue: string
  language: string
  /** The greatest length of a segment in characters. With 0 the plugin decides. */
  maxLength: number
}

interface StoredChoice {
  serviceId: string
  modelId: string
  language: string
  autoSegment: boolean
  maxLength: number
}

export interface TranscriptionChoice extends StoredChoice {
  services: PluginServiceOption[]
  /** Always an installed plugin. */
  service: PluginServiceOption | undefined
  models: PluginModelOption[]
  model: PluginModelOption | undefined
  isLoading: boolean
  /** Changes the choice and stores it. */
  change(changes: Partial<StoredChoice>): void
  /** The reason why nothing can be transcribed now. */
  obstacle: TextPair | undefined
  /** Undefined while there is an obstacle. */
  config: TranscriptTaskConfig | undefined
}

/** For components inside `observer`. */
export function useTranscriptionChoice(): TranscriptionChoice {
  const { pluginStore, settingStore } = useStores()
  const stored = readStored(settingStore.settings[SETTING])
  const isLoadingServices = usePluginList()
  const services = collectPluginServiceOptions({ pluginStore, matcher: isAsrPluginService })
  const installed = services.filter((option) => option.installed)
  const service = installed.find(({ id }) => id === stored.serviceId) ?? installed[0]

  const state = usePluginModels(service ? [service.id] : []).get(service?.id ?? '')
  const models = state?.models ?? []
  const usable = models.filter(isInstalledPluginModel)
  const model = usable.find(({ id }) => id === stored.modelId) ?? bestOf(usable)
  const isLoading = isLoadingServices || (Boolean(service) && !state?.loaded)

  const shown = { ...stored, serviceId: service?.id ?? '', modelId: model?.id ?? '' }
  const obstacle = findObstacle({ isLoading, services, service, models, model })
  const { serviceId, modelId, language, autoSegment, maxLength } = shown
  return {
    ...shown,
    services,
    service,
    models,
    model,
    isLoading,
    obstacle,
    change: (changes) => {
      const remembered = settingStore.settings[SETTING]
      // Only the changes are stored: the model that is shown may replace one that is still loading or not installed.
      settingStore.updateSetting(SETTING, { ...(isRecord(remembered) && remembered), ...changes })
    },
    config: obstacle
      ? undefined
      : { serviceId, modelId, modelValue: modelId, language, maxLength: autoSegment ? 0 : maxLength },
  }
}

/**
 * A downloaded model recognises more than the small one that comes with a plugin, and a larger model more than a smaller
 * one.
 */
const bestOf = (models: PluginModelOption[]): PluginModelOption | undefined =>
  orderBy(models, [({ isBuiltin }) => Boolean(isBuiltin), ({ raw }) => sizeOf(raw)], ['asc', 'desc'])[0]

const sizeOf = (raw: unknown): number => (isRecord(raw) && Number(raw.size)) || 0

/** Also accepts unfinished input: an empty text and zero give 1. */
export const toMaxLength = (value: unknown): number =>
  clamp(Math.trunc(Number(value)) || 1, 1, MAX_MAX_LENGTH)

function readStored(value: unknown): StoredChoice {
  const { serviceId, modelId, language, autoSegment, maxLength } = isRecord(value) ? value : {}
  return {
    serviceId: textOf(serviceId),
    modelId: textOf(modelId),
    language: textOf(language) || 'auto',
    autoSegment: autoSegment !== false,
    maxLength: Number(maxLength) > 0 ? toMaxLength(maxLength) : DEFAULT_MAX_LENGTH,
  }
}

/** Loads the list of plugins, since those that are not installed are offered too. Returns whether it is still loading. */
function usePluginList(): boolean {
  const { pluginStore } = useStores()
  const [isLoading, setLoading] = useState(() => !pluginStore.onlinePluginList.length)
  useEffect(() => {
    if (isLoading) void pluginStore.getOnlinePluginList().finally(() => setLoading(false))
  }, [isLoading, pluginStore])
  return isLoading
}

function findObstacle({
  isLoading,
  services,
  service,
  models,
  model,
}: Pick<TranscriptionChoice, 'isLoading' | 'services' | 'service' | 'models' | 'model'>):
  | TextPair
  | undefined {
  if (isLoading) return ['sivu139', '加载中']
  if (!services.length) return ['sivu733', '暂无可用转写服务']
  if (!service) return ['sivu734', '请选择转写服务']
  if (!models.length) return ['sivu544', '暂无可用模型']
  return model ? undefined : ['sivu736', '请选择转写模型']
}
