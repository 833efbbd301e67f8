/*
 * Reads stored subtitle settings and translations of unknown shape into typed values, with
 * defaults or empty values in place of what doesn't fit.
 */
import { isRecord, textOf } from '../values'
import type { MediaSubtitleState, SubtitleMode, TranslationItem, TranslationMap } from './types'

export const DEFAULT_MEDIA_SUBTITLE_STATE: MediaSubtitleState = {
  showSubtitle: true,
  subtitleMode: 'original',
  translateId: null,
}

export function normalizeMediaSubtitleState(value: unknown): MediaSubtitleState {
  const { showSubtitle, subtitleMode, translateId } = isRecord(value) ? value : {}
  return {
    showSubtitle: showSubtitle !== false,
    subtitleMode: toSubtitleMode(subtitleMode),
    translateId: (typeof translateId === 'string' && translateId.trim()) || null,
  }
}

export const toSubtitleMode = (value: unknown): SubtitleMode =>
  value === 'translation' || value === 'bilingual' ? value : 'original'

/** Reads the stored translations of the cues. A value that isn't a list counts as an empty one. */
export const normalizeTranslateContentsMap = (value: unknown): TranslationMap =>
  new Map([...readStoredMap(value)].map(([id, items]) => [id, toTranslationItems(items)]))

/** Reads stored pairs, a map or an older object. */
export function readStoredMap(value: unknown): Map<string, unknown> {
  // Maps are handled first, because Object.entries gives nothing for the entries of a Map.
  if (value instanceof Map) return new Map(value)
  if (isRecord(value)) return new Map(Object.entries(value))
  // Entries that aren't arrays are dropped. Ids become strings, so [7, list] is found under "7",
  // and the last of several equal ids wins.
  const pairs = Array.isArray(value) ? value.filter(Array.isArray) : []
  return new Map(pairs.map(([id, content]) => [String(id), content]))
}

/**
 * Keeps one entry for each stored item, whatever its shape, because translations are matched to
 * transcript items by position.
 */
const toTranslationItems = (value: unknown): TranslationItem[] =>
  Array.isArray(value) ? value.map((item) => (isRecord(item) ? item : { text: textOf(item) })) : []
