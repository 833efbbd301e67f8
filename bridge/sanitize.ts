// The window's players pass observable objects with additional fields. Only the fields that the exporter reads are
// sent, and only if they have the right type. The exporter itself limits their values.
import type { MediaSubtitleStyle, SubtitleCue } from '../base/subtitles/types'
import type { MediaExportPayload } from './media-export'

/**
 * Keeps the field names of `T` but makes each value `unknown`, so the compiler demands a check
 * before a value can be used as its declared type.
 */
type Loose<T> = { [K in keyof T]?: unknown }

const text = (value: unknown) => (typeof value === 'string' ? value : undefined)
/**
 * Numeric strings aren't converted, so '32' gives undefined. NaN and Infinity pass, because their
 * type is number too.
 */
const number = (value: unknown) => (typeof value === 'number' ? value : undefined)
const boolean = (value: unknown) => (typeof value === 'boolean' ? value : undefined)
/**
 * The comparison is strict and case-sensitive: 'Original' doesn't match 'original' and gives
 * undefined.
 */
const oneOf = <T extends string>(value: unknown, ...allowed: T[]) => allowed.find((one) => one === value)

/**
 * Anything but an object gives undefined, which makes `present` drop the whole style from the
 * payload. An object without a usable field gives an empty record instead.
 */
export function sanitizeSubtitleStyle(style: unknown): Partial<MediaSubtitleStyle> | undefined {
  if (!style || typeof style !== 'object') return undefined
  const given = style as Loose<MediaSubtitleStyle>
  return present<Partial<MediaSubtitleStyle>>({
    textColor: text(given.textColor),
    fontSize: number(given.fontSize),
    fontFamily: text(given.fontFamily),
    maxWidthPercent: number(given.maxWidthPercent),
    xPercent: number(given.xPercent),
    yPercent: number(given.yPercent),
    anchor: oneOf(given.anchor, 'top', 'bottom'),
    strokeColor: text(given.strokeColor),
    strokeWidth: number(given.strokeWidth),
    backgroundColor: text(given.backgroundColor),
    backgroundOpacity: number(given.backgroundOpacity),
    animationPreset: oneOf(given.animationPreset, 'fade', 'pop', 'slide-up', 'none'),
  })
}

/**
 * The result always has `src` and `isAudio`, even for a null payload. The other fields are missing
 * if their check gave undefined.
 */
export function sanitizeMediaExportPayload(
  payload: Loose<MediaExportPayload> | null | undefined,
): MediaExportPayload {
  const given = payload ?? {}
  return present({
    src: given.src ? String(given.src) : '',
    sourceFileName: text(given.sourceFileName),
    isAudio: Boolean(given.isAudio),
    subtitleText: text(given.subtitleText),
    transcriptItems: Array.isArray(given.transcriptItems) ? given.transcriptItems.map(toCue) : undefined,
    showSubtitle: boolean(given.showSubtitle),
    subtitleMode: oneOf(given.subtitleMode, 'translation', 'bilingual', 'original'),
    subtitleStyle: sanitizeSubtitleStyle(given.subtitleStyle),
    translationSubtitleStyle: sanitizeSubtitleStyle(given.translationSubtitleStyle),
    durationInSeconds: number(given.durationInSeconds),
    width: number(given.width),
    height: number(given.height),
  })
}

/**
 * Unlike the other numbers, cue times are converted: '1.5' becomes 1.5. The `|| 0` turns NaN into
 * 0, so 'x' gives 0. A null item becomes an empty cue, so the list keeps its length.
 */
const toCue = (item: Loose<SubtitleCue> | null | undefined): SubtitleCue => ({
  start: Number(item?.start ?? 0) || 0,
  end: Number(item?.end ?? 0) || 0,
  text: String(item?.text ?? ''),
})

/** Returns the record without the fields that are undefined. */
function present<T extends object>(record: T): T {
  // Only undefined is dropped. An empty string, 0 and false stay.
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as T
}
