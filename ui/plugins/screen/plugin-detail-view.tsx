/*
 * Draws the settings screen of an installed plugin and hands it what it works with as props. The
 * manifest is cloned, and the settings and plugin lists come from the stores as computed copies
 * that are created once per plugin and read while drawing, so a change of their content draws the
 * screen again. What the screen wants to change goes back through pluginAPI or updateData.
 */
import { useComputedColorScheme } from '@mantine/core'
import { compareStructural, computed } from 'mobx'
import { observer } from 'mobx-react-lite'
import { useEffect, useMemo } from 'react'
import type { PluginManifest } from '../../../bridge/plugins'
import { host } from '../../common/host'
import { useStores } from '../../common/inject'
import type { OpenRecord } from '../../common/types'
import { trackPage } from '../../common/usage'
import { DynamicPluginComponent } from './dynamic-plugin-component'
import { createPluginAPI } from './plugin-api'

/** The settings screen that comes with an installed plugin. */
export const PluginDetailView = observer(function PluginDetailView({
  selectedPlugin,
}: {
  selectedPlugin: PluginManifest
}) {
  const { pluginStore, settingStore } = useStores()
  const { pluginId, componentPath } = selectedPlugin
  const { language = 'en' } = settingStore.settings
  // Reads the scheme during the first render. Otherwise a dark system would start as light, and
  // the change of key below would mount the plugin's screen twice.
  const scheme = useComputedColorScheme('light', { getInitialValueInEffect: false })
  useEffect(() => trackPage(host, `${selectedPlugin.pluginId}-setting`), [selectedPlugin])

  // Each prop keeps its identity until its content changes, since screens list the props as dependencies of their effects.
  const pluginManifest = useMemo(() => structuredClone(selectedPlugin), [selectedPlugin])
  const { pluginAPI, updateData, pluginConfig, mainConfig, pluginList } = useMemo(
    () => ({
      pluginAPI: createPluginAPI(pluginId, host, pluginStore),
      updateData: (config: OpenRecord) => pluginStore.updatePluginConfig(pluginId, config),
      pluginConfig: copyOf(() => pluginStore.pluginConfig[pluginId] ?? {}),
      mainConfig: copyOf(() => pluginStore.mainConfig.get(pluginId)),
      pluginList: copyOf(() => pluginStore.getPluginProviders('translate', 'chat')),
    }),
    [pluginId, pluginStore],
  )

  // This return has to stay below the hooks, which React needs to run in the same order on each
  // render.
  if (selectedPlugin.isOnline || !componentPath) return null
  return (
    <DynamicPluginComponent
      key={[componentPath, language, scheme].join()}
      pluginId={pluginId}
      screenProps={{
        preload: host,
        pluginAPI,
        pluginManifest,
        pluginConfig: pluginConfig.get(),
        mainConfig: mainConfig.get(),
        pluginList: pluginList.get(),
        updateData,
        lang: language,
        locale: language,
        isDark: scheme === 'dark',
      }}
    />
  )
})

/**
 * Each run makes a new clone, and the structural comparison drops it when it equals the last one:
 * a recomputed { a: 1 } gives back the earlier object while the observer is watching.
 */
const copyOf = <Value,>(read: () => Value) =>
  computed(() => structuredClone(read()), { equals: compareStructural })
