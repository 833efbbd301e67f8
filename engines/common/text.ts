// Engines carry their own texts: a package may be older or newer than the application's tables.

export type Language = 'en' | 'zh' | 'zh_tw' | 'ja'

/** One text in every interface language. A text with values in it is a function that returns one. */
export type Text = Record<Language, string>

export const inLanguage = (text: Text, language: string): string =>
  Object.hasOwn(text, language) ? text[language as Language] : text.en

/** For names that are the same in every language. */
export const untranslated = (name: string): Text => eachLanguage(() => name)

export const eachLanguage = (write: (language: Language) => string): Text => ({
  en: write('en'),
  zh: write('zh'),
  zh_tw: write('zh_tw'),
  ja: write('ja'),
})

const LOCALES: Text = { en: 'en', zh: 'zh-Hans', zh_tw: 'zh-Hant-TW', ja: 'ja' }

/** Takes a code like "de", "zh_cn" or "en-US". One that names no language stands for itself. */
export const languageName = (code: string): Text =>
  eachLanguage((language) => {
    try {
      return new Intl.DisplayNames(LOCALES[language], { type: 'language' }).of(code.replace('_', '-')) ?? code
    } catch {
      return code
    }
  })
