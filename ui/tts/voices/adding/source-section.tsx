/*
 * Lets the user supply the audio for a cloned voice, either as a local file or through the
 * microphone. The mode of the draft decides which of the two is shown. File, take and errors are
 * read from the draft and its recorder, and the buttons call their methods, so a finished take or
 * a chosen file appears here by way of that state. Both kinds are played through the one player
 * that the dialog passes in.
 */
import { Button } from '@mantine/core'
import { FileAudio, Mic, Square } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useText } from '../../../common/texts'
import type { PreviewPlayer } from '../preview-player'
import { AudioPreview } from '../recording/audio-preview'
import { formatDurationLabel } from '../recording/durations'
import { getVoiceCloneAssetReferenceSample } from '../recording/reading-samples'
import css from './add-voice-dialog.module.css'
import type { VoiceDraft } from './voice-draft'

interface SourceProps {
  draft: VoiceDraft
  player: PreviewPlayer
}

/** The recording or audio file from which the voice is cloned. */
export const SourceSection = observer(function SourceSection(props: SourceProps) {
  const t = useText()
  return (
    <section className={css.section} aria-label={t('sivu1673', '音频')}>
      <h3>{t('sivu1673', '音频')}</h3>
      {props.draft.mode === 'import' ? <ImportedFile {...props} /> : <Recording {...props} />}
    </section>
  )
})

const ImportedFile = observer(function ImportedFile({ draft, player }: SourceProps) {
  const t = useText()
  const { file, fileError } = draft
  // A file without a name gets a general text, and a length of 0 hides the duration. `fileError`
  // is shown independently of `file`, so a message can stand beside a file. `pickFile` is handed
  // over without its draft and has to work when called on its own, as does `recorder.stop` further
  // down.
  return (
    <>
      <div className={css.row}>
        <Button leftSection={<FileAudio size={16} />} disabled={draft.isBusy} onClick={draft.pickFile}>
          {file ? t('sivu1935', '重新选择音频') : t('sivu1936', '选择本地音频')}
        </Button>
        {file ? (
          <span>{file.name || t('sivu1479', '已选择音频文件')}</span>
        ) : (
          <small>{t('sivu1937', '选择一个本地音频文件作为声音源。')}</small>
        )}
        {file && file.seconds > 0 && (
          <small>
            {t('sivu2100', '音频时长：{{duration}}', { duration: formatDurationLabel(file.seconds) })}
          </small>
        )}
      </div>
      {file && <AudioPreview player={player} recording={file.recording} title={file.fileName} />}
      {fileError && (
        <p className={css.error} role="alert">
          {fileError}
        </p>
      )}
    </>
  )
})

const Recording = observer(function Recording({ draft, player }: SourceProps) {
  const t = useText()
  const { recorder, job, language } = draft
  // `status` chooses between the stop and start buttons. If the recorder is busy in a status other
  // than "recording", the start button shows a spinner.
  const { status, take, error, elapsedSeconds } = recorder
  // Until there is a take, a sample to read aloud fills the place of the preview. It follows the
  // language chosen in the draft, and `lang` tells the browser which language that is. A running
  // job blocks a new recording, and an error appears below without hiding an existing take.
  return (
    <>
      <div className={css.row}>
        {status === 'recording' ? (
          <>
            <Button variant="filled" color="red" leftSection={<Square size={16} />} onClick={recorder.stop}>
              {t('sivu1482', '停止录音')}
            </Button>
            <small role="timer">
              {t('sivu2101', '录音时长：{{duration}}', { duration: formatDurationLabel(elapsedSeconds) })}
            </small>
          </>
        ) : (
          <Button
            leftSection={<Mic size={16} />}
            loading={recorder.isBusy}
            disabled={Boolean(job)}
            onClick={() => {
              player.stop() // The microphone would record the preview.
              void draft.startRecording()
            }}
          >
            {take ? t('sivu1480', '重新录制') : t('sivu1481', '开始录音')}
          </Button>
        )}
      </div>
      <p className={css.note}>{t('sivu1957', '你可以朗读下方文本进行录音，并确保录音时长超过 15 秒。')}</p>
      {take ? (
        <AudioPreview player={player} recording={take.recording} title={t('sivu1641', '试听原音')} compact />
      ) : (
        <p className={css.sample} lang={language}>
          {getVoiceCloneAssetReferenceSample(language)}
        </p>
      )}
      {error && (
        <p className={css.error} role="alert">
          {error}
        </p>
      )}
    </>
  )
})
