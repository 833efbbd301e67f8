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

/** In seconds. NaN for an invalid stamp. */
export interface TimeSpan {
  start: number
  end: number
}

const spans = new WeakMap<TranscriptItem['timestamps'], TimeSpan>()

/**
 * Caches the result by the object `timestamps`, which is never changed in place. Items that differ only in their text
 * share that object, and undo steps contain thousands of them.
 */
export function spanOf({ timestamps }: TranscriptItem): TimeSpan {
  const known = spans.get(timestamps)
  if (known) return known
  const span = { start: timeToSeconds(timestamps.from), end: timeToSeconds(timestamps.to) }
  spans.set(timestamps, span)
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

/** Returns the greatest length of a line after a re-segmentation, counted without white space. */
export function normalizeMaxCharsPerLine(value: unknown, fallback = DEFAULT_MAX_CHARS_PER_LINE): number {
  const limit = Number(value ?? Number.NaN)
  return Math.max(1, Math.round(Number.isFinite(limit) ? limit : fallback))
}
