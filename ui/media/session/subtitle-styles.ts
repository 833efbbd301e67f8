import { mergeMediaSubtitleStyle, mergeTranslationSubtitleStyle } from '../../../base/subtitles/style'
import type { MediaSubtitleStyle } from '../../../base/subtitles/types'

export interface SubtitleStyles {
  readonly subtitleStyle: MediaSubtitleStyle
  readonly translationSubtitleStyle: MediaSubtitleStyle
}

/** Completes both styles. The translated line inherits from the main style what it doesn't set itself. */
export function toStyles(style: unknown, translationStyle: unknown): SubtitleStyles {
  const subtitleStyle = mergeMediaSubtitleStyle(style)
  return {
    subtitleStyle,
    translationSubtitleStyle: mergeTranslationSubtitleStyle(translationStyle, subtitleStyle),
  }
}
