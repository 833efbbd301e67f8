/*
 * Maps each interface language code to its table; the Record type makes a language without a table
 * a compile error.
 */
import type { InterfaceLanguage } from '../base/interface-languages'
import { enLocale } from './en'
import { jaLocale } from './ja'
import type { LocaleTable } from './table'
import { zhLocale } from './zh'
import { zhTwLocale } from './zh-tw'

export const localeTables: Record<InterfaceLanguage, LocaleTable> = {
  en: enLocale,
  zh: zhLocale,
  zh_tw: zhTwLocale,
  ja: jaLocale,
}
