/*
 * Shows the list of presets or the editor for one of them, once the plugin store has loaded them.
 * The presets live in the store, whose changes redraw this observer, while the view and the tag
 * filter are local state. Saving and deleting each derive a changed library from the store's
 * current one and hand it back to the store.
 */
import { observer } from 'mobx-react-lite'
import { useCallback, useEffect, useState } from 'react'
import type { AgentPreset } from '../../../bridge/ai'
import { useStores } from '../../common/inject'
import type { InnerViewProps } from '../../kit'
import { LoadFailure, LoadingLines } from '../../kit'
import { PresetEditor } from './preset-editor'
import { withoutPreset, withPreset } from './preset-library'
import { PresetList } from './preset-list'

interface SettingAgentProps extends Partial<Pick<InnerViewProps, 'onPathChange' | 'resetSignal'>> {
  /** The id of the chosen preset. */
  initialAgent?: string
  /** Called with the chosen preset. Without this function presets can't be chosen, only edited. */
  onSelectAgent?(preset: AgentPreset): void
}

/** Without a preset, the editor creates a new one. */
type View = { name: 'list'; edited?: AgentPreset } | { name: 'editor'; preset?: AgentPreset }

/** The page with the prompts that can precede a chat: curated ones and the user's own. */
export const SettingAgent = observer(function SettingAgent({
  initialAgent,
  onSelectAgent,
  onPathChange,
  resetSignal,
}: SettingAgentProps) {
  const { pluginStore } = useStores()
  const [view, setView] = useState<View>({ name: 'list' })
  // Kept here and not in the list, so that the filter survives a visit to the editor.
  const [tag, setTag] = useState('')
  const [failure, setFailure] = useState<Error>()
  const [seenSignal, setSeenSignal] = useState(resetSignal)
  // Leaving the editor passes its preset on as `edited`. If the list is already shown, the same
  // object is returned, so nothing is redrawn and `edited` is kept.
  const showList = useCallback(
    () => setView((view) => (view.name === 'editor' ? { name: 'list', edited: view.preset } : view)),
    [],
  )
  // Compares during rendering, so React starts over with the list before it draws the editor
  // again. The new signal must be stored, or this would repeat without end. The first signal is
  // the initial state and resets nothing.
  if (seenSignal !== resetSignal) {
    setSeenSignal(resetSignal)
    showList()
  }

  // Also serves as the retry, so it first removes the old failure.
  const load = useCallback(() => {
    setFailure(undefined)
    pluginStore.loadPresets().catch(setFailure)
  }, [pluginStore])
  useEffect(load, [load])

  // Must come before the loading check, which would otherwise hide a failed load behind the
  // loading lines.
  if (failure) return <LoadFailure error={failure} onRetry={load} />
  if (!pluginStore.arePresetsLoaded) return <LoadingLines />
  if (view.name === 'editor') {
    return (
      <PresetEditor
        preset={view.preset}
        library={pluginStore.aiAgentConfig}
        onSave={(preset) => {
          pluginStore.setAiAgentConfig(withPreset(pluginStore.aiAgentConfig, preset))
          setView({ name: 'list', edited: preset })
        }}
        onBack={showList}
        onPathChange={onPathChange}
      />
    )
  }
  return (
    <PresetList
      presets={pluginStore.presets}
      chosenId={initialAgent}
      editedId={view.edited?.id}
      tag={tag}
      onChangeTag={setTag}
      onSelect={onSelectAgent}
      onEdit={(preset) => setView({ name: 'editor', preset })}
      onCreate={() => setView({ name: 'editor' })}
      onDelete={(preset) => pluginStore.setAiAgentConfig(withoutPreset(pluginStore.aiAgentConfig, preset))}
    />
  )
})
