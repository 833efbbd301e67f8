// Shortens the downloader's information about a video, which can include thousands of subtitle addresses.
import { uniq } from 'es-toolkit'
import { collapseSpace, shorten } from './cut-text'
import { isRecord, listOf, textOf } from './values'

const MAX_LANGUAGES = 20
const MAX_FORMATS_PER_LANGUAGE = 3
const MAX_CHAPTERS = 12

/**
 * Builds a new object from the fields named here, so any other field of the downloader is dropped
 * until it gets a line of its own. A duration that isn't a number, like "long", becomes 0.
 */
export const summarizeMediaInfo = (info: Record<string, unknown>) => ({
  title: shortText(info.title, 200),
  filename: shortText(info.filename, 240),
  description: shortText(info.description, 1200),
  thumbnail: shortText(info.thumbnail, 2000),
  duration: Number(info.duration) || 0,
  categories: shortTexts(info.categories, 64).slice(0, 8),
  tags: shortTexts(info.tags, 64).slice(0, 20),
  quality: shortText(info.quality, 80),
  url: shortText(info.url, 2000),
  subtitles: summarizeSubtitleTracks(info.subtitles),
  automatic_captions: summarizeSubtitleTracks(info.automatic_captions),
  chapters: summarizeChapters(info.chapters),
  ext: shortText(info.ext, 32),
  video_ext: shortText(info.video_ext, 32),
  audio_ext: shortText(info.audio_ext, 32),
  format: shortText(info.format, 120),
  format_id: shortText(info.format_id, 64),
  format_note: shortText(info.format_note, 120),
})

/** Takes the tracks by language. */
export function summarizeSubtitleTracks(tracks: unknown) {
  const entries = isRecord(tracks) ? Object.entries(tracks) : []
  // Cut before the tracks are read, so languages beyond the limit cost no work.
  const languages = entries.slice(0, MAX_LANGUAGES).map(([key, value]) => {
    const code = shortText(key, 24)
    const formats = listOf(value).filter(isRecord)
    const extensions = shortTexts(
      formats.map(({ ext }) => ext),
      24,
    )
    // The name is that of the first track, or else the code. Repeated extensions are removed
    // before the cut: vtt, vtt, srt, ttml, json3 gives vtt, srt, ttml.
    return {
      code,
      name: shortText(formats[0]?.name, 64) || code,
      formats: uniq(extensions).slice(0, MAX_FORMATS_PER_LANGUAGE),
    }
  })
  // The count is taken before the cut: 25 languages give a count of 25, a list of 20 and
  // `truncated`.
  return { languageCount: entries.length, languages, truncated: entries.length > MAX_LANGUAGES }
}

function summarizeChapters(value: unknown) {
  const chapters = listOf(value).filter(isRecord)
  // Times must already be numbers, since `Number.isFinite` converts nothing. Others become
  // undefined rather than 0, which would look like the start of the video.
  const items = chapters.slice(0, MAX_CHAPTERS).map(({ title, start_time, end_time }) => ({
    title: shortText(title, 120),
    start_time: Number.isFinite(start_time) ? start_time : undefined,
    end_time: Number.isFinite(end_time) ? end_time : undefined,
  }))
  return { count: chapters.length, items, truncated: chapters.length > MAX_CHAPTERS }
}

/**
 * Blanks are collapsed first, so that they don't use up `maxChars`.
 */
const shortText = (value: unknown, maxChars: number) => shorten(collapseSpace(textOf(value)), maxChars)

/**
 * Empty texts are removed here, before callers cut the list, so they don't take the place of real
 * entries.
 */
const shortTexts = (values: unknown, maxChars: number) =>
  listOf(values)
    .map((value) => shortText(value, maxChars))
    .filter(Boolean)
