// Texts of engines. They are not in the application's tables, since a package may be older or newer than the application.
import {
  eachInterfaceLanguage,
  type InterfaceLanguage,
  toInterfaceLanguage,
} from '../../base/interface-languages'
import { languageName as languageNameIn } from '../../base/language-name'

/** One text in every interface language. A text with placeholders is a function that returns one of these. */
export type Text = Record<InterfaceLanguage, string>

export const inLanguage = (text: Text, language: string): string => text[toInterfaceLanguage(language)]

/** For names that are the same in every language. */
export const untranslated = (name: string): Text => eachInterfaceLanguage(() => name)

/** Takes a code such as "de", "zh_cn" or "en-US". An unknown code is returned as it is. */
export const languageName = (code: string): Text =>
  eachInterfaceLanguage((language) => languageNameIn(code, language))
