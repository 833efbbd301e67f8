import { type InterfaceLanguage, interfaceLanguages } from '../base/interface-languages'
import type { enLocale } from './en'

/** What a table says of itself. */
export interface TableMetadata {
  /** Only a table "for localization" takes part. */
  for: string
  language: string
  /** The language's own name, as the language picker shows it. */
  localeName: string
  author: string
  version: string
  description: string
  keywords: string
  homepage: string
}

/** The keys of the interface texts. All tables hold the same ones. */
export type TextKey = Exclude<keyof typeof enLocale, '$metadata'>

export type LocaleTable = { $metadata: TableMetadata } & Record<TextKey, string>

export const metadata = (language: InterfaceLanguage): TableMetadata => ({
  for: 'localization',
  language,
  localeName: interfaceLanguages[language].name,
  author: '',
  version: '1.0.0',
  description: '',
  keywords: '',
  homepage: '',
})
