// Engines carry their own texts: a package may be older or newer than the application's tables.
import {
  eachInterfaceLanguage,
  type InterfaceLanguage,
  interfaceLanguages,
  toInterfaceLanguage,
} from '../../base/interface-languages'

/** One text in every interface language. A text with values in it is a function that returns one. */
export type Text = Record<InterfaceLanguage, string>

export const inLanguage = (text: Text, language: string): string => text[toInterfaceLanguage(language)]

/** For names that are the same in every language. */
export const untranslated = (name: string): Text => eachInterfaceLanguage(() => name)

/** Takes a code like "de", "zh_cn" or "en-US". One that names no language stands for itself. */
export const languageName = (code: string): Text =>
  eachInterfaceLanguage((language) => {
    try {
      const names = new Intl.DisplayNames(interfaceLanguages[language].tag, { type: 'language' })
      return names.of(code.replace('_', '-')) ?? code
    } catch {
      return code
    }
  })
