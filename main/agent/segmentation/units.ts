// The units of a transcript that a model regroups into subtitle lines. The model never changes their times.
import { collapseSpace } from '../../../base/cut-text'
import { joinTranscriptParagraphText } from '../../../base/subtitles/paragraphs'
import { timeToSeconds, toTimestamp } from '../../../base/subtitles/times'
import { isRecord, textOf } from '../../../base/values'

export interface TranscriptUnit {
  /** The position in the source list. Entries that could not be parsed leave gaps in the numbering. */
  index: number
  text: string
  startMs: number
  endMs: number
  /** Formatted as "01:02:03,456". */
  start: string
  end: string
}

const SEGMENT_LISTS = ['rawTranscription', 'transcription', 'segmentedTranscription', 'segments']
const WRAPPERS = ['data', 'result', 'payload']

/** Prefers the plugin's raw result, because its segments are shorter than the cues that were made of them. */
export function extractTranscriptUnits(rawPayload: unknown, transcriptItems: unknown) {
  const rawUnits = toUnits(findSegments(rawPayload))
  if (rawUnits.length) return { units: rawUnits, source: 'raw' as const }
  return { units: toUnits(transcriptItems), source: 'transcript' as const }
}

/** A batch of units may end after a sentence or before a long pause. */
export function isSegmentBoundary(unit: TranscriptUnit, next: TranscriptUnit | undefined): boolean {
  return !next || next.startMs - unit.endMs >= LONG_PAUSE_MS || SENTENCE_END.test(unit.text)
}

const LONG_PAUSE_MS = 850
const SENTENCE_END = /[。！？!?；;…]["'“”‘’)）\]]*$/

export const joinUnitTexts = (units: readonly TranscriptUnit[]): string =>
  units.reduce((text, unit) => joinTranscriptParagraphText(text, unit.text), '')

export const countChars = (text: string): number => text.replace(/\s/g, '').length

function findSegments(payload: unknown): unknown[] | undefined {
  if (Array.isArray(payload)) return payload.length ? payload : undefined
  if (!isRecord(payload)) return undefined
  for (const key of SEGMENT_LISTS) {
    const list = payload[key]
    if (Array.isArray(list) && list.length) return list
  }
  for (const key of WRAPPERS) {
    const found = findSegments(payload[key])
    if (found) return found
  }
  return undefined
}

const toUnits = (entries: unknown): TranscriptUnit[] =>
  Array.isArray(entries) ? entries.flatMap((entry, index) => toUnit(entry, index) ?? []) : []

function toUnit(entry: unknown, index: number): TranscriptUnit | undefined {
  if (!isRecord(entry)) return undefined
  const stamps = isRecord(entry.timestamps) ? entry.timestamps : {}
  const text = collapseSpace(textOf(entry.text ?? entry.content))
  const startMs =
    parseTimeToMs(entry.startMs ?? entry.start_ms ?? entry.timestampMs, true) ??
    parseTimeToMs(stamps.from ?? entry.start ?? entry.from)
  const endMs =
    parseTimeToMs(entry.endMs ?? entry.end_ms, true) ?? parseTimeToMs(stamps.to ?? entry.end ?? entry.to)
  if (!text || startMs === undefined || endMs === undefined) return undefined
  const lastMs = Math.max(startMs, endMs)
  return {
    index,
    text,
    startMs,
    endMs: lastMs,
    start: toTimestamp(startMs / 1000),
    end: toTimestamp(lastMs / 1000),
  }
}

/** `isInMs` gives the unit of a bare number. It has no effect on a clock time such as "01:02:03". */
function parseTimeToMs(value: unknown, isInMs = false): number | undefined {
  const text = textOf(value)
  if (!text) return undefined
  const number = Number(text)
  const ms = Number.isNaN(number) ? timeToSeconds(text) * 1000 : number * (isInMs ? 1 : 1000)
  return Number.isFinite(ms) ? Math.max(0, Math.round(ms)) : undefined
}
