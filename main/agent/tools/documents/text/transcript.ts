// Formats the stored transcript of a recording as lines of text.
import { toTimestamp } from '../../../../../base/subtitles/times'
import { isRecord, textOf } from '../../../../../base/values'
import { sideFileIn } from '../../../../library'
import { isFileIn } from '../../paths'
import { readJsonFile } from './json-text'

/**
 * `source` tells which of the two side files gave the text, and `segmentCount` counts only
 * segments that produced a line.
 */
export interface TranscriptText {
  text: string
  source: 'transcriptInfo' | 'content'
  segmentCount: number
}

/**
 * The content file is read only when the transcript file is absent, damaged or without a line of
 * text. The result is undefined when neither helps, so a returned `text` is never empty.
 */
export async function readMediaTranscriptText(
  path: string,
  workspacePath: string,
  { includeTimestamps }: { includeTimestamps: boolean },
): Promise<TranscriptText | undefined> {
  for (const source of ['transcriptInfo', 'content'] as const) {
    const part = sideFileIn(workspacePath, path, `${source}.json`)
    if (!(await isFileIn(workspacePath, part))) continue
    // A damaged file counts as one without a transcript.
    const stored = await readJsonFile(part).catch(() => undefined)
    const lines = (segmentsOf(stored) ?? [])
      .filter(isRecord)
      .map((segment) => toLine(segment, includeTimestamps))
      .filter(Boolean)
    if (lines.length) return { text: lines.join('\n'), source, segmentCount: lines.length }
  }
}

/**
 * The first member that holds an array wins, even an empty one. A value that `isRecord` rejects is
 * itself tested as the list.
 */
export function segmentsOf(value: unknown): unknown[] | undefined {
  const lists = isRecord(value)
    ? [value.segmentedTranscription, value.transcription, value.segments]
    : [value]
  return lists.find(Array.isArray)
}

/**
 * When only the end is known, the line reads "[? --> 00:00:02.500] Hello". With neither time, the
 * brackets are left out.
 */
function toLine(segment: Record<string, unknown>, includeTimestamps: boolean): string {
  const text = textOf(segment.text) || textOf(segment.content)
  if (!text || !includeTimestamps) return text
  const stamps = isRecord(segment.timestamps) ? segment.timestamps : {}
  // `??` lets a start of 0 seconds through, where `||` would move on to the next member.
  const from = formatTranscriptTimestamp(stamps.from ?? segment.from ?? segment.start)
  const to = formatTranscriptTimestamp(stamps.to ?? segment.to ?? segment.end)
  return from || to ? `[${from || '?'} --> ${to || '?'}] ${text}` : text
}

/** Takes seconds or a clock time, and returns "01:02:03.456". Outside this module, only tests call it. */
export const formatTranscriptTimestamp = (value: unknown): string => toTimestamp(value).replace(',', '.')
