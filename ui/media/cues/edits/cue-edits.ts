// The edits of a single cue. Every function returns new lists, or throws a `CueEditError`.
import { isEqual } from 'es-toolkit'
import { timeToSeconds, toTimestamp } from '../../../../base/subtitles/times'
import type { TranscriptItem } from '../../../../base/subtitles/types'
import type { MediaLists } from '../../session/media-subtitle-session'
import { CueEditError, spliceCues } from './cue-lists'

/** The input in the form of a cue. */
export interface CueDraft {
  from: string
  to: string
  text: string
  translatedText: string
}

const NEW_CUE_SECONDS = 3

/**
 * Saves the translated text in the translation `translateId` and leaves all others unchanged. If the cue's times don't
 * change, its `timestamps` object stays the same, since an open form finds its cue by it.
 */
export function saveCue(lists: MediaLists, index: number, draft: CueDraft, translateId?: string): MediaLists {
  const text = draft.text.trim()
  if (!text) throw new CueEditError(['sivu599', '字幕内容不能为空'])
  const { start, end } = readTimes(draft)
  const before = lists.transcript[index]
  const edited = cueOf(start, end, text)
  const cue = before && isEqual(before.timestamps, edited.timestamps) ? { ...before, text } : edited
  return spliceCues(lists, index, 1, [cue], (old, id) =>
    id === translateId ? [{ ...old[0], text: draft.translatedText.trim() }] : old,
  )
}

/**
 * Splits the typed text at `offset`, and the time in proportion. Both halves lose their translations, since nobody
 * knows where those would split.
 */
export function splitCue(lists: MediaLists, index: number, draft: CueDraft, offset: number): MediaLists {
  const boundary = characterBoundary(draft.text, offset)
  if (boundary <= 0 || boundary >= draft.text.length)
    throw new CueEditError(['sivu604', '无法在当前位置切割字幕'])
  const first = draft.text.slice(0, boundary).trim()
  const second = draft.text.slice(boundary).trim()
  if (!first || !second) throw new CueEditError(['sivu605', '切割后不能出现空字幕'])
  const { start, end } = readTimes(draft)
  const share = Math.min(0.9, Math.max(0.1, first.length / (first.length + second.length)))
  const middle = start + (end - start) * share
  const halves = [cueOf(start, middle, first), cueOf(middle, end, second)]
  return spliceCues(lists, index, 1, halves, ([old]) => [{ ...old, text: '' }, { text: '' }])
}

export function insertCueBelow(lists: MediaLists, index: number, text: string): MediaLists {
  const end = timeToSeconds(lists.transcript[index]?.timestamps.to ?? '')
  return spliceCues(lists, index + 1, 0, [createEmptySubtitle(end, text)], () => [{ text: '' }])
}

export const deleteCue = (lists: MediaLists, index: number): MediaLists =>
  spliceCues(lists, index, 1, [], () => [])

export function createEmptySubtitle(startSeconds = 0, text = '请填写字幕'): TranscriptItem {
  const start = Math.max(0, startSeconds || 0)
  return cueOf(start, start + NEW_CUE_SECONDS, text)
}

const cueOf = (start: number, end: number, text: string): TranscriptItem => ({
  timestamps: { from: toTimestamp(start), to: toTimestamp(end) },
  text,
})

function readTimes({ from, to }: CueDraft): { start: number; end: number } {
  const start = timeToSeconds(from.trim())
  const end = timeToSeconds(to.trim())
  if (Number.isFinite(start) && Number.isFinite(end) && end > start) return { start, end }
  throw new CueEditError(['sivu600', '请输入有效的字幕时间'], ['sivu601', '结束时间必须大于开始时间'])
}

/**
 * Returns `offset`, or the start of the character around it: an emoji or an accented letter can consist of several
 * units.
 */
function characterBoundary(text: string, offset: number): number {
  if (offset >= text.length) return text.length
  return new Intl.Segmenter().segment(text).containing(offset)?.index ?? offset
}
