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

/** Reads the stored pairs, a map or an older object. Lists that are none count as empty. */
export function normalizeTranslateContentsMap(value: unknown): TranslationMap {
  const entries: Iterable<[unknown, unknown]> =
    value instanceof Map ? value : Array.isArray(value) ? value : isRecord(value) ? Object.entries(value) : []
  return new Map([...entries].map(([id, items]) => [String(id), toTranslationItems(items)]))
}

const toTranslationItems = (value: unknown): TranslationItem[] =>
  Array.isArray(value) ? value.map((item) => (isRecord(item) ? item : { text: textOf(item) })) : []
