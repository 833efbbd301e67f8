// The animations of cues in exports. Their timings differ a little from those of the player.
import { clamp } from 'es-toolkit'
import type { SubtitleMotionStyle } from '../../base/subtitles/motion'
import type { SubtitleAnimation } from '../../base/subtitles/types'

const MIN_MOVING_SECONDS = 0.08

/** The highest scale of a cue that pops up. */
export const MAX_SCALE = 1.08

/** Pixels that a sliding cue rises. */
export const slideDistance = (frameHeight: number) => Math.max(34, Math.round(0.05 * frameHeight))

/** Takes the seconds since the cue began. */
export function exportMotionAt(
  preset: SubtitleAnimation,
  elapsed: number,
  duration: number,
  frameHeight: number,
): SubtitleMotionStyle {
  const fade = (secondsIn: number, secondsOut: number) =>
    Math.min(
      clamp(elapsed / Math.min(secondsIn, duration), 0, 1),
      clamp((duration - elapsed) / Math.min(secondsOut, duration), 0, 1),
    )
  if (duration <= MIN_MOVING_SECONDS) return { opacity: 1, scale: 1, translateY: 0 }
  switch (preset) {
    case 'fade':
      return { opacity: fade(0.26, 0.22), scale: 1, translateY: 0 }
    case 'pop':
      return { opacity: fade(0.1, 0.1), scale: popScaleAt(elapsed), translateY: 0 }
    case 'slide-up': {
      const remaining = 1 - clamp(elapsed / Math.min(0.32, duration), 0, 1)
      return { opacity: fade(0.12, 0.1), scale: 1, translateY: slideDistance(frameHeight) * remaining }
    }
    default:
      return { opacity: 1, scale: 1, translateY: 0 }
  }
}

function popScaleAt(elapsed: number): number {
  if (elapsed < 0.2) return 0.72 + (MAX_SCALE - 0.72) * (elapsed / 0.2)
  return MAX_SCALE - (MAX_SCALE - 1) * clamp((elapsed - 0.2) / 0.12, 0, 1)
}
