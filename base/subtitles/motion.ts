// The animations of cues in the player. Exports have timings of their own.
import { clamp } from 'es-toolkit'
import type { SubtitleAnimation } from './types'

export interface SubtitleMotionStyle {
  opacity: number
  scale: number
  /** Pixels of the frame, downwards. */
  translateY: number
}

const FADE_IN_MS = 260
const FADE_OUT_MS = 220
const ENTRY_MS = 320
const POP_START_SCALE = 0.72
const SLIDE_PX = 34

/** Takes the frames since the cue began and those until it ends. */
export function resolveMediaSubtitleMotionStyle(
  preset: SubtitleAnimation,
  elapsedFrames: number,
  remainingFrames: number,
  framesPerSecond = 30,
): SubtitleMotionStyle {
  const rate = framesPerSecond > 0 ? framesPerSecond : 30
  const elapsedMs = (Math.max(0, elapsedFrames) * 1000) / rate
  const fadeOut = clamp((Math.max(0, remainingFrames) * 1000) / rate / FADE_OUT_MS, 0, 1)
  switch (preset) {
    case 'fade':
      return { opacity: Math.min(clamp(elapsedMs / FADE_IN_MS, 0, 1), fadeOut), scale: 1, translateY: 0 }
    case 'pop': {
      const progress = easeOutBack(elapsedMs / ENTRY_MS)
      const scale = POP_START_SCALE + (1 - POP_START_SCALE) * progress
      return { opacity: clamp(progress, 0, fadeOut), scale, translateY: 0 }
    }
    case 'slide-up': {
      const progress = easeOutCubic(elapsedMs / ENTRY_MS)
      return { opacity: Math.min(progress, fadeOut), scale: 1, translateY: SLIDE_PX * (1 - progress) }
    }
    default:
      return { opacity: 1, scale: 1, translateY: 0 }
  }
}

export const easeOutCubic = (progress: number): number => 1 - (1 - clamp(progress, 0, 1)) ** 3

/** Exceeds 1 a little before it ends at 1. */
export function easeOutBack(progress: number): number {
  const rest = clamp(progress, 0, 1) - 1
  return 1 + 2.70158 * rest ** 3 + 1.70158 * rest ** 2
}
