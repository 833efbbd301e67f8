/*
 * Plays a recording through an audio element with the browser's own controls, and shows its
 * subtitles on a stage above them. The measured size of the stage becomes the frame in which the
 * subtitles are laid out. The waveform follows the playback state and gives way to a message when
 * playback has failed.
 */
import { useElementSize } from '@mantine/hooks'
import { clamp } from 'es-toolkit'
import { observer } from 'mobx-react-lite'
import { DEFAULT_VIDEO_DIMENSIONS, type MediaSubtitleSession } from '../session/media-subtitle-session'
import type { Playback } from './playback'
import css from './player.module.css'
import { PlayerFailure } from './player-failure'
import { SubtitleOverlay } from './subtitle-overlay'
import { useMediaElement } from './use-media-element'

const BAR_COUNT = 72

/** The heights of the bars are decorative and don't depend on the sound. */
const levels = Array.from({ length: BAR_COUNT }, (_, index) => 0.18 + ((index * 17) % 23) / 100)

/** Subtitles are sized as if they were shown over a picture of this size, but stay readable on a narrow card. */
const { width: PICTURE_WIDTH, height: PICTURE_HEIGHT } = DEFAULT_VIDEO_DIMENSIONS
const MIN_SCALE = 0.5

interface AudioPlayerProps {
  session: MediaSubtitleSession
  playback: Playback
}

export const AudioPlayer = observer(({ session, playback }: AudioPlayerProps) => {
  const audio = useMediaElement<HTMLAudioElement>(session, playback)
  const stage = useElementSize<HTMLDivElement>()
  const { failure } = playback
  // A stage half as wide as the picture gives 0.5, and so does a narrower one. The lower limit
  // also keeps the divisions below from dividing by zero while the stage is unmeasured and its
  // width is 0.
  const scale = clamp(stage.width / PICTURE_WIDTH, MIN_SCALE, 1)
  // Sizes are given before scaling: at scale 0.5, a stage 300 wide becomes a frame 600 wide.
  const frame = {
    width: stage.width / scale,
    height: stage.height / scale,
    styleHeight: PICTURE_HEIGHT,
    scale,
  }
  return (
    <div className={css.area}>
      <div className={css.card}>
        <div ref={stage.ref} className={css.stage}>
          {!failure && <Waveform playback={playback} />}
          <SubtitleOverlay session={session} playback={playback} frame={frame} />
          {failure && <PlayerFailure failure={failure} file={session.file} />}
        </div>
        <audio {...audio} controls />
      </div>
    </div>
  )
})

const Waveform = observer(({ playback }: { playback: Playback }) => {
  // Reading the time in this component keeps AudioPlayer itself from being drawn again at each
  // time update.
  const { currentTime, duration, isPlaying } = playback
  // A duration of 0 means unknown and marks no progress. At 30 of 120 seconds this is 18, and the
  // bars with indexes 0 to 18 are marked.
  const playedCount = duration ? (currentTime / duration) * BAR_COUNT : 0
  return (
    <div className={css.waveform} data-playing={isPlaying || undefined} aria-hidden>
      {levels.map((level, index) => (
        <i
          // biome-ignore lint/suspicious/noArrayIndexKey: the bars have no other identity
          key={index}
          data-played={index <= playedCount || undefined}
          style={{ height: Math.round(18 + level * 88) }}
        />
      ))}
    </div>
  )
})
