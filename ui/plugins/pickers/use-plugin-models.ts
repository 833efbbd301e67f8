import { useEffect, useEffectEvent, useState } from 'react'
import { customEvents, useBusEvent } from '../../common/events'
import { fetchPluginModelsByExec, isInstalledPluginModel, type PluginModelOption } from '../models'

export interface PluginModelState {
  loading: boolean
  loaded: boolean
  /** Installed ones first, then by name. */
  models: PluginModelOption[]
  error: string
  hasInstalledModel: boolean
}

const NOT_LOADED: PluginModelState = {
  loading: false,
  loaded: false,
  models: [],
  error: '',
  hasInstalledModel: false,
}

/** The models of these installed plugins, by plugin id. Each is asked once, and again after any model download. */
export function usePluginModels(pluginIds: string[]): ReadonlyMap<string, PluginModelState> {
  const [states, setStates] = useState(new Map<string, PluginModelState>())
  const change = (id: string, changes: Partial<PluginModelState>) =>
    setStates((states) => new Map(states).set(id, { ...(states.get(id) ?? NOT_LOADED), ...changes }))

  async function load(id: string) {
    change(id, { loading: true, error: '' })
    const { models, error } = await fetchPluginModelsByExec(id)
    change(id, {
      loading: false,
      loaded: true,
      models: models.toSorted(installedFirst),
      error,
      hasInstalledModel: models.some(isInstalledPluginModel),
    })
  }

  const loadMissing = useEffectEvent(() => pluginIds.filter((id) => !states.has(id)).forEach(load))
  useEffect(() => loadMissing())
  useBusEvent(customEvents.modelDownloadCompleted, () => pluginIds.forEach(load))
  return states
}

const installedFirst = (a: PluginModelOption, b: PluginModelOption) =>
  Number(isInstalledPluginModel(b)) - Number(isInstalledPluginModel(a)) || a.name.localeCompare(b.name)
