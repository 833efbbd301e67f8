/*
 * Renders the form that gives one speaker a speech plugin, a model, a voice and a speed. The
 * fields keep no copy of these settings: they read them from the speaker store under the speaker's
 * key and send changes back through choose, naming just the properties that change. The plugin
 * comes first, since it decides whether a model field and the button for custom voices appear.
 * Without a plugin, the voice and speed fields are absent. The only local state is whether the two
 * dialogs for custom voices are open.
 */
import { Button, Slider } from '@mantine/core'
import { Download, UserRound } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useId, useState } from 'react'
import { useText } from '../../common/texts'
import {
  PluginOptionSelector,
  pluginSupportsCloneVoice,
  pluginSupportsTTSModels,
  showPluginSettings,
} from '../../plugins'
import type { SpeakerStore } from '../speaker-store'
import type { SpeakerKey } from '../speakers'
import { AddVoiceDialog } from './adding/add-voice-dialog'
import { VOICE_DESIGN_PLUGIN_ID } from './adding/voice-draft'
import { ManageVoicesDialog } from './managing/manage-voices-dialog'
import { PluginModelSelectField } from './plugin-model-select-field'
import { buildVoiceCloneAssetValue, getVoiceCloneAssetIdFromValue } from './voice-assets'
import css from './voice-config.module.css'
import { VoicePicker } from './voice-picker'

interface VoiceConfigProps {
  speakers: SpeakerStore
  speakerKey: SpeakerKey
  /** The text that English voices read in a preview. */
  previewText: string
  /**
   * Also names the section for screen readers. Without it the whole header is left out, including
   * the plugin's name.
   */
  title?: string
  /**
   * Sits inside the header, so it appears only together with a title.
   */
  titleAction?: ReactNode
}

/** Sets the plugin, model, voice and speed of one speaker. */
export const VoiceConfig = observer(function VoiceConfig(props: VoiceConfigProps) {
  const { speakers, speakerKey, title, titleAction } = props
  const t = useText()
  // While this is undefined, the header shows a hint to choose a plugin. Choosing one below also
  // clears modelId, because a model id belongs to the list of a single plugin.
  const plugin = speakers.pluginOf(speakerKey)
  const needsModel = pluginSupportsTTSModels(plugin?.manifest)
  const pluginLabel = t('sivu1304', '语音合成插件')
  return (
    <section className={css.fields} aria-label={title}>
      {title && (
        <header>
          <UserRound size={16} />
          <h3>{title}</h3>
          <small>{plugin?.label ?? t('sivu1305', '选择语音合成插件')}</small>
          {titleAction}
        </header>
      )}
      <div className={needsModel ? undefined : css.wide}>
        <div className={css.label}>{pluginLabel}</div>
        <PluginOptionSelector
          placeholder={pluginLabel}
          options={speakers.plugins}
          selectedOption={plugin}
          onSelect={({ id }) => speakers.choose(speakerKey, { pluginId: id, modelId: '' })}
          getOptionAction={({ id, installed }) =>
            installed
              ? undefined
              : {
                  label: t('sivu118', '安装'),
                  icon: <Download size={14} />,
                  // Plugins that aren't installed stay in the list and get a button that leads to
                  // their settings.
                  onClick: () => showPluginSettings(id),
                }
          }
        />
      </div>
      {needsModel && <ModelField speakers={speakers} speakerKey={speakerKey} />}
      {plugin && <VoiceField {...props} />}
      {plugin && <SpeedField speakers={speakers} speakerKey={speakerKey} />}
    </section>
  )
})

/**
 * The fields get the store and the key instead of finished values, so that each one reads its
 * setting inside its own observer and mobx tracks the read there.
 */
type FieldProps = Pick<VoiceConfigProps, 'speakers' | 'speakerKey'>

const ModelField = observer(function ModelField({ speakers, speakerKey }: FieldProps) {
  const { pluginId, modelId } = speakers.configs[speakerKey]
  return (
    <PluginModelSelectField
      list={speakers.models.get(pluginId)}
      value={modelId}
      onChange={(id) => speakers.choose(speakerKey, { modelId: id })}
      onInstall={() => showPluginSettings(pluginId)}
    />
  )
})

const VoiceField = observer(function VoiceField({ speakers, speakerKey, previewText }: VoiceConfigProps) {
  const t = useText()
  const labelId = useId()
  const { voice } = speakers.configs[speakerKey]
  // The selected voice is looked up in this same array, because VoicePicker finds the chosen row
  // by identity. A stored voice that the array lacks gives undefined, and the picker then shows
  // its placeholder.
  const voices = speakers.voicesOf(speakerKey)
  const canClone = pluginSupportsCloneVoice(speakers.pluginOf(speakerKey)?.manifest)
  return (
    <div>
      <div className={css.label}>
        <span id={labelId}>{t('sivu717', '声音')}</span>
        {canClone && <CustomVoiceButton speakers={speakers} speakerKey={speakerKey} />}
      </div>
      <VoicePicker
        labelledBy={labelId}
        voices={voices}
        selected={voices.find(({ value }) => value === voice)}
        onSelect={({ value }) => speakers.choose(speakerKey, { voice: value })}
        isPreviewing={(one) => speakers.isPreviewing(speakerKey, one)}
        onPreview={(one) => speakers.togglePreview(speakerKey, one, previewText)}
      />
    </div>
  )
})

/** Opens the list of custom voices, or the dialog for a new one. */
const CustomVoiceButton = observer(function CustomVoiceButton({ speakers, speakerKey }: FieldProps) {
  const t = useText()
  // The two flags are independent. Adding a voice from the list sets the second and leaves the
  // first, so closing the dialog for a new voice leads back to the list.
  const [isManaging, setManaging] = useState(false)
  const [isAdding, setAdding] = useState(false)
  // The speaker's config holds a voice as a value, while the dialogs work with asset ids. The id
  // is therefore extracted from the value to mark the selection, and a saved voice's id is turned
  // into a value before it is chosen.
  const { customVoices, player, plugins, configs } = speakers
  return (
    <>
      <Button size="compact-xs" variant="subtle" onClick={() => setManaging(true)}>
        {t('sivu200', '管理')}
      </Button>
      <ManageVoicesDialog
        opened={isManaging}
        customVoices={customVoices}
        player={player}
        selectedId={getVoiceCloneAssetIdFromValue(configs[speakerKey].voice)}
        onClose={() => setManaging(false)}
        onAdd={() => setAdding(true)}
      />
      <AddVoiceDialog
        opened={isAdding}
        customVoices={customVoices}
        player={player}
        canDesign={plugins.some(({ id }) => id === VOICE_DESIGN_PLUGIN_ID)}
        onClose={() => setAdding(false)}
        onSaved={({ id }) => speakers.choose(speakerKey, { voice: buildVoiceCloneAssetValue(id) })}
      />
    </>
  )
})

const SpeedField = observer(function SpeedField({ speakers, speakerKey }: FieldProps) {
  const t = useText()
  // Steps of 0.1 have no exact binary form: 0.1 + 0.2 gives 0.30000000000000004. The slider's
  // value is therefore rounded to one decimal and converted back to a number before it is stored,
  // which also keeps the text beside the label short.
  const { speed } = speakers.configs[speakerKey]
  return (
    <div>
      <div className={css.label}>
        {t('sivu953', '语速')} <small>{speed}x</small>
      </div>
      <Slider
        thumbLabel={t('sivu953', '语速')}
        mt={14}
        min={0.5}
        max={2}
        step={0.1}
        label={null}
        value={speed}
        onChange={(value) => speakers.choose(speakerKey, { speed: Number(value.toFixed(1)) })}
      />
    </div>
  )
})
