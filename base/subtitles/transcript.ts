import { isRecord, textOf } from '../values'
import { toTimestamp } from './times'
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
