// Edits the setting `serviceModels`. The engine must provide the operation `listServices`.
import { type FormEvent, useState } from 'react'
import type { AiService } from '../../../base/plugin/host-tools'
import type { ServiceModelEntry } from '../service-models'
import type { Text } from '../text'
import { Field, Note, Row, Section, useAction } from './parts'
import { useOperation, useSettings, useText } from './screen'

interface Props {
  hint: Text
  /** The name of a model, for the field's placeholder. */
  example: string
  /**
   * Adds the column for voices to the table and the optional field to the form.
   */
  hasVoice?: boolean
}

/**
 * The voice doesn't count, so a model can be listed only once for each service, whatever its
 * voice.
 */
const isSameModel = (a: ServiceModelEntry, b: ServiceModelEntry) =>
  a.serviceId === b.serviceId && a.modelId === b.modelId

/**
 * The settings are the only store of the list: adding and removing both save a new array, and the
 * table shows what comes back through the settings. The table doesn't wait for the services, but
 * the form appears only when at least one is known.
 */
export function ServiceModelList({ hint, example, hasVoice }: Props) {
  const t = useText()
  const { settings, save } = useSettings<{ serviceModels: ServiceModelEntry[] }>()
  const { data: services, error: listError } = useOperation<AiService[]>('listServices')
  const { run, error } = useAction()
  const entries = settings.serviceModels ?? []
  // Also used for adding, so that a model entered again replaces its old entry and moves to the
  // end. With A (voice 1) and B in the list, adding A with voice 2 gives B, A (voice 2).
  const without = (entry: ServiceModelEntry) => entries.filter((other) => !isSameModel(other, entry))
  // Saves the whole list, not a change to it. `run` catches a failure, which then shows below the
  // form.
  const store = (serviceModels: ServiceModelEntry[]) => run(() => save({ serviceModels }))
  // Gives undefined while the services are loading, so that no entry is called "not set up" too
  // early. An entry whose service is no longer listed shows the service's ID with that remark, and
  // can still be removed.
  const serviceName = (serviceId: string) =>
    services && (services.find(({ id }) => id === serviceId)?.name ?? `${serviceId} · ${t(texts.notSetUp)}`)

  return (
    <Section title={t(texts.title)} hint={t(hint)}>
      {entries.length > 0 && (
        <table>
          <thead>
            <tr>
              <th>{t(texts.model)}</th>
              <th>{t(texts.service)}</th>
              {hasVoice && <th>{t(texts.voice)}</th>}
              <th />
            </tr>
          </thead>
          <tbody>
            {entries.map((entry) => (
              <tr key={`${entry.serviceId}:${entry.modelId}`}>
                <td style={{ overflowWrap: 'anywhere' }}>{entry.modelId}</td>
                <td>{serviceName(entry.serviceId)}</td>
                {hasVoice && <td>{entry.voice}</td>}
                <td style={{ whiteSpace: 'nowrap' }}>
                  <button type="button" onClick={() => store(without(entry))}>
                    {t(texts.remove)}
                  </button>
                </td>
              </tr>
            ))}
          </tbody>
        </table>
      )}
      {services?.length === 0 && <Note tone="caution">{t(texts.noService)}</Note>}
      {services && services.length > 0 && (
        <AddForm
          services={services}
          example={example}
          hasVoice={hasVoice}
          onAdd={(entry) => store([...without(entry), entry])}
        />
      )}
      {(error || listError) && <Note tone="danger">{error || listError}</Note>}
    </Section>
  )
}

/**
 * The hint is left out because the section around the form already shows it.
 */
interface AddFormProps extends Omit<Props, 'hint'> {
  services: AiService[]
  onAdd(entry: ServiceModelEntry): void
}

/**
 * Keeps the draft of one entry in its own state and hands it over on submit; checking for
 * duplicates and saving are left to `onAdd`.
 */
function AddForm({ services, example, hasVoice, onAdd }: AddFormProps) {
  const t = useText()
  // The initial value is read at the first render only. That works because the form isn't rendered
  // until there is a service to select.
  const [serviceId, setServiceId] = useState(services[0]?.id ?? '')
  const [modelId, setModelId] = useState('')
  const [voice, setVoice] = useState('')
  // The model can't be blank here: the button is disabled then, and a disabled submit button also
  // keeps Enter from submitting the form.
  function submit(event: FormEvent) {
    // Otherwise the browser would send the form itself and load a new page in place of the screen.
    event.preventDefault()
    // A blank voice is left out entirely instead of being stored as an empty text, since spreading
    // an empty string adds no members.
    onAdd({ serviceId, modelId: modelId.trim(), ...(voice.trim() && { voice: voice.trim() }) })
    // The service stays selected, so that several of its models can be added one after the other.
    setModelId('')
    setVoice('')
  }
  return (
    <form onSubmit={submit}>
      <Row>
        <Field label={t(texts.model)} share={2}>
          <input
            type="text"
            value={modelId}
            placeholder={example}
            spellCheck={false}
            onChange={({ target }) => setModelId(target.value)}
          />
        </Field>
        <Field label={t(texts.service)}>
          <select value={serviceId} onChange={({ target }) => setServiceId(target.value)}>
            {services.map(({ id, name }) => (
              <option key={id} value={id}>
                {name}
              </option>
            ))}
          </select>
        </Field>
        {hasVoice && (
          <Field label={t(texts.voice)}>
            <input
              type="text"
              value={voice}
              placeholder={t(texts.optional)}
              spellCheck={false}
              onChange={({ target }) => setVoice(target.value)}
            />
          </Field>
        )}
        <button type="submit" disabled={!modelId.trim()}>
          {t(texts.add)}
        </button>
      </Row>
    </form>
  )
}

/**
 * `notSetUp` starts with a small letter in English because it follows the service's ID, as in "abc
 * · not set up".
 */
const texts = {
  title: {
    en: 'Models of your AI services',
    zh: 'AI 服务的模型',
    zh_tw: 'AI 服務的模型',
    ja: 'AI サービスのモデル',
  },
  model: { en: 'Model', zh: '模型', zh_tw: '模型', ja: 'モデル' },
  service: { en: 'Service', zh: '服务', zh_tw: '服務', ja: 'サービス' },
  voice: { en: 'Voice', zh: '声音', zh_tw: '聲音', ja: '音声' },
  optional: { en: 'Optional', zh: '可选', zh_tw: '選填', ja: '任意' },
  add: { en: 'Add', zh: '添加', zh_tw: '新增', ja: '追加' },
  remove: { en: 'Remove', zh: '移除', zh_tw: '移除', ja: '削除' },
  notSetUp: { en: 'not set up', zh: '未配置', zh_tw: '未設定', ja: '未設定' },
  noService: {
    en: 'No AI service is set up yet. Add one under Integrations, then choose its model here.',
    zh: '还没有可用的 AI 服务。请先在“三方集成”中添加，再回到这里选择它的模型。',
    zh_tw: '還沒有可用的 AI 服務。請先在「三方整合」中新增，再回到這裡選擇它的模型。',
    ja: 'AI サービスがまだ設定されていません。「外部プラグイン」で追加してから、ここでモデルを選んでください。',
  },
}
