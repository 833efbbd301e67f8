import { observer } from 'mobx-react-lite'
import { useDeferredValue, useEffect, useRef, useState } from 'react'
import { useLocation } from 'react-router'
import { isAudioMediaFile } from '../../../base/subtitles/media-files'
import { customEvents, useBusEvent } from '../../common/events'
import type { LibraryFileRecord } from '../../common/types'
import { useIsShown } from '../../navigation'
import { isEditable } from '../../reader'
import { useMediaSession } from '../session/use-media-session'
import { TranscriptDisplay } from '../transcript/transcript-display'
import { AudioPlayer } from './audio-player'
import { Playback } from './playback'
import css from './player.module.css'
import { VideoPlayer } from './video-player'

/** The page of a recording, with the player above the transcript. */
export const MediaPage = observer(({ file }: { file: LibraryFileRecord }) => {
  const session = useMediaSession(file)
  const [playback] = useState(() => new Playback())
  useQuotedMoment(playback)
  useBusEvent(customEvents.mediaSubtitleSeekRequested, ({ fileId, time }) => {
    if (fileId === file.fileId) playback.seek(time)
  })
  const page = useFocusWhenShown(file.fileId)
  // The media element is mounted first, so that it loads its first picture while the rows are being drawn.
  const hasPlayer = useDeferredValue(true, false)
  if (!session) return null
  const Player = isAudioMediaFile(file) ? AudioPlayer : VideoPlayer
  return (
    <div ref={page} tabIndex={-1} className={css.page}>
      <Player session={session} playback={playback} />
      {hasPlayer && <TranscriptDisplay session={session} playback={playback} />}
    </div>
  )
})

/** Focuses the player when a recording is opened, so that its keys work at once. For components inside `observer`. */
function useFocusWhenShown(fileId: string) {
  const page = useRef<HTMLDivElement>(null)
  const isShown = useIsShown(fileId)
  useEffect(() => {
    if (isShown && !isEditable(document.activeElement)) page.current?.focus({ preventScroll: true })
  }, [isShown])
  return page
}

interface OpenedFor {
  annotation?: { type?: string; startSeconds?: unknown; time?: unknown }
}

/** Seeks to the time of a quote each time that the user follows it from a note. */
function useQuotedMoment(playback: Playback) {
  const { key, state } = useLocation()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for one navigation
  useEffect(() => {
    const { annotation } = (state as OpenedFor | null) ?? {}
    const seconds = annotation?.startSeconds ?? annotation?.time
    if (!annotation?.type?.startsWith('media-transcript') || typeof seconds !== 'number') return
    playback.setAutoScroll(true)
    playback.seek(seconds)
  }, [key, playback])
}
