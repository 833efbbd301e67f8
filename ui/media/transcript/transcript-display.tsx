// The transcript below the player, with the controls that create or change it.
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
  /** Gives the current time, and seeks. */
  playback: Playback
}

/** The transcript takes the height that the player leaves. */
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
        {/* The controls stay usable, since a new transcript can replace a damaged one. */}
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

/**
 * Shows a notice when a transcription fails or finds no speech, since it runs in the background while the user waits
 * here.
 */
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
