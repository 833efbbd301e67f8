import { expect, test } from 'vitest'
import { findTranslationLanguage, type TranslationLanguage } from '../../../base/translation/languages'
import { loadHyphenation } from './hyphenation'

test.each([
  ['de', '„Wahrscheinlichkeit“,', '„Wahr-schein-lich-keit“,'],
  ['de', 'Abende', 'Abende'], // Two letters are too short to stand alone on a line.
  ['en', 'https://hyphenation.example', 'https://hyphenation.example'],
  ['kk', 'кітапхана', 'кітапхана'], // There are no patterns for Kazakh.
])('in %s, %s may be parted as %s', async (code, word, parted) => {
  const hyphenate = await loadHyphenation(findTranslationLanguage(code) as TranslationLanguage)
  expect(hyphenate(word).join('-')).toBe(parted)
})
