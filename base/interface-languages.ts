// The languages of the interface. The list is JSON so that scripts can read it too. A new language is an entry there;
// the compiler then names every place that needs a text or a value for it.
import languages from './interface-languages.json'

/** The codes are those of the setting "language". */
export type InterfaceLanguage = keyof typeof languages

export interface InterfaceLanguageInfo {
  /** In the language itself, for the picker. */
  name: string
  /** BCP 47 with the script, by which a page chooses its typefaces, line breaks and voices. */
  tag: string
  /** BCP 47 with the region, by which the web site chooses its texts. */
  locale: string
  /** Other codes of the language, in lower case and with underscores. */
  spellings: readonly string[]
  /** The languages to show when a text from elsewhere, such as a plugin's, is missing in this one. */
  fallbacks: readonly string[]
}

export const interfaceLanguages: Record<InterfaceLanguage, InterfaceLanguageInfo> = languages

export const interfaceLanguageCodes = Object.keys(interfaceLanguages) as InterfaceLanguage[]

const otherSpellings = new Map<string, string>([
  ...interfaceLanguageCodes.flatMap((language) =>
    interfaceLanguages[language].spellings.map((spelling) => [spelling, language] as const),
  ),
  ['ko', 'en'], // Earlier versions offered Korean.
])

/** Returns unknown codes unchanged, because a later version may know them. */
export function normalizeAppLanguage(language: unknown): string {
  const code = String(language || '')
    .trim()
    .toLowerCase()
    .replaceAll('-', '_')
  return otherSpellings.get(code) ?? (code || 'en')
}

/** Returns English for unknown codes, which settings can contain. */
export function toInterfaceLanguage(language: unknown): InterfaceLanguage {
  const code = normalizeAppLanguage(language)
  return interfaceLanguageCodes.find((known) => known === code) ?? 'en'
}

export const eachInterfaceLanguage = <Value>(
  write: (language: InterfaceLanguage) => Value,
): Record<InterfaceLanguage, Value> =>
  Object.fromEntries(interfaceLanguageCodes.map((code) => [code, write(code)])) as Record<
    InterfaceLanguage,
    Value
  >
