/*
 * Stacks the video, its failure message, the subtitles and the controls in one area, and connects
 * the session with the playback. The video element reports its size to the session, and that size
 * returns here as the frame in which the subtitles are laid out.
 */
import { useElementSize } from '@mantine/hooks'
import { observer } from 'mobx-react-lite'
import { type CSSProperties, useRef } from 'react'
import { DEFAULT_VIDEO_DIMENSIONS, type MediaSubtitleSession } from '../session/media-subtitle-session'
import type { Playback } from './playback'
import css from './player.module.css'
import { PlayerFailure } from './player-failure'
import { SubtitleOverlay } from './subtitle-overlay'
import { useMediaElement } from './use-media-element'
import { useTheatre } from './use-theatre'
import { useVideoKeys } from './use-video-keys'
import { VideoControls } from './video-controls'

interface VideoPlayerProps {
  session: MediaSubtitleSession
  playback: Playback
}

export const VideoPlayer = observer(({ session, playback }: VideoPlayerProps) => {
  // The outermost element, which `useTheatre` turns into a popover. Subtitles and controls must
  // stay inside it to appear in the top layer with the video.
  const area = useRef<HTMLDivElement>(null)
  const video = useMediaElement<HTMLVideoElement>(session, playback)
  const picture = useElementSize<HTMLDivElement>()
  useVideoKeys(session.fileId, playback)
  useTheatre(area, session.fileId, playback)

  // The defaults apply until the size of the picture is known.
  const { width = DEFAULT_VIDEO_DIMENSIONS.width, height = DEFAULT_VIDEO_DIMENSIONS.height } = session.media
  // A picture 640 pixels wide on the screen, for a recording of 1280, gives a scale of 0.5. Before
  // the first measurement the scale is 0.
  const frame = { width, height, scale: picture.width / width }
  // A "picture" failure keeps the controls, since the sound may still play.
  const { failure, areControlsShown, isPlaying } = playback
  return (
    <div ref={area} className={css.area}>
      <div
        ref={picture.ref}
        className={css.picture}
        style={{ '--aspect': width / height } as CSSProperties}
        data-idle={(isPlaying && !areControlsShown) || undefined}
        onPointerMove={playback.showControls}
        onPointerLeave={playback.hideControlsSoon}
      >
        <video
          {...video}
          onClick={playback.togglePlayback}
          onDoubleClick={() => playback.setTheatre(!playback.isTheatre)}
        />
        {failure && <PlayerFailure failure={failure} file={session.file} />}
        <SubtitleOverlay session={session} playback={playback} frame={frame} />
        {failure !== 'format' && <VideoControls playback={playback} />}
      </div>
    </div>
  )
})
