/*
 * Draws the parts of the dialog for a voice made from a description: a hint while the needed
 * plugin is missing, and the form with model, preset and description. Both components look the
 * plugin up in the plugin store when they render. The form keeps no state of its own; its values
 * come from the draft, and each change goes back through the draft's methods. The install buttons
 * of both open the settings of the same plugin.
 */
import { Button, Select, Textarea, TextInput } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { useStores } from '../../../common/inject'
import { useText } from '../../../common/texts'
import { showPluginSettings } from '../../../plugins'
import { PluginModelSelectField } from '../plugin-model-select-field'
import css from './add-voice-dialog.module.css'
import { VOICE_DESIGN_PRESET_PROMPTS } from './preset-descriptions'
import { VOICE_DESIGN_PLUGIN_ID, type VoiceDraft } from './voice-draft'

/** Shown while no plugin is installed that creates voices from a description. */
export const DesignPluginHint = observer(function DesignPluginHint() {
  const t = useText()
  const { pluginStore } = useStores()
  if (pluginStore.mainConfig.has(VOICE_DESIGN_PLUGIN_ID)) return null
  return (
    <div className={css.hint}>
      <p>
        <b>{t('sivu1939', '需要先安装 Qwen3TTS 插件')}</b>
        <br />
        {t('sivu1940', '自定义声音依赖 Qwen3TTS 提供音色设计能力。安装插件后，还需要继续安装对应模型。')}
      </p>
      <Button onClick={openPlugin}>{t('sivu118', '安装')}</Button>
    </div>
  )
})

/** The form for the description from which the voice is created. */
export const DesignSection = observer(function DesignSection({ draft }: { draft: VoiceDraft }) {
  const t = useText()
  const { designModels, designModelId, isBusy } = draft
  const { pluginStore } = useStores()
  const isInstalled = pluginStore.mainConfig.has(VOICE_DESIGN_PLUGIN_ID)
  // Runs on mounting and again when `isInstalled` changes, so a plugin installed while the form is
  // open gets its models loaded without reopening. The result is not awaited here; rendering takes
  // the list from `designModels.get`.
  useEffect(() => {
    if (isInstalled) void designModels.load(VOICE_DESIGN_PLUGIN_ID)
  }, [designModels, isInstalled])
  // `problem` is false once the plugin is installed and a message before that. `chooseDesignModel`
  // is passed without its draft, so it has to work when called on its own. An empty `presetId`
  // becomes null, with which Select shows its placeholder, and `id &&` keeps a null choice away
  // from the draft.
  return (
    <section className={css.section}>
      <div className={css.pair}>
        <PluginModelSelectField
          list={designModels.get(VOICE_DESIGN_PLUGIN_ID)}
          value={designModelId}
          disabled={isBusy}
          problem={!isInstalled && t('sivu1540', '未安装 Qwen3TTS 插件，无法使用音色设计。')}
          onChange={draft.chooseDesignModel}
          onInstall={openPlugin}
        />
        <TextInput label={t('sivu1478', '生成方式')} value={t('sivu1551', 'Qwen3TTS 音色设计')} readOnly />
      </div>
      <Select
        className={css.wide}
        label={t('sivu1943', '音色风格')}
        placeholder={t('sivu1944', '选择音色风格')}
        inputWrapperOrder={['label', 'input', 'description']}
        description={t(
          'sivu1956',
          '参考 Qwen3-TTS 官方 voice design instruct 示例，可选择后再继续微调描述。',
        )}
        data={VOICE_DESIGN_PRESET_PROMPTS.map(({ id, label }) => ({ value: id, label: t(...label) }))}
        value={draft.presetId || null}
        disabled={isBusy}
        allowDeselect={false}
        onChange={(id) => id && draft.choosePreset(id)}
      />
      <Textarea
        className={css.wide}
        label={t('sivu1452', '音色描述')}
        placeholder={t('sivu1453', '描述声音风格、语气、音色特征等')}
        autosize
        minRows={4}
        maxRows={8}
        value={draft.description}
        disabled={isBusy}
        onChange={(event) => draft.setDescription(event.currentTarget.value)}
      />
    </section>
  )
})

/**
 * Takes no arguments, so the click event that a button passes to its handler does not end up in
 * `showPluginSettings`.
 */
const openPlugin = () => showPluginSettings(VOICE_DESIGN_PLUGIN_ID)
