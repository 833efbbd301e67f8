/*
 * Turns partial or stored subtitle styles into complete ones and scales them to a frame. Unusable
 * fields are dropped first, then the rest is laid over the defaults and its numbers are limited,
 * and resolving adds the pixel sizes for a frame height. A translation style goes through the same
 * merge, with the main style beneath it.
 */
import { clamp } from 'es-toolkit'
import { isColor } from '../css-color'
import { isRecord } from '../values'
import type { MediaSubtitleStyle, ResolvedSubtitleStyle, SubtitleAnimation } from './types'

/**
 * The font size and stroke width of a style are pixels in a frame of this height.
 */
export const MEDIA_SUBTITLE_REFERENCE_HEIGHT = 720
export const MEDIA_SUBTITLE_FONT_WEIGHT = 700
export const MIN_FONT_SIZE = 12

export const DEFAULT_MEDIA_SUBTITLE_STYLE: MediaSubtitleStyle = {
  textColor: '#FFFFFF',
  fontSize: 32,
  fontFamily: 'Arial, sans-serif',
  maxWidthPercent: 75,
  xPercent: 50,
  yPercent: 10,
  anchor: 'bottom',
  strokeColor: '#000000',
  strokeWidth: 2,
  backgroundColor: '#000000',
  backgroundOpacity: 0.32,
  animationPreset: 'none',
}

/** Stored styles can come from other versions, so missing fields are added, and unknown ones are kept. */
export function mergeMediaSubtitleStyle(style?: unknown): MediaSubtitleStyle {
  const given = definedFields(style)
  const number = (key: NumberKey, min: number, max: number) => {
    // A missing or unreadable value becomes NaN and takes the default, while 0 is kept. A
    // strokeWidth of 20 is limited to 12.
    const value = Number(given[key] ?? Number.NaN)
    return clamp(Number.isFinite(value) ? value : DEFAULT_MEDIA_SUBTITLE_STYLE[key], min, max)
  }
  // The order matters: given fields override the defaults, and the checked fields below override
  // both. The font size uses || and so treats 0 as missing, which gives 32.
  return {
    ...DEFAULT_MEDIA_SUBTITLE_STYLE,
    ...given,
    fontSize: clamp(Number(given.fontSize) || DEFAULT_MEDIA_SUBTITLE_STYLE.fontSize, MIN_FONT_SIZE, 120),
    maxWidthPercent: number('maxWidthPercent', 40, 100),
    xPercent: number('xPercent', 0, 100),
    yPercent: number('yPercent', 0, 100),
    strokeWidth: number('strokeWidth', 0, 12),
    backgroundOpacity: number('backgroundOpacity', 0, 1),
    anchor: given.anchor === 'top' ? 'top' : 'bottom',
    animationPreset: toAnimation(given.animationPreset),
  }
}

/** Fields that the style of the translated line doesn't set are taken from the main style. */
export const mergeTranslationSubtitleStyle = (translationStyle: unknown, mainStyle: unknown) =>
  mergeMediaSubtitleStyle({ ...definedFields(mainStyle), ...definedFields(translationStyle) })

/** Returns the style with its sizes for a frame of this height in pixels. */
export function resolveMediaSubtitleStyle(
  style: unknown,
  frameHeight = MEDIA_SUBTITLE_REFERENCE_HEIGHT,
): ResolvedSubtitleStyle {
  const merged = mergeMediaSubtitleStyle(style)
  const scale = frameHeight / MEDIA_SUBTITLE_REFERENCE_HEIGHT
  // At a height of 1080 the scale is 1.5, so the default font size of 32 becomes 48 and the stroke
  // of 2 becomes 3. In small frames the font stops shrinking at 12, but the stroke doesn't stop.
  return {
    ...merged,
    renderFontSize: Math.max(MIN_FONT_SIZE, Math.round(merged.fontSize * scale)),
    renderStrokeWidth: Math.round(merged.strokeWidth * scale * 100) / 100,
  }
}

export interface ShadowLayer {
  /** Pixels. */
  blur: number
  opacity: number
}

/** The black glow around the letters. */
export function resolveMediaSubtitleShadowLayers(fontSize?: number): ShadowLayer[] {
  const size = Math.max(MIN_FONT_SIZE, fontSize || DEFAULT_MEDIA_SUBTITLE_STYLE.fontSize)
  // A size of 32 gives blurs of 18, 34 and 56 pixels. The minimums matter for small fonts: 12
  // would give 7, 13 and 21.
  return [
    { blur: Math.max(8, Math.round(0.56 * size)), opacity: 0.7 },
    { blur: Math.max(14, Math.round(1.06 * size)), opacity: 0.55 },
    { blur: Math.max(22, Math.round(1.75 * size)), opacity: 0.35 },
  ]
}

/** Part of the contract; nothing calls it so far. */
export const getMediaSubtitleCssTextShadow = (fontSize?: number): string =>
  resolveMediaSubtitleShadowLayers(fontSize)
    .map(({ blur, opacity }) => `0 0 ${blur}px rgba(0, 0, 0, ${opacity})`)
    .join(', ')

type NumberKey = 'maxWidthPercent' | 'xPercent' | 'yPercent' | 'strokeWidth' | 'backgroundOpacity'

/**
 * Leaves out null, undefined and invalid colors, because a spread would otherwise let them
 * overwrite good values of the layer beneath.
 */
function definedFields(style: unknown): Partial<MediaSubtitleStyle> {
  if (!isRecord(style)) return {}
  return Object.fromEntries(
    Object.entries(style).filter(
      ([key, value]) => value !== undefined && value !== null && (!key.endsWith('Color') || isColor(value)),
    ),
  )
}

const toAnimation = (value: unknown): SubtitleAnimation =>
  value === 'fade' || value === 'pop' || value === 'slide-up' ? value : 'none'
