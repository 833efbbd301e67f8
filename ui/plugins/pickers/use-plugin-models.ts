import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { customEvents, useBusEvent } from '../../common/events'
import { compareNames } from '../../common/name-order'
import { currentLanguage, useText } from '../../common/texts'
import { fetchPluginModelsByExec, isInstalledPluginModel, type PluginModelOption } from '../models'

export interface PluginModelState {
  loading: boolean
  loaded: boolean
  /** Sorted by name, installed models first. */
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

/**
 * Loads the models of these installed plugins and returns them by plugin id. They are loaded again after any model download
 * and when the interface language changes, since plugins name their models themselves.
 */
export function usePluginModels(pluginIds: string[]): ReadonlyMap<string, PluginModelState> {
  useText() // Redraws the component when the language changes.
  const [states, setStates] = useState(new Map<string, PluginModelState>())
  const languages = useRef(new Map<string, string>())
  const change = (id: string, changes: Partial<PluginModelState>) =>
    setStates((states) => new Map(states).set(id, { ...(states.get(id) ?? NOT_LOADED), ...changes }))

  async function load(id: string) {
    const language = currentLanguage()
    languages.current.set(id, language)
    change(id, { loading: true, error: '' })
    const { models, error } = await fetchPluginModelsByExec(id)
    if (languages.current.get(id) !== language) return
    change(id, {
      loading: false,
      loaded: true,
      models: models.toSorted(installedFirst),
      error,
      hasInstalledModel: models.some(isInstalledPluginModel),
    })
  }

  const loadMissing = useEffectEvent(() =>
    pluginIds.filter((id) => languages.current.get(id) !== currentLanguage()).forEach(load),
  )
  useEffect(() => loadMissing())
  useBusEvent(customEvents.modelDownloadCompleted, () => pluginIds.forEach(load))
  return states
}

const installedFirst = (a: PluginModelOption, b: PluginModelOption) =>
  Number(isInstalledPluginModel(b)) - Number(isInstalledPluginModel(a)) || compareNames(a.name, b.name)
