/*
 * Checks the lookup of interface texts: how language codes are normalized, which tables are
 * offered, which text wins when a row is missing, how values are filled in, and that MobX computed
 * values follow a change of language. The tests share one i18next instance, so a language set in
 * one test stays set for the next. A test whose result depends on the language therefore sets it
 * first.
 */
import { computed, observe } from 'mobx'
import { expect, onTestFinished, test } from 'vitest'
import { normalizeAppLanguage } from '../../base/interface-languages'
import { getI18nResources, getSupportedLanguages, localesData, toDateLocaleLanguage } from './languages'
import { instance, lookUpKey, storeMessage } from './texts'

// The last row matters because plain objects inherit `constructor`: a lookup without an
// own-property check would return a function instead of a code.
test.each([
  [undefined, 'en'],
  ['  ', 'en'],
  ['zh-CN', 'zh'],
  ['zh-Hans', 'zh'],
  ['zh-HK', 'zh_tw'],
  ['zh_hant', 'zh_tw'],
  ['ko', 'en'],
  ['ko-KR', 'ko_kr'],
  ['en-US', 'en_us'],
  ['ja', 'ja'],
  ['constructor', 'constructor'],
])('language %j is %s', (language, expected) => {
  expect(normalizeAppLanguage(language)).toBe(expected)
})

test('dates have the same language', () => {
  expect(['zh_tw', 'zh-HK', 'zh', 'ja'].map(toDateLocaleLanguage)).toEqual(['zh-tw', 'zh-tw', 'zh', 'ja'])
})

test('four languages are offered under their own names, and only tables of texts take part', () => {
  expect(getSupportedLanguages().map(({ label }) => label)).toEqual(
    expect.arrayContaining(['English', '日本語', '简体中文', '繁體中文']),
  )
  // The extra table is marked as one for notes, so it must add neither a resource nor a fifth
  // language.
  const tables = { ...localesData, xx: { $metadata: { for: 'notes', language: 'xx', localeName: 'X' } } }
  expect(Object.keys(getI18nResources(tables))).toEqual(['en', 'zh', 'zh_tw', 'ja'])
  expect(getSupportedLanguages(tables)).toHaveLength(4)
  expect(localesData.zh_tw.$metadata.homepage).toMatch(/locale=zh-TW$/)
})

test('the row of the language counts, then the English one, then the default, then the key', async () => {
  await instance.changeLanguage('ja')
  expect(storeMessage('sivu17', '别的')).toBe('キャンセル')
  await instance.changeLanguage('fr')
  // No table exists for French, so the English row must win over the default that is passed in.
  expect(storeMessage('sivu17', '取消')).toBe('Cancel')
  expect([lookUpKey('sivu99999', '默认'), lookUpKey('audio.files: all')]).toEqual([
    '默认',
    'audio.files: all',
  ])
})

test('values show as typed, and numbers have no plural', () => {
  const text = (values: Record<string, string | number>) =>
    lookUpKey('none', '「{{name}}」 {{count}}', values)
  expect(text({ name: '<b>&amp;</b> $t(sivu17) {{count}}', count: 1 })).toBe(
    '「<b>&amp;</b> $t(sivu17) {{count}}」 1',
  )
})

test('texts in computed values follow the language', async () => {
  await instance.changeLanguage('en')
  const label = computed(() => storeMessage('sivu17', '取消'))
  // Observing keeps the value cached. An unobserved computed value is worked out again at each
  // `get`, so the test would pass even without the language atom.
  onTestFinished(observe(label, () => {}))
  expect(label.get()).toBe('Cancel')
  await instance.changeLanguage('ja')
  expect(label.get()).toBe('キャンセル')
})
