/*
 * Draws the form that edits a transcription choice held by its caller. The fields show values from
 * the choice and send partial changes back through its change function, so the form keeps no copy
 * that could differ. An obstacle, from the caller or from the choice, is shown as text and blocks
 * the button; otherwise the finished config goes to the caller. Services and models that aren't
 * installed stay in the lists with an action that leads to the plugin settings.
 */
import { Badge, Button, NumberInput, Select, Switch, Tooltip } from '@mantine/core'
import { Download } from 'lucide-react'
import type { ReactNode } from 'react'
import { type TextPair, useText } from '../../common/texts'
import {
  isInstalledPluginModel,
  type PluginModelOption,
  PluginOptionSelector,
  showPluginSettings,
  type TranscriptionChoice,
  toMaxLength,
} from '../../plugins'
import { factsOf } from './model-facts'
import css from './transcription.module.css'

/**
 * The codes are the values stored in the choice. The labels are kept as text pairs and translated
 * while rendering, because the translate function comes from a hook.
 */
const languages: [code: string, text: TextPair][] = [
  ['auto', ['sivu538', '自动检测']],
  ['zh', ['sivu539', '中文']],
  ['en', ['sivu540', '英文']],
  ['ja', ['sivu541', '日语']],
  ['ko', ['sivu572', '韩语']],
]

interface TranscriptConfigSectionProps {
  choice: TranscriptionChoice
  submitLabel: string
  /** The reason why the form cannot be submitted although every field is set. */
  obstacle?: TextPair
  onSubmit(config: NonNullable<TranscriptionChoice['config']>): void
}

/** The transcription settings, for one recording or for many. */
export function TranscriptConfigSection({
  choice,
  submitLabel,
  onSubmit,
  ...props
}: TranscriptConfigSectionProps) {
  const t = useText()
  // Choosing another service also clears the model id, since a model is chosen from the list of
  // its service.
  const { services, service, isLoading, config, language, autoSegment, maxLength, change } = choice
  // The caller's reason comes first. A caller that passes undefined, such as the batch form when
  // it finds no obstacle itself, falls back to the reason in the choice.
  const obstacle = props.obstacle ?? choice.obstacle
  const install = (pluginId: string) => ({
    label: t('sivu528', '去安装'),
    icon: <Download size={16} />,
    // Opens the settings of the given plugin. Models pass the id of their service here, because
    // they are installed through its plugin and have no settings of their own.
    onClick: () => showPluginSettings(pluginId),
  })
  // The language list is rendered within the form instead of a portal, so a click on an option
  // isn't an outside click for a panel around the form. The length field, 1 to 300, appears only
  // without automatic segmentation; Mantine can report an emptied field as text, so its value
  // passes through toMaxLength. The submit handler checks the config again, because a missing
  // obstacle alone doesn't prove to the type checker that it is set.
  return (
    <div className={css.form}>
      <PluginOptionSelector
        label={t('sivu738', '转写服务')}
        className={css.stacked}
        placeholder={t('sivu42', '选择服务')}
        options={services}
        selectedOption={service}
        disabled={!services.length}
        onSelect={({ id }) => change({ serviceId: id, modelId: '' })}
        getOptionAction={({ id, installed }) => (installed ? undefined : install(id))}
      />
      {!isLoading && !services.length && (
        <div className={css.notice}>
          <p>{t('sivu733', '暂无可用转写服务')}</p>
          <Button onClick={() => showPluginSettings()}>{t('sivu514', '查看插件')}</Button>
        </div>
      )}
      <ModelSelector choice={choice} installAction={install} />
      <Select
        label={t('sivu537', '语言')}
        allowDeselect={false}
        data={languages.map(([value, text]) => ({ value, label: t(...text) }))}
        value={language}
        comboboxProps={{ withinPortal: false }}
        onChange={(value) => change({ language: value ?? 'auto' })}
      />
      <Switch
        label={t('sivu741', '自动分段')}
        checked={autoSegment}
        onChange={({ currentTarget }) => change({ autoSegment: currentTarget.checked })}
      />
      {!autoSegment && (
        <NumberInput
          label={t('sivu744', '最大长度')}
          suffix={` ${t('sivu551', '字符')}`}
          placeholder="1"
          min={1}
          max={300}
          allowDecimal={false}
          value={maxLength}
          onChange={(value) => change({ maxLength: toMaxLength(value) })}
        />
      )}
      {obstacle && <p className={css.obstacle}>{t(...obstacle)}</p>}
      <Button variant="filled" disabled={Boolean(obstacle)} onClick={() => config && onSubmit(config)}>
        {submitLabel}
      </Button>
    </div>
  )
}

interface ModelSelectorProps {
  choice: TranscriptionChoice
  installAction(pluginId: string): { label: string; icon: ReactNode; onClick(): void }
}

/**
 * Lists the models of the chosen service and sends the service id along with each chosen model, so
 * that the two ids are stored together.
 */
function ModelSelector({ choice, installAction }: ModelSelectorProps) {
  const t = useText()
  const { service, models, model, change } = choice
  // Without a service there is nothing to list or to install from, and the code below reads its id
  // and manifest.
  if (!service) return null
  // Brings models into the shape that the selector shares with services. A model borrows the
  // manifest of its service.
  const options = models.map((one) => ({
    id: one.id,
    label: one.name,
    installed: isInstalledPluginModel(one),
    isOnline: false,
    manifest: service.manifest,
  }))
  // With five models of which two are installed, the badge reads 2/5. It is hidden when the
  // service lists none.
  const installedCount = options.filter(({ installed }) => installed).length
  return (
    <div className={css.models}>
      {models.length > 0 && (
        <Badge className={css.count}>
          {installedCount}/{models.length}
        </Badge>
      )}
      <PluginOptionSelector
        label={t('sivu542', '模型')}
        className={css.stacked}
        placeholder={t('sivu736', '请选择转写模型')}
        options={options}
        selectedOption={options.find(({ id }) => id === model?.id)}
        disabled={!models.length}
        onSelect={({ id }) => change({ serviceId: service.id, modelId: id })}
        getOptionAction={({ installed }) => (installed ? undefined : installAction(service.id))}
        renderOptionSecondary={({ id }) => {
          // The options don't carry the raw plugin data that the note needs, so the model is
          // looked up again by its id.
          const one = models.find((listed) => listed.id === id)
          return one && <ModelNote model={one} />
        }}
      />
    </div>
  )
}

function ModelNote({ model }: { model: PluginModelOption }) {
  const t = useText()
  // An undefined languages value leaves the tooltip out, while an empty one shows the general word
  // for multilingual. A plugin that reports only the long text gives '' here, so that word appears
  // and the long text follows on hover.
  const { size, languages, languagesInFull } = factsOf(model)
  return (
    <small className={css.note}>
      {size}
      {languages !== undefined && (
        <Tooltip
          label={`${t('sivu2179', '支持语言')}: ${languagesInFull}`}
          openDelay={150}
          multiline
          maw={320}
          disabled={!languagesInFull}
        >
          <span>{languages || t('sivu2178', '多语言')}</span>
        </Tooltip>
      )}
    </small>
  )
}
