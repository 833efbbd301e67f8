/*
 * Lets the user change the name, language, gender and reference text of a custom voice. The outer
 * dialog owns the saving state and calls CustomVoices.save, while the inner form holds the entries
 * and hands over a complete changed voice on submit. The form exists just while a voice is given,
 * and its key ties the entries to that voice.
 */
import { Badge, Button, Group, Select, Textarea, TextInput } from '@mantine/core'
import { useState } from 'react'
import { describeError } from '../../../common/errors/describe-error'
import { useText } from '../../../common/texts'
import { Dialog, toast } from '../../../kit'
import type { CustomVoices } from '../custom-voices'
import {
  getVoiceCloneAssetGenderOptions,
  getVoiceCloneAssetLanguageOptions,
  type VoiceCloneAsset,
} from '../voice-assets'
import css from './edit-voice-dialog.module.css'

interface EditVoiceDialogProps {
  /** The dialog is closed while this is undefined. */
  voice: VoiceCloneAsset | undefined
  customVoices: CustomVoices
  onClose(): void
}

/** The dialog for editing a custom voice. Only its recording can't be changed. */
export function EditVoiceDialog({ voice, customVoices, onClose }: EditVoiceDialogProps) {
  const t = useText()
  const [isSaving, setSaving] = useState(false)
  // Closes the dialog after success alone. On failure the form stays mounted, so the user keeps
  // the entries and can try again.
  const save = async (changed: VoiceCloneAsset) => {
    setSaving(true)
    try {
      await customVoices.save(changed)
      toast.success(t('sivu1912', '自定义声音已更新'))
      onClose()
    } catch (error) {
      toast.error(t('sivu1918', '更新自定义声音失败'), describeError(error) || t('sivu1265', '请稍后重试'))
    }
    // Reached after success and failure. The dialog component can stay mounted while closed, so
    // without this reset the next voice would open with disabled fields.
    setSaving(false)
  }
  return (
    <Dialog
      title={t('sivu1913', '编辑自定义声音')}
      opened={Boolean(voice)}
      width={480}
      onClose={() => {
        // Closing is ignored while saving, so that a failure still finds the form with its
        // entries.
        if (!isSaving) onClose()
      }}
    >
      {voice && (
        <VoiceForm key={voice.id} voice={voice} isSaving={isSaving} onSave={save} onCancel={onClose} />
      )}
    </Dialog>
  )
}

/** The option for a voice without a stored gender. */
const NO_GENDER = 'none'

interface VoiceFormProps {
  voice: VoiceCloneAsset
  isSaving: boolean
  onSave(changed: VoiceCloneAsset): void
  onCancel(): void
}

/**
 * The entries are copied from the voice on mount and do not follow later changes to it. Another
 * voice gets a fresh form through the key in the parent.
 */
function VoiceForm({ voice, isSaving, onSave, onCancel }: VoiceFormProps) {
  const t = useText()
  const [name, setName] = useState(voice.name)
  const [refText, setRefText] = useState(voice.refText)
  // A voice without a language shows 'zh', and saving then stores that value.
  const [language, setLanguage] = useState(voice.language || 'zh')
  const [gender, setGender] = useState(voice.gender || NO_GENDER)
  // Starting from the whole voice keeps its id, recording and creation time, and the id is what
  // makes save replace the entry and not add one. The gender option 'none' is turned back into
  // undefined, so it never reaches the stored voice.
  const changed = {
    ...voice,
    name: name.trim(),
    refText: refText.trim(),
    language,
    gender: gender === NO_GENDER ? undefined : gender,
  }
  // Uses the trimmed values, so a name of three spaces counts as empty and keeps the submit button
  // disabled.
  const isComplete = Boolean(changed.name && changed.refText)
  return (
    <form
      className={css.form}
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault()
        // The time is taken on submit and not while rendering, so it marks the moment of saving.
        onSave({ ...changed, updatedAt: new Date().toISOString() })
      }}
    >
      <p>{t('sivu1924', '你可以修改声音名称、语言、性别和参考文本，声音源文件与来源类型不可修改。')}</p>
      <Group gap={8}>
        <Badge>{voice.sourceType === 'recorded' ? t('sivu1506', '录制') : t('sivu221', '导入')}</Badge>
        <small>{t('sivu1925', '声音源不可修改')}</small>
      </Group>
      <TextInput
        data-autofocus
        label={t('sivu1476', '名称')}
        placeholder={t('sivu1477', '例如：我的男声录音')}
        value={name}
        disabled={isSaving}
        onChange={(event) => setName(event.currentTarget.value)}
      />
      <Group grow>
        <Select
          label={t('sivu537', '语言')}
          data={getVoiceCloneAssetLanguageOptions(t)}
          value={language}
          disabled={isSaving}
          allowDeselect={false}
          onChange={(value) => value && setLanguage(value)}
        />
        <Select
          label={t('sivu1921', '性别')}
          data={[{ value: NO_GENDER, label: t('sivu1923', '未设置') }, ...getVoiceCloneAssetGenderOptions(t)]}
          value={gender}
          disabled={isSaving}
          allowDeselect={false}
          onChange={(value) => value && setGender(value)}
        />
      </Group>
      <Textarea
        label={t('sivu1467', '请填写参考文本')}
        rows={6}
        value={refText}
        disabled={isSaving}
        onChange={(event) => setRefText(event.currentTarget.value)}
      />
      <Group justify="flex-end">
        <Button disabled={isSaving} onClick={onCancel}>
          {t('sivu17', '取消')}
        </Button>
        <Button type="submit" variant="filled" loading={isSaving} disabled={!isComplete}>
          {t('sivu1151', '保存修改')}
        </Button>
      </Group>
    </form>
  )
}
