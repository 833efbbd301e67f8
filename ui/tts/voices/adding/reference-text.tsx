/*
 * Edits the text that goes with the new voice and offers to fill it by transcribing the audio. The
 * text itself lives in the draft, whereas the transcription plugin and model come from a shared
 * hook. The two meet when the user starts an extraction: the draft then receives the chosen
 * configuration and the label of the service. In design mode there is no audio to transcribe, so a
 * plain label takes the place of these controls.
 */
import { Button, Select, Textarea } from '@mantine/core'
import { TextSearch } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useId } from 'react'
import { type TextPair, useText } from '../../../common/texts'
import {
  isInstalledPluginModel,
  showPluginSettings,
  type TranscriptionChoice,
  useTranscriptionChoice,
} from '../../../plugins'
import css from './add-voice-dialog.module.css'
import type { VoiceDraft } from './voice-draft'

/** The field for the words of the recording, typed or recognised, or for the text that a designed voice reads. */
export const ReferenceText = observer(function ReferenceText({ draft }: { draft: VoiceDraft }) {
  const t = useText()
  // Made here because the label sits in a different place for each mode, and both labels must
  // point to the one text field below.
  const id = useId()
  const isDesign = draft.mode === 'design'
  // The text field is locked during saving but not during an extraction, so the user can type
  // while the words are being recognised.
  return (
    <section className={css.section}>
      {isDesign ? (
        <label htmlFor={id}>{t('sivu1552', '合成文本')}</label>
      ) : (
        <Recognition draft={draft} textId={id} />
      )}
      <Textarea
        id={id}
        className={css.wide}
        autosize
        minRows={3}
        maxRows={8}
        placeholder={
          isDesign
            ? t('sivu1553', '填写用于生成参考音频的文本内容')
            : t('sivu1486', '填写这段音频里实际朗读的文本内容')
        }
        value={draft.text}
        disabled={draft.job?.kind === 'saving'}
        onChange={(event) => draft.setText(event.currentTarget.value)}
      />
    </section>
  )
})

const Recognition = observer(function Recognition({ draft, textId }: { draft: VoiceDraft; textId: string }) {
  const t = useText()
  const choice = useTranscriptionChoice()
  const { services, service, models, model, config, change } = choice
  // Drives the spinner for this kind of job. Other work disables the button through `draft.isBusy`
  // without a spinner.
  const isExtracting = draft.job?.kind === 'extraction'
  const hint = hintOf(choice)
  // Extraction needs a usable configuration, a source and an idle draft. Services that are not
  // installed are left out of the list, while models that are not installed stay visible but
  // cannot be chosen. Changing the service also empties `modelId`, since the old model belongs to
  // the previous service.
  return (
    <>
      <div className={`${css.row} ${css.wide}`}>
        <label htmlFor={textId}>{t('sivu1485', '参考文本')}</label>
        <Button
          size="xs"
          leftSection={<TextSearch size={14} />}
          loading={isExtracting}
          disabled={!config || !draft.hasSource || draft.isBusy}
          onClick={() => config && service && draft.extractText(config, service.label)}
        >
          {isExtracting ? t('sivu1581', '提取中...') : t('sivu1671', '提取文本')}
        </Button>
      </div>
      <div className={css.pair}>
        <Select
          label={t('sivu1951', '转录插件')}
          placeholder={t('sivu1952', '选择转录插件')}
          data={services.filter((one) => one.installed).map(({ id, label }) => ({ value: id, label }))}
          value={service?.id ?? null}
          disabled={!service || draft.isBusy}
          allowDeselect={false}
          onChange={(serviceId) => serviceId && change({ serviceId, modelId: '' })}
        />
        <Select
          label={t('sivu1953', '转录模型')}
          placeholder={t('sivu1954', '选择转录模型')}
          data={models.map((one) => ({
            value: one.id,
            label: isInstalledPluginModel(one)
              ? one.name
              : `${one.name} (${t('sivu1941', '还需要安装模型')})`,
            disabled: !isInstalledPluginModel(one),
          }))}
          value={model?.id ?? null}
          disabled={!models.length || draft.isBusy}
          allowDeselect={false}
          onChange={(modelId) => modelId && change({ modelId })}
        />
      </div>
      {hint && (
        <div className={css.hint}>
          <p>{t(...hint)}</p>
          <Button size="xs" onClick={() => showPluginSettings()}>
            {t('sivu514', '查看插件')}
          </Button>
        </div>
      )}
    </>
  )
})

/**
 * The order of the checks matters. During loading a missing service or model proves nothing yet,
 * so there is no hint. After that, a service without a model leads to the advice to install a
 * model, and no service at all to the advice to install a plugin.
 */
function hintOf({ isLoading, service, model }: TranscriptionChoice): TextPair | undefined {
  if (isLoading || model) return undefined
  return service
    ? ['sivu1492', '已找到转录服务，但暂无可直接使用的模型，请先在插件中安装模型。']
    : ['sivu1631', '未检测到可用转录服务，可先在插件中安装 Whisper、FunASR 等转录服务。']
}
