import { type InterfaceLanguage, interfaceLanguages } from '../base/interface-languages'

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
