import { memoize } from 'es-toolkit'
import { toDocumentLanguage } from './languages'
import { currentLanguage } from './texts'

const collatorOf = memoize(
  (language: string) => new Intl.Collator(toDocumentLanguage(language), { numeric: true }), // "Volume 2" before "Volume 10"
)

/** Compares names in the order of the interface's language, which may be another one than the browser's. */
export const compareNames = (a: string, b: string) => collatorOf(currentLanguage()).compare(a, b)
