/*
 * Connects a selection that the caller owns with the general option selector, and keeps no choice
 * of its own: a pick goes straight to `setSelectedPluginId`. What it adds is a shortcut for each
 * option, whose label and icon follow from the installation, the models and the availability.
 * Every shortcut, like the button shown when there are no options, ends in `onOpenPluginSettings`.
 */
import { Button, Stack, Text } from '@mantine/core'
import { Download, Settings } from 'lucide-react'
import { useText } from '../../common/texts'
import { showPluginSettings } from '../show-plugin-settings'
import type { PdfParsePluginSelection } from './pdf-parse-selection'
import { type PluginOptionAction, PluginOptionSelector } from './plugin-option-selector'
import type { PluginServiceOption } from './service-options'
import { usePluginModels } from './use-plugin-models'

interface PdfParsePluginSelectorProps {
  selection: PdfParsePluginSelection
  /**
   * Gets the id of the option, or nothing when the user has no plugin to choose yet.
   */
  onOpenPluginSettings?(pluginId?: string): void
}

export function PdfParsePluginSelector({
  selection,
  onOpenPluginSettings = showPluginSettings,
}: PdfParsePluginSelectorProps) {
  const t = useText()
  const options = selection.parsePluginOptions
  // Models are requested for installed plugins only.
  const modelStates = usePluginModels(options.filter(({ installed }) => installed).map(({ id }) => id))

  function shortcutOf({ id, installed }: PluginServiceOption): PluginOptionAction {
    const onClick = () => onOpenPluginSettings(id)
    const state = modelStates.get(id)
    // An unknown state or an empty list does not count as lacking. Two listed models with none
    // installed give the install shortcut; no listed models give the settings.
    const lacksModel = state !== undefined && state.models.length > 0 && !state.hasInstalledModel
    if (!installed || lacksModel)
      return { label: t('sivu118', '安装'), icon: <Download size={16} />, onClick }
    // The availability describes the selected plugin, so other options ignore it. While it is
    // undefined, nothing is reported as needing setup.
    const needsSetup = id === selection.selectedPluginId && selection.pluginAvailability?.available === false
    const label = needsSetup ? t('sivu2170', '去配置') : t('sivu2171', '插件设置')
    return { label, icon: <Settings size={16} />, onClick }
  }

  return (
    <PluginOptionSelector
      label={t('sivu2172', '选择插件')}
      placeholder={t('sivu2173', '请选择插件')}
      options={options}
      selectedOption={selection.selectedPluginOption}
      selectedManifest={selection.selectedPluginManifest}
      onSelect={({ id }) => selection.setSelectedPluginId(id)}
      getOptionAction={shortcutOf}
      emptyState={
        <Stack align="flex-start" gap="sm" p="sm">
          <Text size="sm" c="dimmed">
            {t('sivu2174', '请前往插件管理安装插件。')}
          </Text>
          <Button size="xs" onClick={() => onOpenPluginSettings()}>
            {t('sivu2175', '前往插件管理')}
          </Button>
        </Stack>
      }
    />
  )
}
