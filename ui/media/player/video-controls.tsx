/*
 * Draws the control bar from the observable state of `Playback` and keeps no state of its own.
 * Each input goes back to `Playback`, whose changes then render the bar again. While the progress
 * slider is dragged it calls `scrub` for each new value, and `seek` once when the drag ends.
 */
import { ActionIcon, Slider } from '@mantine/core'
import { type LucideIcon, Maximize, Minimize, Pause, Play, Volume2, VolumeX } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { formatTime2 } from '../../../base/subtitles/times'
import { useText } from '../../common/texts'
import type { Playback } from './playback'
import css from './player.module.css'

/** The control bar over the lower edge of the picture. */
export const VideoControls = observer(({ playback }: { playback: Playback }) => {
  const t = useText()
  // Reading these during render is what makes `observer` follow them. The handlers below are
  // handed over without their object, so `togglePlayback`, `scrub`, `seek`, `toggleMute` and
  // `setVolume` have to work without a caller's `this`.
  const { currentTime, duration, isPlaying, isMuted, volume, isTheatre } = playback
  // A volume of 0 shows the muted icon too, even if `isMuted` is false.
  const isSilent = isMuted || volume === 0
  // Keeps clock and slider within the recording: 12.04 of 12 seconds gives 12. With a duration of
  // 0 the time is 0 as well, while the slider's `max` stays at 0.1 so that its range isn't empty.
  const time = Math.min(currentTime, duration)
  return (
    <div className={css.controls}>
      <ControlButton
        label={isPlaying ? t('sivu3159', '暂停') : t('sivu3160', '播放')}
        icon={isPlaying ? Pause : Play}
        isFilled
        onClick={playback.togglePlayback}
      />
      <span className={css.clock}>
        {formatTime2(time)} / {formatTime2(duration)}
      </span>
      <Slider
        className={css.progress}
        thumbLabel={t('sivu3153', '播放位置')}
        label={null}
        min={0}
        max={Math.max(duration, 0.1)}
        step={0.1}
        value={time}
        onChange={playback.scrub}
        onChangeEnd={playback.seek}
      />
      <div className={css.volume}>
        <ControlButton
          label={isSilent ? t('sivu3155', '取消静音') : t('sivu3154', '静音')}
          icon={isSilent ? VolumeX : Volume2}
          onClick={playback.toggleMute}
        />
        <Slider
          thumbLabel={t('sivu3156', '音量')}
          label={null}
          min={0}
          max={1}
          step={0.01}
          value={isMuted ? 0 : volume}
          onChange={playback.setVolume}
        />
      </div>
      <ControlButton
        label={isTheatre ? t('sivu3158', '退出全屏') : t('sivu352', '全屏查看')}
        icon={isTheatre ? Minimize : Maximize}
        onClick={() => playback.setTheatre(!isTheatre)}
      />
    </div>
  )
})

interface ControlButtonProps {
  label: string
  icon: LucideIcon
  /**
   * Fills the icon's shape with the text colour instead of drawing only its outline.
   */
  isFilled?: boolean
  onClick(): void
}

/** The label is a native title, since a tooltip of the page would lie beneath a player that fills the window. */
const ControlButton = ({ label, icon: Icon, isFilled, onClick }: ControlButtonProps) => (
  <ActionIcon
    aria-label={label}
    title={label}
    onClick={onClick}
    // The focus stays where it is, so that the space bar still plays and pauses.
    onMouseDown={(event) => event.preventDefault()}
  >
    <Icon size={16} fill={isFilled ? 'currentColor' : 'none'} />
  </ActionIcon>
)
