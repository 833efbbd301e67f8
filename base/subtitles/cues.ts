/*
 * Turns transcript items or raw segments into timed cues. Typed items can be combined with a
 * stored translation, whereas raw segments have their times parsed first and keep their own text.
 * Both paths drop a cue that has no text or doesn't end after it starts.
 */
import { isRecord, textOf } from '../values'
import { toSubtitleMode } from './state'
import { parseTranscriptTimeToSeconds } from './times'
import { normalizeTranscriptList, spanOf, textOfSegment, timesOf } from './transcript'
import type { SubtitleCue, SubtitleMode, TranscriptItem, TranslationMap } from './types'

export interface CueOptions {
  subtitleMode?: SubtitleMode
  translateId?: string | null
  translateContents?: TranslationMap
}

/** Items without a translation show their own text. */
export function buildMediaSubtitleCuesFromTranscriptItems(
  items: readonly TranscriptItem[],
  { subtitleMode, translateId, translateContents }: CueOptions = {},
): SubtitleCue[] {
  const mode = toSubtitleMode(subtitleMode)
  const translation = translateId?.trim() ? translateContents?.get(translateId.trim()) : undefined
  // Translations are matched by position, so the index must be that of the unfiltered items;
  // filtering before this step would shift the later translations.
  return items.flatMap((item, index) => {
    const { start, end } = spanOf(item)
    if (!(Number.isFinite(start) && Number.isFinite(end) && end > start)) return []
    const cue = { start, end, text: cueText(mode, item.text.trim(), textOf(translation?.[index]?.text)) }
    return cue.text ? [cue] : []
  })
}

/** Part of the contract; nothing calls it so far. */
export const buildMediaSubtitleCuesFromUnknownTranscript = (segments: unknown, options: CueOptions) =>
  buildMediaSubtitleCuesFromTranscriptItems(normalizeTranscriptList(segments), options)

/** Takes segments of any shape. The cues have the original text. */
export function mapTranscriptItemsToSubtitleCues(segments: unknown): SubtitleCue[] {
  if (!Array.isArray(segments)) return []
  return segments.filter(isRecord).flatMap((segment) => {
    const { from, to } = timesOf(segment)
    const cue = {
      start: parseTranscriptTimeToSeconds(from),
      end: parseTranscriptTimeToSeconds(to),
      text: textOfSegment(segment),
    }
    // If either time is NaN, the comparison is false and the segment is dropped.
    return cue.text && cue.end > cue.start ? [cue] : []
  })
}

function cueText(mode: SubtitleMode, source: string, translated: string): string {
  if (mode === 'original' || !translated) return source
  // In bilingual mode the source comes first; the trim removes the leading line break when the
  // source is empty.
  return mode === 'translation' ? translated : `${source}\n${translated}`.trim()
}
