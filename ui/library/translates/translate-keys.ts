// The keys of a `translates` part are ids joined by "-", and the id of a user's service may contain "-" itself.
import type { PageRange } from '../../../base/pdf/page-selection'
import { isRecord, textOf } from '../../../base/values'

/** A translation of a whole PDF, stored under "<language>-<provider>-<plugin>". */
export interface TranslatedFileEntry {
  lang: string
  provider: string
  translatePlugin: string
  type: 'pluginTranslate'
  /** Relative to the library unless `isAbsPath`. */
  path: { single?: string; dual?: string; isAbsPath?: boolean }
  /** The translated pages. Older records have none; all pages may be translated then. */
  pageRanges?: PageRange[]
}

export interface TranslateKey {
  /** The same for all keys of one translation. */
  translateId: string
  lang: string
  provider: string
  /** Set only for the translation of a whole PDF. */
  plugin?: string
  /** The page, chapter or paragraph, where a translation is stored in units. */
  unit?: string
}

export const isTranslatedFile = (entry: unknown): entry is TranslatedFileEntry =>
  isRecord(entry) && isRecord(entry.path)

/**
 * `providerIds` are the known services and plugins. Leave them out where keys have no units, as in the Markdown view
 * and in subtitles: the key is then the id. The units of the document tell the id of a service that was removed, or that
 * only another computer has.
 */
export function parseTranslateKey(
  key: string,
  entry: unknown,
  providerIds?: readonly string[],
  unitIds?: ReadonlySet<string>,
): TranslateKey {
  const [lang = '', ...pieces] = key.split('-')
  const rest = pieces.join('-')
  if (isTranslatedFile(entry)) {
    const named = textOf(entry.translatePlugin)
    const plugin = named && rest.endsWith(`-${named}`) ? named : (pieces.at(-1) ?? '')
    return { translateId: key, lang, provider: rest.slice(0, -plugin.length - 1), plugin }
  }
  if (!providerIds) return { translateId: key, lang, provider: rest }

  const unitPlace = pieces.findIndex((_, index) => index && unitIds?.has(pieces.slice(index).join('-')))
  const fitting = providerIds.filter((id) => rest === id || rest.startsWith(`${id}-`))
  const provider =
    unitPlace > 0
      ? pieces.slice(0, unitPlace).join('-')
      : (fitting.sort((a, b) => b.length - a.length)[0] ?? pieces[0] ?? '')
  const unit = rest.slice(provider.length + 1)
  return unit
    ? { translateId: `${lang}-${provider}`, lang, provider, unit }
    : { translateId: key, lang, provider }
}
