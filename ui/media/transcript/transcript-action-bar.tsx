/*
 * Draws the header above the transcript and decides which tools fit its current state. The tools
 * that work on existing cues appear only when the shown transcript has some, while the transcribe
 * control stays in any case, so that an empty or unreadable transcript can still be filled. The
 * parts share no state of their own: each reads the same session, and the scroll toggle writes to
 * the playback object that the list also reads.
 */
import { LocateFixed, WrapText } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useText } from '../../common/texts'
import { IconButton, ToolRule } from '../../kit'
import { CancelGauge, PanelButton } from '../../translation'
import type { Playback } from '../player/playback'
import type { MediaSubtitleSession } from '../session/media-subtitle-session'
import { CueTranslateControl } from '../translating/cue-translate-control'
import { SegmentationForm } from './segmentation/segmentation-form'
import { SegmentationJob } from './segmentation/segmentation-job'
import { SubtitleControlPanel } from './subtitle-control-panel'
import { TranscribeControl } from './transcribe-control'
import css from './transcript.module.css'

interface TranscriptActionBarProps {
  session: MediaSubtitleSession
  playback: Playback
}

export const TranscriptActionBar = observer(({ session, playback }: TranscriptActionBarProps) => {
  const t = useText()
  const { autoScroll } = playback
  // Counts the shown list, which is also the one that the transcript list draws, so the tools and
  // the rows appear together.
  const hasCues = session.shownLists.transcript.length > 0
  return (
    <header className={css.bar}>
      <h2>{t('sivu450', '转录字幕')}</h2>
      {hasCues && (
        <>
          <IconButton
            label={autoScroll ? t('sivu454', '关闭跟随滚动') : t('sivu453', '开启跟随滚动')}
            aria-pressed={autoScroll}
            onClick={() => playback.setAutoScroll(!autoScroll)}
          >
            <LocateFixed size={16} />
          </IconButton>
          <SubtitleControlPanel session={session} />
          <SegmentationControl session={session} />
          <ToolRule />
        </>
      )}
      <TranscribeControl session={session} />
      {hasCues && <CueTranslateControl session={session} from="transcript" />}
    </header>
  )
})

const SegmentationControl = observer(({ session }: { session: MediaSubtitleSession }) => {
  const t = useText()
  const { job } = session
  // Only a segmentation job turns this button into a gauge. During another job the button stays,
  // and isEditable decides whether it can be pressed.
  if (job instanceof SegmentationJob) return <CancelGauge progress={job.progress} onCancel={job.cancel} />
  return (
    <PanelButton label={t('sivu2122', '智能重分句')} icon={WrapText} disabled={!session.isEditable}>
      {(close) => <SegmentationForm session={session} onClose={close} />}
    </PanelButton>
  )
})
