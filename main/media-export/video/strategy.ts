// Chooses one of the two ways of drawing subtitles into a video.
import { isEqual, pick } from 'es-toolkit'
import type { MediaSubtitleRenderProps } from '../../../base/subtitles/types'
import type { VideoExportMode } from '../../../bridge/media-export'
import type { FfmpegCapabilities } from './capabilities'

/** The overlay looks like the player. ASS is used where it looks the same, and when ffmpeg has no overlay filter. */
export interface ExportStrategyChoice {
  /**
   * The last value means that neither way is possible, and `writeVideo` then fails with the
   * reasons in its message.
   */
  strategy: 'sharp-overlay' | 'ass-native' | 'ffmpeg-unavailable'
  reasons: string[]
}

/**
 * Applies only in quality mode, to subtitles that have no other reason for an overlay.
 */
const MAX_CUES_OF_PLAIN_OVERLAY = 80

/**
 * Translated subtitles need the overlay and are refused without it. Others get it if there is a
 * reason for it and the filter exists, and otherwise fall back to ASS. So a background box alone
 * doesn't stop an export when the overlay filter is missing.
 */
export function chooseExportStrategy(
  props: MediaSubtitleRenderProps,
  mode: VideoExportMode,
  capabilities: FfmpegCapabilities,
): ExportStrategyChoice {
  const hasOverlayFilter = capabilities.filters.has('overlay')
  const isTranslated = props.subtitleMode !== 'original'
  if (isTranslated && !hasOverlayFilter)
    return {
      strategy: 'ffmpeg-unavailable',
      reasons: ['bilingual-preview-match', 'ffmpeg-missing-overlay-filter'],
    }

  const cueCount = props.transcriptItems.length
  const needsOverlay = [
    isTranslated && 'bilingual-preview-match',
    props.subtitleStyle.backgroundOpacity > 0 && 'background-box-preview-match',
    hasDistinctTranslationStyle(props) && 'translation-style-preview-match',
  ].filter((reason) => reason !== false)
  // Without cues there is nothing to overlay. The check for ASS below then refuses the export with
  // `no-transcript-items`.
  if (hasOverlayFilter && cueCount) {
    // In fast mode, plain subtitles go to ASS however few they are.
    if (!needsOverlay.length && mode === 'quality' && cueCount <= MAX_CUES_OF_PLAIN_OVERLAY)
      needsOverlay.push('quality-mode-overlay-compatible-animation')
    if (needsOverlay.length)
      return { strategy: 'sharp-overlay', reasons: [...needsOverlay, 'overlay-filter-available'] }
  }

  const obstacles = checkAssCompatibility(props, capabilities)
  if (!obstacles.length) return { strategy: 'ass-native', reasons: ['ass-compatible'] }
  if (!hasOverlayFilter) obstacles.push('ffmpeg-missing-overlay-filter')
  return { strategy: 'ffmpeg-unavailable', reasons: obstacles }
}

/** Returns the reasons why ffmpeg can't draw these subtitles from an ASS script. The list is empty when it can. */
export function checkAssCompatibility(
  props: MediaSubtitleRenderProps,
  { filters }: FfmpegCapabilities,
): string[] {
  // A single bad cue rules out ASS for the whole list, for example one that starts and ends at 2,
  // or one with blank text.
  const cues = props.transcriptItems
  const hasBadCue = cues.some(
    ({ start, end, text }) => !(Number.isFinite(start) && Number.isFinite(end) && end > start && text.trim()),
  )
  return [
    !filters.has('ass') && 'ffmpeg-missing-ass-filter',
    !cues.length && 'no-transcript-items',
    hasBadCue && 'invalid-cue-data',
    !props.subtitleStyle.fontFamily.trim() && 'missing-font-family',
  ].filter((reason) => reason !== false)
}

/**
 * Only these fields decide whether the translation has a style of its own. A different background
 * opacity, for instance, doesn't count.
 */
const SHOWN_FIELDS = ['textColor', 'fontSize', 'fontFamily', 'strokeColor', 'strokeWidth'] as const

/**
 * `pick` makes new objects, so they are compared by their contents.
 */
const hasDistinctTranslationStyle = (props: MediaSubtitleRenderProps) =>
  props.subtitleMode !== 'original' &&
  !isEqual(pick(props.subtitleStyle, SHOWN_FIELDS), pick(props.translationSubtitleStyle, SHOWN_FIELDS))
