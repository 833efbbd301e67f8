/*
 * Switches between the list of plugins and the screen of one, and loads the plugins anew on mount.
 * The store's listed and installed plugins are merged into entries, and a selection held here
 * picks one by id. That choice is a wish: it leads to a screen only when the plugin is installed
 * and has one, and otherwise marks a card in the list. Filter and selection live here because the
 * list is unmounted while a screen is open.
 */
import { compareStructural, computed } from 'mobx'
import { observer } from 'mobx-react-lite'
import { useCallback, useEffect, useMemo, useState } from 'react'
import { customEvents, useBusEvent } from '../../common/events'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import { focusInnerView, type InnerViewProps, LoadFailure, Page, toast, useInnerPath } from '../../kit'
import { getPluginTitle, pluginDetailPage } from '../../plugins'
import { ALL_CATEGORY, buildEntries, type PluginEntry, type PluginFilter } from './plugin-entries'
import { PluginList } from './plugin-list'
import css from './plugins.module.css'

interface PluginManagementProps extends InnerViewProps {
  /** The plugin to open. One that has no screen yet is shown in the list, and opens once it is installed. */
  aiPluginId?: string
}

interface Selection {
  /**
   * Kept when the user goes back to the list, so that the card of the plugin just left can take
   * the focus.
   */
  pluginId?: string
  view: 'list' | 'detail'
}

/** The plugin page: all plugins as cards, or the screen of one of them. */
export const PluginManagement = observer(function PluginManagement({
  aiPluginId,
  onPathChange,
  resetSignal,
}: PluginManagementProps) {
  const t = useText()
  const { pluginStore, settingStore } = useStores()
  const { language = 'en' } = settingStore.settings
  const { isLoaded, failure, refresh } = useRefreshedPlugins()
  const [filter, setFilter] = useState<PluginFilter>({ search: '', category: ALL_CATEGORY })
  const [selection, setSelection] = useState<Selection>({ pluginId: aiPluginId, view: 'detail' })
  // Stays the same function across renders, so the open screen does not get a new onBack each
  // time.
  const showList = useCallback(() => setSelection((selection) => ({ ...selection, view: 'list' })), [])
  // Updates are started without waiting for them, so their failures arrive here as events, also
  // while a screen is open.
  useBusEvent(customEvents.pluginUpdateFailed, ({ error }) => toast.error(t('sivu1059', '更新失败'), error))

  // Remembers the props that were last handled, so that a change is noticed during rendering,
  // before the old selection is shown. Setting it in the same step ends the repetition; without
  // it, each render would find the same difference again.
  const [seen, setSeen] = useState({ aiPluginId, resetSignal })
  if (seen.aiPluginId !== aiPluginId || seen.resetSignal !== resetSignal) {
    setSeen({ aiPluginId, resetSignal })
    // A new plugin id selects that plugin. If only the signal changed, the id is dropped, which
    // leads back to the list.
    setSelection({ pluginId: seen.aiPluginId === aiPluginId ? undefined : aiPluginId, view: 'detail' })
  }

  // A refresh without changes keeps the old records, so that an open plugin screen does not get new ones.
  const entries = useMemo(
    () =>
      computed(() => buildEntries(pluginStore.onlinePluginList, pluginStore.mainConfig), {
        equals: compareStructural,
      }),
    [pluginStore],
  ).get()
  const selected = entries.find(({ pluginId }) => pluginId === selection.pluginId)
  // Drops a selection whose plugin is gone. Before loading has finished, a missing entry proves
  // nothing, so the wish is kept. The new selection has no id, so this does not repeat.
  if (isLoaded && selection.pluginId && !selected) setSelection({ view: 'list' })

  if (failure) return <LoadFailure error={failure} onRetry={refresh} />
  // An offer from the list may name a component path without being installed, hence the separate
  // test for isOnline.
  if (selection.view === 'detail' && selected?.componentPath && !selected.isOnline) {
    const title = getPluginTitle(selected, language)
    return (
      <PluginScreen
        key={selected.pluginId}
        plugin={selected}
        title={title}
        onBack={showList}
        onPathChange={onPathChange}
      />
    )
  }
  return (
    <PluginList
      entries={entries}
      isLoaded={isLoaded}
      language={language}
      filter={filter}
      onChangeFilter={setFilter}
      selectedId={selection.pluginId}
      onSelect={(pluginId) => setSelection({ pluginId, view: 'detail' })}
    />
  )
})

/** Loads the plugins again, including the installed ones, since the host may have installed a forced update by itself. */
function useRefreshedPlugins() {
  const { pluginStore } = useStores()
  const [state, setState] = useState<{ isLoaded: boolean; failure?: Error }>({ isLoaded: false })
  const refresh = useCallback(() => {
    // Replaces the whole state, which also removes an earlier failure, so a retry leaves the error
    // page at once.
    setState({ isLoaded: false })
    pluginStore.initData().then(
      () => setState({ isLoaded: true }),
      (failure) => setState({ isLoaded: false, failure }),
    )
  }, [pluginStore])
  // Refresh can serve as the effect itself because it returns nothing that React would take for a
  // cleanup.
  useEffect(refresh, [refresh])
  return { ...state, refresh }
}

interface PluginScreenProps extends Pick<InnerViewProps, 'onPathChange'> {
  plugin: PluginEntry
  title: string
  onBack(): void
}

function PluginScreen({ plugin, title, onBack, onPathChange }: PluginScreenProps) {
  useInnerPath(title, onBack, onPathChange)
  // The negative tabIndex lets code focus the section without adding it to the tab order.
  return (
    <section ref={focusInnerView} className={css.detail} aria-label={title} tabIndex={-1} data-view>
      <Page code={pluginDetailPage} selectedPlugin={plugin} />
    </section>
  )
}
