// What a link task keeps of the downloader's information, which can be megabytes long.
import { uniq } from 'es-toolkit'
import { shorten } from '../../../base/cut-text'
import { isRecord } from '../../../base/values'
import type { OpenRecord } from '../../common/types'
import { numberOf } from './task-kind'

/**
 * The keys also decide which text fields are kept: one without a row here is dropped.
 */
const MAX_TEXT_CHARS = {
  title: 200,
  filename: 240,
  description: 1200,
  thumbnail: 2000,
  quality: 80,
  url: 2000,
  ext: 32,
  video_ext: 32,
  audio_ext: 32,
  format: 120,
  format_id: 64,
  format_note: 120,
}
const MAX_LANGUAGES = 20
const MAX_FORMATS = 3
const MAX_CHAPTERS = 12

/**
 * Builds a new object from named fields instead of deleting from the given one, so large fields
 * that nobody listed cannot slip through.
 */
export function sanitizeYtdlpInfoForTask(info: unknown): OpenRecord {
  if (!isRecord(info)) return {}
  const texts = Object.entries(MAX_TEXT_CHARS).map(([name, max]) => [
    name,
    normalizeYtdlpShortText(info[name], max),
  ])
  return {
    ...Object.fromEntries(texts),
    duration: numberOf(info.duration),
    categories: normalizeYtdlpStringList(info.categories, 8, 64),
    tags: normalizeYtdlpStringList(info.tags, 20, 64),
    subtitles: summarizeTracks(info.subtitles),
    automatic_captions: summarizeTracks(info.automatic_captions),
    chapters: summarizeChapters(info.chapters),
  }
}

/**
 * The count is taken before the cut. For 35 languages, languageCount is 35, languages has 20
 * entries and truncated is true.
 */
function summarizeTracks(tracksByLanguage: unknown) {
  const all = Object.entries(isRecord(tracksByLanguage) ? tracksByLanguage : {})
  const languages = all.slice(0, MAX_LANGUAGES).map(([language, list]) => {
    const tracks = recordsOf(list)
    const code = normalizeYtdlpShortText(language, 24)
    // Duplicates go before the cut to three. From vtt, vtt, ttml and srv3 all three formats
    // remain, where cutting first would leave two.
    const formats = uniq(tracks.map(({ ext }) => normalizeYtdlpShortText(ext, 24)).filter(Boolean))
    return {
      code,
      name: normalizeYtdlpShortText(tracks[0]?.name, 64) || code,
      formats: formats.slice(0, MAX_FORMATS),
    }
  })
  return { languageCount: all.length, languages, truncated: all.length > MAX_LANGUAGES }
}

function summarizeChapters(list: unknown) {
  const all = recordsOf(list)
  // A time is kept only if it is a finite number. The start 0 of a first chapter passes this test,
  // and spreading false adds no key.
  const items = all.slice(0, MAX_CHAPTERS).map(({ title, start_time, end_time }) => ({
    title: normalizeYtdlpShortText(title, 120),
    ...(Number.isFinite(start_time) && { start_time }),
    ...(Number.isFinite(end_time) && { end_time }),
  }))
  return { count: all.length, items, truncated: all.length > MAX_CHAPTERS }
}

/**
 * An entry that is not a record becomes an empty one instead of being dropped. The counts stay
 * those of the list, and destructuring an entry cannot fail on null.
 */
const recordsOf = (list: unknown): OpenRecord[] =>
  Array.isArray(list) ? list.map((item) => (isRecord(item) ? item : {})) : []

/**
 * Falsy values become an empty text, so that null is not written out as a word. Whitespace is
 * collapsed before the cut, so it does not use up the limit.
 */
const normalizeYtdlpShortText = (value: unknown, maxChars: number) =>
  shorten(
    String(value || '')
      .replace(/\s+/g, ' ')
      .trim(),
    maxChars,
  )

/**
 * Blank entries are removed before the cut and take no place among maxItems.
 */
function normalizeYtdlpStringList(list: unknown, maxItems: number, maxChars: number): string[] {
  if (!Array.isArray(list)) return []
  return list
    .map((item) => normalizeYtdlpShortText(item, maxChars))
    .filter(Boolean)
    .slice(0, maxItems)
}
