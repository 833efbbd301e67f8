/*
 * Completes the input of a subtitle render: it fills in optional fields, merges partial styles
 * with the defaults, and derives cues from raw segments when no ready ones are given. The
 * remaining media fields pass through unchanged.
 */
import { mapTranscriptItemsToSubtitleCues } from './cues'
import { mergeMediaSubtitleStyle, mergeTranslationSubtitleStyle } from './style'
import type { MediaSubtitleRenderProps, MediaSubtitleStyle } from './types'

/**
 * Fields that the function computes; the input type removes them and adds them back in looser
 * forms.
 */
type Derived = 'subtitleStyle' | 'translationSubtitleStyle' | 'transcriptItems'
type Optional = 'showSubtitle' | 'subtitleMode' | 'subtitleText'

export type RenderPropsInput = Omit<MediaSubtitleRenderProps, Derived | Optional> &
  Partial<Pick<MediaSubtitleRenderProps, 'transcriptItems' | Optional>> & {
    /** Segments of any shape, where there are no `transcriptItems`. */
    transcriptSourceItems?: unknown
    subtitleStyle?: Partial<MediaSubtitleStyle> | null
    translationSubtitleStyle?: Partial<MediaSubtitleStyle> | null
  }

export function buildMediaSubtitleRenderProps({
  transcriptItems,
  transcriptSourceItems,
  subtitleStyle,
  translationSubtitleStyle,
  showSubtitle = true,
  subtitleMode = 'original',
  subtitleText = '',
  ...media
}: RenderPropsInput): MediaSubtitleRenderProps {
  // The main style must be complete first, because the translation style takes its missing fields
  // from it.
  const mainStyle = mergeMediaSubtitleStyle(subtitleStyle)
  return {
    ...media,
    showSubtitle,
    subtitleMode,
    subtitleText,
    transcriptItems: transcriptItems ?? mapTranscriptItemsToSubtitleCues(transcriptSourceItems),
    subtitleStyle: mainStyle,
    translationSubtitleStyle: mergeTranslationSubtitleStyle(translationSubtitleStyle, mainStyle),
  }
}
