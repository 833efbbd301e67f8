import { observer } from 'mobx-react-lite'
import { type TextPair, useText } from '../../common/texts'
import { type TranscriptionChoice, type TranscriptTaskConfig, useTranscriptionChoice } from '../../plugins'
import { TranscriptConfigSection } from './transcript-config-section'

interface BatchTranscriptFormProps {
  fileCount: number
  submit(config: TranscriptTaskConfig): void
}

/** Sets up the transcription of the files that are selected in the batch dialog. */
export const BatchTranscriptForm = observer(({ fileCount: count, submit }: BatchTranscriptFormProps) => {
  const t = useText()
  const choice = useTranscriptionChoice()
  return (
    <TranscriptConfigSection
      choice={choice}
      submitLabel={count ? t('sivu552', '开始转写 {{count}} 个文件', { count }) : t('sivu455', '开始转写')}
      obstacle={count ? obstacleOf(choice) : ['sivu330', '请先选择文件']}
      onSubmit={submit}
    />
  )
})

/** Returns what the user must install first, since only installed services and models can be chosen. */
function obstacleOf({
  isLoading,
  services,
  service,
  models,
  model,
}: TranscriptionChoice): TextPair | undefined {
  if (isLoading) return service && ['sivu543', '加载模型中...']
  if (services.length && !service) return ['sivu2186', '当前服务尚未安装，请先安装后再使用转录。']
  return models.length && !model ? ['sivu544', '暂无可用模型'] : undefined
}
