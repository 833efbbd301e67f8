// Looks interface texts up. Every call names the row's key and, for readers of the code, its Simplified Chinese text.
import { createInstance } from 'i18next'
import { createAtom } from 'mobx'
import { useCallback } from 'react'
import { initReactI18next, useTranslation } from 'react-i18next'
import type { TextKey } from '../../locales/table'
import { getI18nResources } from './languages'

export type { TextKey }

/** A text held as data, to be looked up when it is drawn: its key and its Simplified Chinese row. */
export type TextPair = readonly [key: TextKey, defaultText: string]

type Values = Record<string, string | number | undefined>

/** The lookup as functions outside components take it. */
export type LookUp = (key: TextKey, defaultText: string, values?: Values) => string

export const instance = createInstance()

instance.use(initReactI18next).init({
  resources: getI18nResources(),
  lng: 'en',
  fallbackLng: 'en',
  initAsync: false,
  interpolation: { escapeValue: false },
  // Keys are flat, and a word that is no key shows as written, with its dots and colons.
  keySeparator: false,
  nsSeparator: false,
})

/** Without this atom, computed values would keep texts in the language in which they were first read. */
const languageAtom = createAtom('language')
instance.on('languageChanged', () => languageAtom.reportChanged())

export function currentLanguage(): string {
  languageAtom.reportObserved()
  return instance.language
}

/** For components: draws them again when the language changes. */
export function useText(): LookUp {
  const { t } = useTranslation(undefined, { i18n: instance })
  return useCallback<LookUp>(
    (key, defaultText, values) => t(key, { defaultValue: defaultText, ...values }),
    [t],
  )
}

/** For code outside components. */
export const storeMessage: LookUp = (key, defaultText, values) => lookUpKey(key, defaultText, values)

/** The display names of an agent's task steps. */
export const tTask = storeMessage

/** For keys that come out of stored records; a text that is no key shows as it is. */
export function lookUpKey(key: string, defaultText = key, values?: Values): string {
  languageAtom.reportObserved()
  return instance.t(key, { defaultValue: defaultText, ...values })
}
