/*
 * Edits one AI service, or a new one, in a form whose every change is also kept in a map outside
 * the component. Saving checks the form first: a problem is shown at its field and focused,
 * otherwise the record goes to the parent. The kept input is dropped after a successful save, on
 * going back and on discarding, but not when the editor merely unmounts.
 */
import { Button, Group, PasswordInput, Switch, Text, TextInput } from '@mantine/core'
import { type FormEvent, useCallback, useId, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { AgentService, AgentServiceInput } from '../../../bridge/ai'
import { useText } from '../../common/texts'
import { FormHead, FormRow, FormRows, toast, useInnerPath } from '../../kit'
import type { SettingPageProps } from '../frame/page-props'
import { ModelList } from './model-list'
import {
  changedFields,
  createServiceForm,
  type FormProblem,
  findProblem,
  hasEditableAddress,
  isOllama,
  type ServiceForm,
  toServiceRecord,
  withName,
} from './service-form'

interface ServiceEditorProps extends Pick<SettingPageProps, 'onPathChange'> {
  /** Without a service, the editor creates a new one. */
  service?: AgentService
  /**
   * All services, so that the check before saving can compare the form with the others.
   */
  services: AgentService[]
  /**
   * Disables the submit button while the parent is at work.
   */
  isBusy: boolean
  /** Resolves to true if the host has saved the service. */
  onSave(record: AgentServiceInput): Promise<boolean>
  onBack(): void
}

/**
 * Unsaved input by service id, with "" for a new service. It is kept when the dialog around the editor closes, so that
 * Escape does not delete a key that its provider shows only once. It stays in memory, where keys may be in plain text.
 */
const unsavedForms = new Map<string, ServiceForm>()

export function ServiceEditor({ service, services, isBusy, onSave, onBack, ...props }: ServiceEditorProps) {
  const t = useText()
  const id = useId()
  const addModelButton = useRef<HTMLButtonElement>(null)
  const key = service?.id ?? ''
  // Read only when the editor mounts. If `service` changed later, the form would keep the input of
  // the old one, so each service needs a newly mounted editor.
  const [form, setForm] = useState(() => unsavedForms.get(key) ?? createServiceForm(service))
  /** Named above the form. A key looks like any other, and would be stored unseen. */
  const [restored, setRestored] = useState(() => changedFields(form, service))
  // At most one problem is shown at a time, and any change to the form clears it.
  const [problem, setProblem] = useState<FormProblem>()
  const [areModelsFolded, setModelsFolded] = useState(false)
  /** Most services need nothing but a key. */
  const isKeyWanted = Boolean(service?.needApiKey && !service.apiKey)
  const title = service ? t('sivu1114', '服务配置') : t('sivu1108', '添加自定义服务')
  // Going back is a deliberate choice, so the unsaved input is dropped, whereas closing the dialog
  // keeps it.
  const leave = useCallback(() => {
    unsavedForms.delete(key)
    onBack()
  }, [key, onBack])
  // For an existing service the path follows the name as it is typed. If the field is emptied, it
  // falls back to the stored name and then to the title.
  useInnerPath(service ? form.name || service.name || title : title, leave, props.onPathChange)

  // Merges into the form of the current render, so two calls in one event would lose the first
  // one's changes. Fields that change together must be passed in one call. The map is written each
  // time, since an unmount does not store anything.
  const change = (changes: Partial<ServiceForm>) => {
    const changed = { ...form, ...changes }
    setForm(changed)
    unsavedForms.set(key, changed)
    setProblem(undefined)
  }
  // Unlike `leave`, this stays in the editor. It returns to the stored service, or to an empty
  // form for a new one, and hides the notice about restored input.
  const discard = () => {
    unsavedForms.delete(key)
    setForm(createServiceForm(service))
    setRestored([])
    setProblem(undefined)
  }
  const send = async (record: AgentServiceInput) => {
    // If the host has not saved, the form and its copy in the map stay, so nothing has to be typed
    // again.
    if (!(await onSave(record))) return
    unsavedForms.delete(key)
    unsavedForms.delete(form.id) // A deleted service of the same name may have left its form.
  }
  const save = (event: FormEvent) => {
    // Stops the browser from submitting the form by itself, which would load a new page.
    event.preventDefault()
    const found = findProblem(form, service, services)
    setProblem(found)
    // An earlier problem has been cleared by now, as `found` is undefined here. The request is not
    // awaited, and the parent reports its progress through `isBusy`.
    if (!found) return void send(toServiceRecord(form, service))
    toast.error(t('sivu243', '保存失败'), t(...found.text))
    // The button in the list can be focused only when the list is unfolded.
    if (found.field === 'models') flushSync(() => setModelsFolded(false))
    // The unfolded list has already been rendered at this point, so the ref is filled. With an
    // ordinary state update it would still be null until this handler has ended. The other
    // controls are found by the id that `field` gives them.
    const control =
      found.field === 'models' ? addModelButton.current : document.getElementById(`${id}-${found.field}`)
    control?.focus()
  }
  // Gives a control its id and its error text. The id must match the `htmlFor` of its row and the
  // lookup in `save`: a problem with `apiKey` focuses the element whose id ends in "-apiKey".
  const field = (name: FormProblem['field']) => ({
    id: `${id}-${name}`,
    error: problem?.field === name && t(...problem.text),
  })

  return (
    <form onSubmit={save} noValidate>
      <FormHead title={title}>
        <Button onClick={leave}>{t('sivu391', '返回')}</Button>
        <Button type="submit" variant="filled" disabled={isBusy}>
          {service ? t('sivu1135', '保存配置') : t('sivu1134', '创建服务')}
        </Button>
      </FormHead>
      <Text c="dimmed" size="sm" mb={16}>
        {service
          ? t('sivu1116', '配置服务字段并管理模型列表。')
          : t('sivu1115', '添加自定义 AI 服务并配置模型列表。')}
      </Text>
      {restored.length > 0 && (
        <Group role="status" gap={8} mb={16}>
          <Text size="sm" fw={500}>
            {t('sivu5453', '已恢复之前未保存的更改：{{fields}}', {
              fields: restored.map((label) => t(...label)).join(' · '),
            })}
          </Text>
          <Button size="xs" onClick={discard}>
            {t('sivu5454', '放弃')}
          </Button>
        </Group>
      )}
      <FormRows>
        <FormRow label={t('sivu1117', '服务名称')} htmlFor={`${id}-name`} isRequired>
          <TextInput
            {...field('name')}
            aria-required
            autoFocus={!isKeyWanted}
            placeholder={t('sivu1974', '例如：Claude')}
            value={form.name}
            onChange={(event) => change(withName(form, event.currentTarget.value, service))}
          />
        </FormRow>
        {!isOllama(service) && (
          <FormRow label={t('sivu1961', 'API Key')} htmlFor={`${id}-apiKey`} isRequired={form.needApiKey}>
            <PasswordInput
              {...field('apiKey')}
              aria-required={form.needApiKey}
              autoFocus={isKeyWanted}
              autoComplete="off"
              placeholder={t('sivu1119', '输入 API Key')}
              disabled={!form.needApiKey}
              value={form.apiKey}
              onChange={(event) => change({ apiKey: event.currentTarget.value })}
            />
            <Switch
              mt={12}
              label={t('sivu2342', '此服务需要密钥')}
              checked={form.needApiKey}
              onChange={(event) => change({ needApiKey: event.currentTarget.checked })}
            />
          </FormRow>
        )}
        {hasEditableAddress(service) && (
          <FormRow label={t('sivu1962', 'API 请求地址')} htmlFor={`${id}-sdkBaseURL`} isRequired>
            <TextInput
              {...field('sdkBaseURL')}
              aria-required
              type="url"
              inputWrapperOrder={['input', 'error', 'description']}
              placeholder={isOllama(service) ? 'http://127.0.0.1:11434' : 'https://api.openai.com/v1'}
              description={
                isOllama(service)
                  ? t('sivu1970', '填写 Ollama 服务端点地址。')
                  : t(
                      'sivu2343',
                      '填写服务端点地址。普通模式需兼容 OpenAI 格式，Agent 模式需兼容 Anthropic 格式。',
                    )
              }
              value={form.sdkBaseURL}
              onChange={(event) => change({ sdkBaseURL: event.currentTarget.value })}
            />
          </FormRow>
        )}
        <FormRow label={t('sivu1124', '模型管理')}>
          <ModelList
            addButton={addModelButton}
            problem={problem?.field === 'models' ? t(...problem.text) : undefined}
            models={form.models}
            isReadOnly={isOllama(service)}
            isFolded={areModelsFolded}
            onFold={setModelsFolded}
            onChange={(models) => change({ models })}
          />
        </FormRow>
      </FormRows>
    </form>
  )
}
