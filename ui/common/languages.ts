// The four text tables as the lookup takes them, and the codes of their languages.
import { enLocale } from '../../locales/en'
import { jaLocale } from '../../locales/ja'
import type { LocaleTable, TableMetadata } from '../../locales/table'
import { zhLocale } from '../../locales/zh'
import { zhTwLocale } from '../../locales/zh-tw'
import { buildLocalizedSivuWebUrl, SIVU_WEB_URL } from './links'

type AnyTable = { $metadata: Partial<TableMetadata> }

export const localesData = {
  en: mergeLocaleExtras<LocaleTable>(enLocale),
  zh: mergeLocaleExtras(zhLocale),
  zh_tw: mergeLocaleExtras(zhTwLocale),
  ja: mergeLocaleExtras(jaLocale),
}

export function getI18nResources(tables: Record<string, AnyTable> = localesData) {
  return Object.fromEntries(
    localizations(tables).map((table) => [table.$metadata.language, { translation: table }]),
  )
}

/** The languages offered to the user, each under its own name. */
export function getSupportedLanguages(tables: Record<string, AnyTable> = localesData) {
  return localizations(tables)
    .flatMap(({ $metadata: { language, localeName } }) =>
      language && localeName ? [{ value: language, label: localeName }] : [],
    )
    .sort((a, b) => a.label.localeCompare(b.label))
}

const otherSpellings = new Map([
  ['zh_cn', 'zh'],
  ['zh_hans', 'zh'],
  ['zh_hk', 'zh_tw'],
  ['zh_hant', 'zh_tw'],
  ['ko', 'en'],
])

export function normalizeAppLanguage(language: unknown): string {
  const code = String(language || '')
    .trim()
    .toLowerCase()
    .replaceAll('-', '_')
  return otherSpellings.get(code) ?? (code || 'en')
}

/** The code under which the date library knows the language. */
export const toDateLocaleLanguage = (language: unknown) => normalizeAppLanguage(language).replace('_', '-')

/** The code by which the page chooses its Han typefaces, line breaks and voices. */
export function toDocumentLanguage(language: unknown): string {
  const code = normalizeAppLanguage(language)
  if (code === 'zh') return 'zh-Hans'
  if (code === 'zh_tw') return 'zh-Hant'
  return Object.hasOwn(localesData, code) ? code : 'en'
}

export function mergeLocaleExtras<Table extends AnyTable>(table: Table): Table {
  const { language } = table.$metadata
  if (!language) return table
  const homepage = buildLocalizedSivuWebUrl(SIVU_WEB_URL, '', language)
  return { ...table, $metadata: { ...table.$metadata, homepage } }
}

const localizations = (tables: Record<string, AnyTable>) =>
  Object.values(tables).filter(({ $metadata }) => $metadata.for === 'localization' && $metadata.language)
