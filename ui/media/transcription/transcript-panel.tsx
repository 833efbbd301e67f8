/*
 * Connects the transcription form to the choice from the plugins module, for a single recording.
 * It passes no obstacle of its own, so the choice alone decides whether the form can be submitted,
 * and the config goes unchanged to onTranscribe.
 */
import { observer } from 'mobx-react-lite'
import { useText } from '../../common/texts'
import { type TranscriptTaskConfig, useTranscriptionChoice } from '../../plugins'
import { TranscriptConfigSection } from './transcript-config-section'
import css from './transcription.module.css'

/** Sets up the transcription of one recording. */
export const TranscriptPanel = observer(
  ({ onTranscribe }: { onTranscribe(config: TranscriptTaskConfig): void }) => {
    const t = useText()
    const choice = useTranscriptionChoice()
    return (
      <div className={css.panel}>
        <TranscriptConfigSection
          choice={choice}
          submitLabel={t('sivu455', '开始转写')}
          onSubmit={onTranscribe}
        />
      </div>
    )
  },
)
