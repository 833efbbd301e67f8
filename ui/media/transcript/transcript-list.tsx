/*
 * Draws the transcript as a virtual list that follows the playback. The playback time becomes a
 * cue index, which marks one row and, while following is on, scrolls it to the middle. During a
 * transcription a second mechanism keeps the end of the growing list in view until the user
 * scrolls away. Clicks on a row go back to the playback as a seek or to the session as a note.
 */
import { Loader } from '@mantine/core'
import { useVirtualizer } from '@tanstack/react-virtual'
import { computed } from 'mobx'
import { observer } from 'mobx-react-lite'
import { useEffect, useMemo, useRef } from 'react'
import { CueTimeline } from '../../../base/subtitles/cue-timeline'
import { timeToSeconds } from '../../../base/subtitles/times'
import { spanOf } from '../../../base/subtitles/transcript'
import type { TranscriptItem } from '../../../base/subtitles/types'
import { textOf } from '../../../base/values'
import { useText } from '../../common/texts'
import { VirtualRows } from '../../kit'
import { addCueToNote } from '../cue-quote'
import type { Playback } from '../player/playback'
import type { MediaSubtitleSession } from '../session/media-subtitle-session'
import { shownTranslation } from '../translating/shown-translation'
import css from './transcript.module.css'
import { TranscriptRow } from './transcript-row'
import { useFollowedEnd } from './use-followed-end'

/**
 * Heights assumed for rows that aren't measured yet. They shape the scrollbar and the first jump
 * to a distant row, so they should stay near the real heights in the stylesheet.
 */
const ESTIMATED_ROW_HEIGHT_PX = 48
const ESTIMATED_BILINGUAL_HEIGHT_PX = 60
const OVERSCAN_ROWS = 6

interface TranscriptListProps {
  session: MediaSubtitleSession
  playback: Playback
}

/** The list of all cues. Only rows near the view are mounted. */
export const TranscriptList = observer(({ session, playback }: TranscriptListProps) => {
  const t = useText()
  const scroller = useRef<HTMLDivElement>(null)
  const { transcript } = session.shownLists
  // A running translation is shown as it arrives, whatever mode the user has chosen.
  const subtitleMode = session.liveTranslation ? 'bilingual' : session.subtitleState.subtitleMode
  // Undefined also when a translation mode is set but no translation is found. The rows then get
  // an empty text and the lower height estimate.
  const translation = subtitleMode === 'original' ? undefined : shownTranslation(session)
  const currentIndex = useCurrentIndex(transcript, playback)
  // Keeps the same function between renders. A new one each time would defeat the memo of
  // TranscriptRow and redraw the mounted rows on every change of the current cue.
  const addToNote = useMemo(() => (index: number) => addCueToNote(session, index), [session])

  const rows = useVirtualizer({
    count: transcript.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => (translation ? ESTIMATED_BILINGUAL_HEIGHT_PX : ESTIMATED_ROW_HEIGHT_PX),
    overscan: OVERSCAN_ROWS,
  })
  const isTranscribing = session.transcription !== undefined
  // The cue count stands for growth: an added cue scrolls to the end, a text that changes in place
  // doesn't.
  const noteScroll = useFollowedEnd(scroller, transcript.length, isTranscribing)
  // While cues arrive, a paused recording must not scroll the list back to its position.
  const isFollowing = playback.autoScroll && (playback.isPlaying || !isTranscribing)
  useEffect(() => {
    // A negative index means that there is no cue to go to, and the list stays where it is.
    if (isFollowing && currentIndex >= 0) rows.scrollToIndex(currentIndex, { align: 'center' })
  }, [isFollowing, currentIndex, rows])

  // This return must stay below the hooks, since React needs the same hooks in the same order on
  // every render, with or without cues.
  if (!transcript.length)
    return (
      <p className={css.waiting} role="status">
        <Loader size="xs" />
        {session.transcription?.status === 'pending' ? t('sivu732', '等待中') : t('sivu721', '正在转写中...')}
      </p>
    )
  // The last cue's start decides data-hours for the whole list: at 3600 seconds it is set, at 3599
  // the undefined value leaves the attribute out.
  return (
    <div
      ref={scroller}
      className={css.scroller}
      data-hours={timeToSeconds(transcript.at(-1)?.timestamps.from ?? '') >= 3600 || undefined}
      onScroll={noteScroll}
    >
      <VirtualRows rows={rows}>
        {(index) => (
          <TranscriptRow
            cue={transcript[index] as TranscriptItem}
            index={index}
            mode={subtitleMode}
            translation={textOf(translation?.[index]?.text)}
            isCurrent={index === currentIndex}
            onSeek={playback.seek}
            onAddToNote={addToNote}
          />
        )}
      </VirtualRows>
    </div>
  )
})

/** Returns the index of the spoken cue. The component renders again only when it changes, not on every time update. */
function useCurrentIndex(transcript: readonly TranscriptItem[], playback: Playback): number {
  // The computed value and its timeline are built again only for another transcript array or
  // playback. If playback moves from 1.0 to 1.2 seconds within cue 0, the result stays 0 and
  // observers aren't notified.
  const index = useMemo(() => {
    const timeline = new CueTimeline(transcript.map(spanOf))
    return computed(() => timeline.indexAt(playback.currentTime))
  }, [transcript, playback])
  return index.get()
}
