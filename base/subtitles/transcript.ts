import { isRecord, textOf } from '../values'
import { timeToSeconds, toTimestamp } from './times'
import type { TranscriptItem } from './types'

/** Reads the segments of any recognition plugin. Those without a text or a time are left out. */
export function normalizeTranscriptList(segments: unknown): TranscriptItem[] {
  if (!Array.isArray(segments)) return []
  return segments.filter(isRecord).flatMap((segment) => {
    const { from, to } = timesOf(segment)
    const item = {
      timestamps: { from: toTimestamp(from), to: toTimestamp(to) },
      text: textOfSegment(segment),
    }
    return item.text && item.timestamps.from && item.timestamps.to ? [item] : []
  })
}

/** In seconds; NaN for what is no time. */
export interface TimeSpan {
  start: number
  end: number
}

const spans = new WeakMap<TranscriptItem, TimeSpan>()

/** Items are never changed in place, so the stamps of each are read only once, however often its list changes. */
export function spanOf(item: TranscriptItem): TimeSpan {
  const known = spans.get(item)
  if (known) return known
  const { from, to } = item.timestamps
  const span = { start: timeToSeconds(from), end: timeToSeconds(to) }
  spans.set(item, span)
  return span
}

/** A plain copy for storing. */
export const serializeTranscriptList = (items: readonly TranscriptItem[]): TranscriptItem[] =>
  items.map(({ timestamps: { from, to }, text }) => ({ timestamps: { from, to }, text }))

export function timesOf(segment: Record<string, unknown>): { from: unknown; to: unknown } {
  const stamps = isRecord(segment.timestamps) ? segment.timestamps : {}
  return { from: stamps.from ?? segment.from ?? segment.start, to: stamps.to ?? segment.to ?? segment.end }
}

export const textOfSegment = ({ text, content }: Record<string, unknown>): string => textOf(text ?? content)

const DEFAULT_MAX_CHARS_PER_LINE = 20

/** The longest line that a re-segmentation shall make, counted without white space. */
export function normalizeMaxCharsPerLine(value: unknown, fallback = DEFAULT_MAX_CHARS_PER_LINE): number {
  const limit = Number(value ?? Number.NaN)
  return Math.max(1, Math.round(Number.isFinite(limit) ? limit : fallback))
}
