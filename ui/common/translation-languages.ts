// The names of the translation languages in the user's language.
import { findTranslationLanguage } from '../../base/translation/languages'
import type { LookUp, TextPair } from './texts'

const DEFAULT_TARGET_LANG = 'zh_cn'
export const AUTO_LANG = 'auto'

/**
 * The keys are compared exactly, so `zh-CN` is not found here while `zh_cn` is. `auto` has no row,
 * which is why it can never be kept as a target language.
 */
const TRANSLATE_LANG_I18N: Record<string, TextPair> = {
  zh_cn: ['sivu567', '简体中文'],
  zh_tw: ['sivu568', '繁體中文'],
  yue: ['sivu569', '粤语'],
  en: ['sivu570', '英语'],
  ja: ['sivu571', '日本語'],
  ko: ['sivu572', '韩语'],
  fr: ['sivu573', '法语'],
  es: ['sivu574', '西班牙语'],
  ru: ['sivu575', '俄语'],
  de: ['sivu576', '德语'],
  it: ['sivu577', '意大利语'],
  tr: ['sivu578', '土耳其语'],
  pt: ['sivu579', '葡萄牙语'],
  vi: ['sivu580', '越南语'],
  id: ['sivu581', '印度尼西亚语'],
  th: ['sivu582', '泰语'],
  ms: ['sivu583', '马来西亚语'],
  ar: ['sivu584', '阿拉伯语'],
  hi: ['sivu585', '印地语'],
  ro: ['sivu586', '罗马尼亚语'],
  ug: ['sivu587', '维吾尔语'],
  uz: ['sivu588', '乌兹别克语'],
  kk: ['sivu589', '哈萨克语'],
  az: ['sivu590', '阿塞拜疆语'],
  ky: ['sivu591', '吉尔吉斯语'],
  fa: ['sivu592', '波斯语'],
  tg: ['sivu593', '塔吉克语'],
}

/**
 * When it comes from `toLanguageChoice`, the source may be `auto`, but the target is a key of the
 * table above.
 */
export interface LanguageChoice {
  sourceLang: string
  targetLang: string
}

/**
 * Takes any value, so stored settings can be passed in unchecked. `Object.hasOwn` keeps inherited
 * names such as `constructor` from counting as languages.
 */
const isTranslateLang = (code: unknown): code is string =>
  typeof code === 'string' && Object.hasOwn(TRANSLATE_LANG_I18N, code)

/** An unknown code is shown as it is. */
export function languageLabel(t: LookUp, code: string): string {
  // This comes first because `auto` has no row in the table and would otherwise be shown as the
  // bare code.
  if (code === AUTO_LANG) return t('sivu538', '自动检测')
  const text = isTranslateLang(code) && TRANSLATE_LANG_I18N[code]
  return text ? t(...text) : code
}

/** Attributes for an element that shows a translation into this language. */
export function languageAttributes(code = '') {
  // A code that is not found is passed on as `lang`, with left-to-right direction.
  const language = findTranslationLanguage(code)
  return { lang: language?.tag ?? code, dir: language?.direction ?? 'ltr' }
}

/** Replaces unknown languages by the defaults. */
export const toLanguageChoice = (source: unknown, target: unknown): LanguageChoice => ({
  sourceLang: isTranslateLang(source) ? source : AUTO_LANG,
  targetLang: isTranslateLang(target) ? target : DEFAULT_TARGET_LANG,
})
