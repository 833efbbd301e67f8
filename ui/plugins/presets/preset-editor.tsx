/*
 * Renders the form that creates a preset or edits an existing one. Each change goes into the
 * component's state and into a map outside the component, from which the form is filled when the
 * editor is mounted again. Saving checks the form, then either hands a finished preset to the
 * caller or points to the field with the problem. A successful check and the way back both delete
 * the kept input.
 */
import { Button, Textarea, TextInput } from '@mantine/core'
import { type FormEvent, useCallback, useId, useState } from 'react'
import type { AgentPreset } from '../../../bridge/ai'
import { useText } from '../../common/texts'
import type { InnerViewProps } from '../../kit'
import { FormHead, FormRow, FormRows, toast, useInnerPath } from '../../kit'
import { EmojiChooser } from './emoji-chooser'
import { type FormProblem, findProblem, type PresetForm, toForm, toPreset } from './preset-form'
import type { PresetLibrary } from './preset-library'
import css from './presets.module.css'

interface PresetEditorProps extends Partial<Pick<InnerViewProps, 'onPathChange'>> {
  /** Without a preset, the editor creates a new one. */
  preset?: AgentPreset
  /**
   * Needed by `toPreset`, which takes the category of a new preset from the first group.
   */
  library: PresetLibrary
  onSave(preset: AgentPreset): void
  onBack(): void
}

/**
 * Unsaved input by preset id, with "" for a new preset. It is kept when the dialog around the editor closes, so that Escape
 * or a click beside the dialog does not delete a long prompt.
 */
const unsavedForms = new Map<string, PresetForm>()

export function PresetEditor({ preset, library, onSave, onBack, onPathChange }: PresetEditorProps) {
  const t = useText()
  const id = useId()
  const key = preset?.id ?? ''
  // Runs on mount only, so a different `preset` passed to a mounted editor does not refill the
  // form.
  const [form, setForm] = useState(() => unsavedForms.get(key) ?? toForm(preset))
  const [problem, setProblem] = useState<FormProblem>()
  // Going back discards the input on purpose, unlike closing the dialog. The function stays the
  // same between renders while `key` and `onBack` do, since `useInnerPath` receives it too.
  const leave = useCallback(() => {
    unsavedForms.delete(key)
    onBack()
  }, [key, onBack])
  useInnerPath(preset?.name ?? t('sivu1149', '新建提示词'), leave, onPathChange)

  const change = (changes: Partial<PresetForm>) => {
    // State and map get the same object, so a remounted editor continues with exactly what was
    // last shown.
    const changed = { ...form, ...changes }
    setForm(changed)
    unsavedForms.set(key, changed)
    // The message disappears with the first edit. The form is not checked again until the next
    // save.
    setProblem(undefined)
  }
  const save = (event: FormEvent) => {
    // Without this, the browser would submit the form itself and load a page.
    event.preventDefault()
    const found = findProblem(form)
    setProblem(found)
    if (!found) {
      // Otherwise the next editor for this preset would start from the old input instead of the
      // saved preset.
      unsavedForms.delete(key)
      return onSave(toPreset(form, preset, library))
    }
    toast.error(t(...found.text))
    // Relies on the ids that `field` gives to the inputs, which end in the name of the field.
    document.getElementById(`${id}-${found.field}`)?.focus()
  }
  // The props shared by the two required inputs. `noValidate` on the form turns off the browser's
  // own check, so `required` blocks nothing and `findProblem` decides.
  const field = (name: FormProblem['field']) => ({
    id: `${id}-${name}`,
    required: true,
    error: problem?.field === name && t(...problem.text),
    value: form[name],
  })

  return (
    <form onSubmit={save} noValidate>
      <FormHead
        title={
          <>
            {form.icon} {preset ? t('sivu1150', '编辑提示词') : t('sivu1149', '新建提示词')}
          </>
        }
      >
        <Button onClick={leave}>{t('sivu391', '返回')}</Button>
        <Button type="submit" variant="filled">
          {preset ? t('sivu1151', '保存修改') : t('sivu1152', '创建提示词')}
        </Button>
      </FormHead>
      <FormRows>
        <FormRow label={t('sivu1139', '提示词图标')}>
          <EmojiChooser value={form.icon} onChange={(icon) => change({ icon })} />
        </FormRow>
        <FormRow label={t('sivu1141', '提示词名称')} htmlFor={`${id}-name`} isRequired>
          <TextInput
            {...field('name')}
            autoFocus
            placeholder={t('sivu1137', '请输入提示词名称')}
            onChange={(event) => change({ name: event.currentTarget.value })}
          />
        </FormRow>
        <FormRow label={t('sivu1142', '详细描述')} htmlFor={`${id}-description`} isRequired>
          <Textarea
            {...field('description')}
            className={css.description}
            placeholder={t('sivu1143', DESCRIPTION_HINT)}
            onChange={(event) => change({ description: event.currentTarget.value })}
          />
          <div className={css.under}>
            <span>{t('sivu1144', '建议字数在 200-800 字之间，详细描述将帮助用户更好地了解提示词功能')}</span>
            <span>
              {form.description.length} {t('sivu1145', '字')}
            </span>
          </div>
        </FormRow>
        <FormRow label={t('sivu227', '标签')} htmlFor={`${id}-tags`}>
          <TextInput
            id={`${id}-tags`}
            inputWrapperOrder={['input', 'description']}
            placeholder={t('sivu1147', '输入标签，多个标签用逗号分隔')}
            description={t('sivu1148', '标签会显示在提示词卡片上，也可用于顶部筛选。')}
            value={form.tags}
            onChange={(event) => change({ tags: event.currentTarget.value })}
          />
        </FormRow>
      </FormRows>
    </form>
  )
}

/**
 * May stand below the component, because it is read only when the component renders, after the
 * module has loaded.
 */
const DESCRIPTION_HINT = `请详细描述提示词的功能特点、适用场景、工作方式等信息。建议包含：

1. 主要功能和核心能力
2. 适用的使用场景和目标用户
3. 与用户的交互方式和操作流程
4. 特色功能、优势或独特之处
5. 使用注意事项或限制条件

详细的描述将帮助用户更好地了解和使用这个提示词。`
