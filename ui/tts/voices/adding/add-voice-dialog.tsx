/*
 * Lets the user make a custom voice in one of up to three modes and hands the saved voice to the
 * caller. The form creates one VoiceDraft when it mounts, and the sections for source, description
 * and text read and change that same draft, so nothing is passed between them directly. The outer
 * dialog keeps a single flag of its own: the form reports upwards whether a job is running, and
 * closing is refused until it ends.
 */
import { Button, Group, SegmentedControl, Select, TextInput } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { host } from '../../../common/host'
import { useStores } from '../../../common/inject'
import { type TextPair, useText } from '../../../common/texts'
import { Dialog } from '../../../kit'
import type { CustomVoices } from '../custom-voices'
import type { PreviewPlayer } from '../preview-player'
import {
  getVoiceCloneAssetGenderOptions,
  getVoiceCloneAssetLanguageOptions,
  resolveVoiceCloneAssetLanguageFromLocale,
  type VoiceCloneAsset,
} from '../voice-assets'
import css from './add-voice-dialog.module.css'
import { DesignPluginHint, DesignSection } from './design-section'
import { ReferenceText } from './reference-text'
import { SourceSection } from './source-section'
import { VOICE_DESIGN_PLUGIN_ID, VoiceDraft, type VoiceMode } from './voice-draft'

interface AddVoiceDialogProps {
  opened: boolean
  customVoices: CustomVoices
  player: PreviewPlayer
  /** Whether voices can be created from a description here. */
  canDesign: boolean
  onClose(): void
  onSaved(voice: VoiceCloneAsset): void
}

/**
 * The order of the keys is the order of the buttons in the mode switch.
 */
const modes: Record<VoiceMode, TextPair> = {
  record: ['sivu1630', '录音'],
  import: ['sivu1535', '本地音频'],
  design: ['sivu1938', '自定义声音'],
}

/**
 * The dialog for a new custom voice, from a recording, an audio file or a description. Each opening starts with an
 * empty form.
 */
export const AddVoiceDialog = observer(function AddVoiceDialog(props: AddVoiceDialogProps) {
  const { opened, onClose } = props
  const t = useText()
  // Kept out here because `onClose` of the dialog needs it, while the draft that knows the answer
  // lives inside the form.
  const [isBusy, setBusy] = useState(false)
  return (
    <Dialog
      title={t('sivu1929', '添加声音')}
      opened={opened}
      width={560}
      closeOnClickOutside={false}
      onClose={() => {
        // Stops the dialog's own ways of closing, such as its close button, during a job. The
        // form's cancel button calls `onClose` from the props directly and does not pass through
        // here.
        if (!isBusy) onClose()
      }}
    >
      <VoiceForm {...props} onBusy={setBusy} />
    </Dialog>
  )
})

const VoiceForm = observer(function VoiceForm({
  customVoices,
  player,
  canDesign,
  onClose,
  onSaved,
  onBusy,
}: AddVoiceDialogProps & { onBusy(isBusy: boolean): void }) {
  const t = useText()
  const draft = useVoiceDraft(customVoices)
  const { job, mode } = draft
  // Covers a running job. The name, language and gender fields go by this flag, while the mode
  // switch and the save button go by the draft's own `isBusy`.
  const isBusy = Boolean(job)
  // The cleanup resets the flag when the form goes away. Without it, a form removed in the middle
  // of a job would leave the outer flag at true, and the dialog could not be closed the next time.
  useEffect(() => {
    onBusy(isBusy)
    return () => onBusy(false)
  }, [isBusy, onBusy])
  // Without `canDesign` this leaves "record" and "import", in that order.
  const offered = (Object.keys(modes) as VoiceMode[]).filter((one) => one !== 'design' || canDesign)
  const save = async () => {
    const voice = await draft.save()
    // No voice means that nothing was saved. The form then stays open with its input, and the
    // caller hears nothing.
    if (!voice) return
    onSaved(voice)
    onClose()
  }
  // The cancel button has two meanings. During a job it cancels the job and leaves the dialog
  // open; otherwise it closes the dialog. It is disabled while the recorder is busy and during a
  // job that offers no `cancel`.
  return (
    <div className={css.form}>
      <p>{t('sivu1934', '在同一个弹窗中切换录音、导入或音色设计方式，完成后保存为自定义声音。')}</p>
      <SegmentedControl
        fullWidth
        data={offered.map((value) => ({ value, label: t(...modes[value]) }))}
        value={mode}
        disabled={draft.isBusy}
        onChange={(value) => draft.setMode(value as VoiceMode)}
      />
      {mode === 'design' && <DesignPluginHint />}
      <div className={css.facts}>
        <TextInput
          label={t('sivu1476', '名称')}
          placeholder={
            mode === 'design'
              ? t('sivu1550', '例如：温柔女声 / 沉稳男声')
              : t('sivu1477', '例如：我的男声录音')
          }
          value={draft.name}
          disabled={isBusy}
          onChange={(event) => draft.setName(event.currentTarget.value)}
        />
        <Select
          label={t('sivu537', '语言')}
          placeholder={t('sivu1920', '选择语言')}
          data={getVoiceCloneAssetLanguageOptions(t)}
          value={draft.language}
          disabled={isBusy}
          allowDeselect={false}
          onChange={(language) => language && draft.setLanguage(language)}
        />
        <Select
          label={t('sivu1921', '性别')}
          placeholder={t('sivu1922', '选择性别')}
          data={getVoiceCloneAssetGenderOptions(t)}
          value={draft.gender || null}
          disabled={isBusy}
          allowDeselect={false}
          onChange={(gender) => gender && draft.setGender(gender)}
        />
      </div>
      {mode === 'design' ? <DesignSection draft={draft} /> : <SourceSection draft={draft} player={player} />}
      <ReferenceText draft={draft} />
      <Group justify="flex-end" className={css.actions}>
        <Button
          disabled={draft.recorder.isBusy || (isBusy && !job?.cancel)}
          onClick={() => (job ? job.cancel?.() : onClose())}
        >
          {t('sivu17', '取消')}
        </Button>
        <Button variant="filled" disabled={draft.isBusy} onClick={save}>
          {job?.kind === 'saving'
            ? t('sivu1488', '保存中...')
            : mode === 'design'
              ? t('sivu1554', '生成并保存')
              : t('sivu1489', '保存并使用')}
        </Button>
      </Group>
    </div>
  )
})

function useVoiceDraft(customVoices: CustomVoices): VoiceDraft {
  const { pluginStore, settingStore } = useStores()
  // The initializer runs once for each mounted form, so the draft survives rendering. A language
  // setting changed later does not reach it.
  const [draft] = useState(() => {
    const locale = settingStore.settings.language ?? 'en'
    // A function and not a value, so that a plugin installed while the dialog is open is noticed.
    const isDesignInstalled = () => pluginStore.mainConfig.has(VOICE_DESIGN_PLUGIN_ID)
    const services = { host, customVoices, locale, isDesignInstalled }
    return new VoiceDraft(services, resolveVoiceCloneAssetLanguageFromLocale(locale))
  })
  // The draft belongs to this form and is disposed of with it.
  useEffect(() => () => draft.dispose(), [draft])
  return draft
}
