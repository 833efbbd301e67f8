import { storeMessage } from '../../../common/texts'

/** Plugins clone a voice badly from a shorter recording. */
export const MIN_AUDIO_DURATION_SECONDS = 15

/** Formats minutes and seconds, as in "01:05". */
export function formatDurationLabel(seconds: number): string {
  const whole = Math.max(0, Math.floor(seconds) || 0)
  return [Math.floor(whole / 60), whole % 60].map((part) => String(part).padStart(2, '0')).join(':')
}

export const unreadableDuration = () =>
  new Error(storeMessage('sivu1960', '无法读取音频时长，请更换音频文件后重试。'))

/** Throws when the recording is too short to clone a voice from it. */
export function requireDuration(seconds: number) {
  if (seconds >= MIN_AUDIO_DURATION_SECONDS) return
  throw new TooShortError(
    storeMessage('sivu1958', '音频时长不足，至少需要 {{seconds}} 秒。', {
      seconds: MIN_AUDIO_DURATION_SECONDS,
    }),
  )
}

export class TooShortError extends Error {}
