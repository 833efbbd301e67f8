// The transcript below the player: the cues as they are spoken, and all that makes or remakes them.
import { observer } from 'mobx-react-lite'
import { normalizeTranscriptList } from '../../../base/subtitles/transcript'
import { customEvents, useBusEvent } from '../../common/events'
import { useStores } from '../../common/inject'
import { isTaskCancelled } from '../../common/task-types'
import { useText } from '../../common/texts'
import { LoadFailure, LoadingLines, toast } from '../../kit'
import type { Playback } from '../player/playback'
import type { MediaSubtitleSession } from '../session/media-subtitle-session'
import { SegmentationJob } from './segmentation/segmentation-job'
import { SegmentationPreview } from './segmentation/segmentation-preview'
import css from './transcript.module.css'
import { TranscriptActionBar } from './transcript-action-bar'
import { TranscriptDefaultState } from './transcript-default-state'
import { TranscriptList } from './transcript-list'

interface TranscriptDisplayProps {
  session: MediaSubtitleSession
  /** Tells the time, and seeks. */
  playback: Playback
}

/** Takes the height that the player leaves. */
export const TranscriptDisplay = observer(({ session, playback }: TranscriptDisplayProps) => {
  const t = useText()
  useResultNotice(session)
  return (
    <section className={css.panel} aria-label={t('sivu450', '转录字幕')}>
      <Content session={session} playback={playback} />
    </section>
  )
})

const Content = observer(({ session, playback }: TranscriptDisplayProps) => {
  const { mediaSubtitleStore } = useStores()
  const { status, job, shownLists } = session
  if (status === 'failed' && !job) {
    return (
      <>
        {/* A new transcript can take the place of one that is damaged. */}
        <TranscriptActionBar session={session} playback={playback} />
        <LoadFailure error={session.failure} onRetry={() => mediaSubtitleStore.reloadFile(session.fileId)} />
      </>
    )
  }
  if (status !== 'ready' && !job) return <LoadingLines />
  if (!shownLists.transcript.length && !job) return <TranscriptDefaultState session={session} />
  return (
    <>
      <TranscriptActionBar session={session} playback={playback} />
      {job instanceof SegmentationJob ? (
        <SegmentationPreview job={job} />
      ) : (
        <TranscriptList session={session} playback={playback} />
      )}
    </>
  )
})

/** A transcription runs in the background, and this is where the user waits for it. */
function useResultNotice({ fileId }: MediaSubtitleSession) {
  const t = useText()
  useBusEvent(customEvents.taskStatusChange, (change) => {
    const { status, result } = change
    if (change.fileId !== fileId || change.taskType !== 'transcript') return
    if (status === 'failed' && !isTaskCancelled(change)) toast.error(t('sivu723', '转写失败'), result)
    if (status === 'completed' && !normalizeTranscriptList(result?.transcription).length)
      toast({ title: t('sivu3350', '未识别到语音内容') })
  })
}
