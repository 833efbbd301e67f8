// Engines carry their own texts: a package may be older or newer than the application's tables.
import {
  eachInterfaceLanguage,
  type InterfaceLanguage,
  toInterfaceLanguage,
} from '../../base/interface-languages'
import { languageName as languageNameIn } from '../../base/language-name'

/** One text in every interface language. A text with values in it is a function that returns one. */
export type Text = Record<InterfaceLanguage, string>

export const inLanguage = (text: Text, language: string): string => text[toInterfaceLanguage(language)]

/** For names that are the same in every language. */
export const untranslated = (name: string): Text => eachInterfaceLanguage(() => name)

/** Takes a code like "de", "zh_cn" or "en-US". One that names no language stands for itself. */
export const languageName = (code: string): Text =>
  eachInterfaceLanguage((language) => languageNameIn(code, language))
