// Lays out the text of a cue as lines in a box. The player, the cards of a burned-in video and the ASS script use it.
import { clamp } from 'es-toolkit'
import {
  DEFAULT_MEDIA_SUBTITLE_STYLE,
  MIN_FONT_SIZE,
  mergeTranslationSubtitleStyle,
  resolveMediaSubtitleStyle,
} from './style'
import { estimateSubtitleVisualWidth, type MeasureText } from './text-width'
import type { MediaSubtitleStyle, ResolvedSubtitleStyle, SubtitleMode } from './types'
import { normalizeSubtitleText, wrapSubtitleText } from './wrap'

/** All values are pixels, except the percentage. */
export interface SubtitleBoxMetrics {
  paddingX: number
  paddingY: number
  borderRadius: number
  lineHeightPx: number
  maxWidthPercent: number
  maxBoxWidthPx: number
  maxTextWidthPx: number
}

/** The original or the translation of one cue. */
export interface StyledSubtitleBlock {
  kind: 'original' | 'translation'
  lines: string[]
  style: ResolvedSubtitleStyle
  lineHeightPx: number
  maxLineWidth: number
}

const LINE_HEIGHT_EMS = 1.3

/** `fontSize` is the main style's in this frame, also when the translation is larger. */
export function resolveSubtitleBoxMetrics(box: {
  fontSize?: number
  frameWidth?: number
  maxWidthPercent?: number
}): SubtitleBoxMetrics {
  const size = Math.max(MIN_FONT_SIZE, box.fontSize || DEFAULT_MEDIA_SUBTITLE_STYLE.fontSize)
  const frameWidth = Math.max(320, box.frameWidth || 1280)
  const maxWidthPercent = clamp(box.maxWidthPercent || DEFAULT_MEDIA_SUBTITLE_STYLE.maxWidthPercent, 40, 100)
  const paddingX = Math.max(16, Math.round(0.5 * size))
  const textWidth = Math.round((frameWidth * maxWidthPercent) / 100)
  return {
    paddingX,
    paddingY: Math.max(8, Math.round(0.25 * size)),
    borderRadius: Math.max(18, Math.round(0.45 * size)),
    lineHeightPx: Math.round(LINE_HEIGHT_EMS * size),
    maxWidthPercent,
    maxBoxWidthPx: textWidth + 2 * paddingX,
    maxTextWidthPx: Math.max(4 * size, textWidth),
  }
}

/** Returns the original before the translation, and no blocks for a blank text. */
export function buildStyledSubtitleBlocks(cue: {
  text: string
  subtitleMode?: SubtitleMode
  subtitleStyle: Partial<MediaSubtitleStyle>
  translationSubtitleStyle?: Partial<MediaSubtitleStyle>
  frameHeight: number
  maxTextWidthPx: number
  measure?: MeasureText
}): StyledSubtitleBlock[] {
  const { originalText, translationText } = resolveSubtitleTextsByMode(cue.text, cue.subtitleMode)
  const translationStyle = mergeTranslationSubtitleStyle(cue.translationSubtitleStyle, cue.subtitleStyle)
  const toBlock = (
    kind: StyledSubtitleBlock['kind'],
    text: string,
    givenStyle: Partial<MediaSubtitleStyle>,
  ): StyledSubtitleBlock[] => {
    const style = resolveMediaSubtitleStyle(givenStyle, cue.frameHeight)
    const { renderFontSize: fontSize, fontFamily } = style
    const { measure, maxTextWidthPx: maxWidthPx } = cue
    const lines = wrapSubtitleText(text, { fontSize, fontFamily, maxWidthPx, measure })
    if (!lines.length) return []
    const widths = lines.map((line) => estimateSubtitleVisualWidth(line, fontSize, fontFamily, measure))
    return [
      {
        kind,
        lines,
        style,
        lineHeightPx: Math.round(LINE_HEIGHT_EMS * fontSize),
        maxLineWidth: Math.max(...widths),
      },
    ]
  }
  return [
    ...toBlock('original', originalText, cue.subtitleStyle),
    ...toBlock('translation', translationText, translationStyle),
  ]
}

interface SubtitleTexts {
  originalText: string
  translationText: string
}

export function resolveSubtitleTextsByMode(text: string, mode: SubtitleMode = 'original'): SubtitleTexts {
  const normalized = normalizeSubtitleText(text)
  if (mode === 'bilingual') return splitBilingualText(normalized)
  return mode === 'translation'
    ? { originalText: '', translationText: normalized }
    : { originalText: normalized, translationText: '' }
}

/** The first line is the original, all others the translation. */
export function splitBilingualText(text: string): SubtitleTexts {
  const [originalText = '', ...translation] = normalizeSubtitleText(text)
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
  return { originalText, translationText: translation.join('\n') }
}
