// The text tables as the lookup takes them, and the codes of their languages.
import {
  eachInterfaceLanguage,
  interfaceLanguages,
  normalizeAppLanguage,
  toInterfaceLanguage,
} from '../../base/interface-languages'
import { localeTables } from '../../locales'
import type { TableMetadata } from '../../locales/metadata'
import { buildLocalizedSivuWebUrl, SIVU_WEB_URL } from './links'

type AnyTable = { $metadata: Partial<TableMetadata> }

export const localesData = eachInterfaceLanguage((language) => mergeLocaleExtras(localeTables[language]))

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

/** The code under which the date library knows the language. */
export const toDateLocaleLanguage = (language: unknown) => normalizeAppLanguage(language).replace('_', '-')

/** The code by which the page chooses its Han typefaces, line breaks and voices. */
export const toDocumentLanguage = (language: unknown) => interfaceLanguages[toInterfaceLanguage(language)].tag

export function mergeLocaleExtras<Table extends AnyTable>(table: Table): Table {
  const { language } = table.$metadata
  if (!language) return table
  const homepage = buildLocalizedSivuWebUrl(SIVU_WEB_URL, '', language)
  return { ...table, $metadata: { ...table.$metadata, homepage } }
}

const localizations = (tables: Record<string, AnyTable>) =>
  Object.values(tables).filter(({ $metadata }) => $metadata.for === 'localization' && $metadata.language)
