/*
 * Plays a recording through its own audio element, while the shared player only keeps track of
 * whose turn it is. Starting claims the player under this component's key, which ends any other
 * preview; when another one starts later, the player calls back and the element is paused. The
 * button's state follows the element's play and pause events, so it is right whichever side
 * stopped the sound. Time and duration also come from the element's events.
 */
import { Slider } from '@mantine/core'
import { AudioLines, Pause, Play } from 'lucide-react'
import { useEffect, useId, useRef, useState } from 'react'
import { useText } from '../../../common/texts'
import { IconButton, titleWhenCut } from '../../../kit'
import type { PreviewPlayer } from '../preview-player'
import css from './audio-preview.module.css'
import { formatDurationLabel } from './durations'

interface AudioPreviewProps {
  /** The shared player, which plays one sound at a time. */
  player: PreviewPlayer
  recording: Blob
  title?: string
  /** Hides the time and the slider. */
  compact?: boolean
}

/** Plays a recording before it is saved. */
export function AudioPreview({ player, recording, title, compact }: AudioPreviewProps) {
  const t = useText()
  // Differs for each mounted instance, so two previews of the same recording don't stop or release
  // each other.
  const key = useId()
  const audio = useRef<HTMLAudioElement>(null)
  const [isPlaying, setPlaying] = useState(false)
  const [time, setTime] = useState(0)
  const [duration, setDuration] = useState(0)
  const address = useObjectUrl(recording)
  // Gives the player back on unmounting. If another key is playing by then, `stop` does nothing.
  useEffect(() => () => player.stop(key), [player, key])

  const showPosition = () => setTime(audio.current?.currentTime ?? 0)
  const toggle = () => {
    const element = audio.current
    if (!element) return
    if (isPlaying) return player.stop(key)
    // The claim must come before `play()`, since the `stop(key)` after a refusal only works while
    // the player holds this key.
    player.claim(key, () => element.pause())
    // The browser refused to play, or the sound was paused before it began.
    element.play().catch(() => player.stop(key))
  }
  return (
    <div className={css.preview}>
      {/* biome-ignore lint/a11y/useMediaCaption: it is the user's own recording, whose text stands beside it */}
      <audio
        ref={audio}
        src={address}
        preload="metadata"
        onLoadedMetadata={({ currentTarget }) => {
          const { duration } = currentTarget
          // The browser can report an infinite duration for recorded audio. It becomes 0 here,
          // which disables the slider and shows both times as 00:00.
          setDuration(Number.isFinite(duration) ? duration : 0)
          showPosition()
        }}
        onTimeUpdate={showPosition}
        onPlay={() => setPlaying(true)}
        onPause={() => setPlaying(false)}
        onEnded={() => {
          // Frees the player's key, which would otherwise still count as playing after the sound
          // has ended.
          player.stop(key)
          setTime(0)
        }}
        onError={() => {
          player.stop(key)
          setTime(0)
          setDuration(0)
        }}
      />
      <IconButton label={isPlaying ? t('sivu1508', '停止') : t('sivu1641', '试听原音')} onClick={toggle}>
        {isPlaying ? <Pause size={16} /> : <Play size={16} />}
      </IconButton>
      <AudioLines size={16} />
      <span {...titleWhenCut}>{title || t('sivu1673', '音频')}</span>
      {!compact && (
        <>
          <small>
            {formatDurationLabel(Math.min(time, duration))} / {formatDurationLabel(duration)}
          </small>
          <Slider
            className={css.slider}
            thumbLabel={t('sivu1673', '音频')}
            label={null}
            min={0}
            max={duration || 1}
            step={0.1}
            disabled={!duration}
            value={Math.min(time, duration)}
            onChange={(value) => {
              if (audio.current) audio.current.currentTime = value
              // Moves the thumb at once, without waiting for the element's next time event.
              setTime(value)
            }}
          />
        </>
      )}
    </div>
  )
}

function useObjectUrl(recording: Blob): string | undefined {
  const [address, setAddress] = useState<string>()
  // The address is made in an effect so that each one has a matching cleanup: an object URL keeps
  // its blob in memory until it is revoked. The first render therefore returns undefined, and the
  // audio element has no source yet.
  useEffect(() => {
    const created = URL.createObjectURL(recording)
    setAddress(created)
    return () => URL.revokeObjectURL(created)
  }, [recording])
  return address
}
