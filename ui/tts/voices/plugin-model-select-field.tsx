/*
 * Renders a select box whose state is worked out anew from the props on each render. Models that
 * are not installed stay in the list as disabled options, and below the box a hint with an install
 * button appears once loading is over and no `problem` is set. The chosen id lives with the parent
 * and comes back through `onChange`.
 */
import { Button, Select } from '@mantine/core'
import { useText } from '../../common/texts'
import { isInstalledPluginModel } from '../../plugins'
import css from './plugin-model-select-field.module.css'
import type { SpeechModelList } from './speech-models'

interface PluginModelSelectFieldProps {
  /** Undefined until the models have been requested. */
  list: SpeechModelList | undefined
  value: string
  disabled?: boolean
  /** The reason why the plugin has no models. */
  problem?: string | false
  onChange(modelId: string): void
  /** Opens the page on which models are installed. */
  onInstall(): void
}

/** Selects one of a plugin's models, and lists the missing ones. */
export function PluginModelSelectField(props: PluginModelSelectFieldProps) {
  const { list, value, disabled, problem, onChange, onInstall } = props
  const t = useText()
  // The defaults apply while `list` is undefined: without a `problem` that counts as loading, with
  // one it doesn't.
  const { models = [], missing = [], isLoading = !problem, error = '' } = list ?? {}
  const hasModel = models.some(isInstalledPluginModel)
  // Missing required models come first, even when another model is installed and can be chosen.
  const hint = missing.length
    ? t('sivu1627', '缺少必需模型，请先安装：{{models}}', { models: missing.join('、') })
    : !hasModel && t('sivu1628', '当前还没有可用模型，请前往插件详情安装模型。')
  return (
    <div>
      <Select
        label={t('sivu542', '模型')}
        placeholder={isLoading ? t('sivu1909', '读取中...') : t('sivu1910', '选择可用模型')}
        data={models.map((model) => ({
          value: model.id,
          label: model.name,
          disabled: !isInstalledPluginModel(model),
        }))}
        value={value || null}
        disabled={!hasModel || disabled}
        allowDeselect={false}
        error={problem || (!isLoading && error)}
        onChange={(modelId) => modelId && onChange(modelId)}
      />
      {!isLoading && !problem && hint && (
        <p className={css.hint}>
          {hint}{' '}
          <Button size="compact-xs" variant="subtle" onClick={onInstall}>
            {t('sivu118', '安装')}
          </Button>
        </p>
      )}
    </div>
  )
}
