import { observer } from 'mobx-react-lite'
import { useText } from '../../common/texts'
import { type TranscriptTaskConfig, useTranscriptionChoice } from '../../plugins'
import { TranscriptConfigSection } from './transcript-config-section'

interface BatchTranscriptFormProps {
  fileCount: number
  submit(config: TranscriptTaskConfig): void
}

/** Sets up the transcription of the files that are chosen in the batch dialog. */
export const BatchTranscriptForm = observer(({ fileCount: count, submit }: BatchTranscriptFormProps) => {
  const t = useText()
  const choice = useTranscriptionChoice()
  return (
    <TranscriptConfigSection
      choice={choice}
      submitLabel={count ? t('sivu552', '开始转写 {{count}} 个文件', { count }) : t('sivu455', '开始转写')}
      obstacle={count ? undefined : ['sivu330', '请先选择文件']}
      onSubmit={submit}
    />
  )
})
