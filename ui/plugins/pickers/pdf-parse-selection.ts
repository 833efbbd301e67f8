// The selected plugin for converting PDFs to Markdown, and whether that plugin can work.
import { useEffect, useState } from 'react'
import { isRecord, textOf } from '../../../base/values'
import type { PluginManifest } from '../../../bridge/plugins'
import { customEvents, useBusEvent } from '../../common/events'
import { host } from '../../common/host'
import { storeMessage } from '../../common/texts'
import { errorTextOf } from '../replies'
import {
  collectPdfParsePluginOptions,
  type PluginRegistry,
  type PluginServiceOption,
} from './service-options'

export interface PluginAvailability {
  available: boolean
  action: string
  message: string
}

export interface PdfParsePluginSelection {
  parsePluginOptions: PluginServiceOption[]
  /** Empty when there is no option. */
  selectedPluginId: string
  setSelectedPluginId(id: string): void
  selectedPluginOption: PluginServiceOption | undefined
  selectedPluginManifest: PluginManifest | undefined
  selectedPluginInstalled: boolean
  availabilityLoading: boolean
  pluginAvailability: PluginAvailability | undefined
  /** Whether a job can be started with the selected plugin. */
  isReady: boolean
}

/** For components inside `observer`. */
export function usePdfParsePluginSelection(pluginStore: PluginRegistry): PdfParsePluginSelection {
  const options = collectPdfParsePluginOptions(pluginStore)
  const [chosenId, setSelectedPluginId] = useState('')
  // Installed options come first, so the fallback is an installed one whenever there is any.
  const selected = options.find(({ id }) => id === chosenId) ?? options[0]
  if (selected?.installed && selected.id !== chosenId) setSelectedPluginId(selected.id)
  const isInstalled = selected?.installed ?? false
  const availability = useAvailability(selected?.installed ? selected.id : undefined)
  return {
    parsePluginOptions: options,
    selectedPluginId: selected?.id ?? '',
    setSelectedPluginId,
    selectedPluginOption: selected,
    selectedPluginManifest: selected?.manifest,
    selectedPluginInstalled: isInstalled,
    availabilityLoading: isInstalled && !availability,
    pluginAvailability: availability,
    isReady: availability?.available ?? false,
  }
}

/** Returns undefined while the plugin is being asked. It is asked again after a change of its settings. */
function useAvailability(pluginId: string | undefined): PluginAvailability | undefined {
  const [availability, setAvailability] = useState<PluginAvailability & { pluginId: string }>()
  const [configChanges, setConfigChanges] = useState(0)
  useBusEvent(customEvents.updatePluginConfig, (changedId) => {
    if (changedId === pluginId) setConfigChanges((count) => count + 1)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: changed settings may change the plugin's answer
  useEffect(() => {
    if (!pluginId) return
    let isCurrent = true
    void checkAvailability(pluginId).then((answer) => isCurrent && setAvailability({ ...answer, pluginId }))
    return () => {
      isCurrent = false
      setAvailability(undefined)
    }
  }, [pluginId, configChanges])
  return availability?.pluginId === pluginId ? availability : undefined
}

async function checkAvailability(pluginId: string): Promise<PluginAvailability> {
  const reply = await host.plugin
    .exec(pluginId, 'checkAvailability', { needAgent: false })
    .catch((error: unknown) => ({ success: false as const, error }))
  if (!reply.success) {
    const message =
      errorTextOf(reply.error) || storeMessage('sivu2169', '插件未通过可用性检查，请先完成插件配置。')
    return { available: false, action: 'configure', message }
  }
  const data = isRecord(reply.data) ? reply.data : {}
  return {
    available: data.available !== false,
    action: textOf(data.action) || 'none',
    message: textOf(data.message),
  }
}
