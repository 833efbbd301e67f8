// The languages that Sivu translates into.

export interface TranslationLanguage {
  /** The code in settings, requests and stored translations. */
  code: string
  /** In English, for prompts. */
  name: string
  /** BCP 47. */
  tag: string
  direction: 'ltr' | 'rtl'
}

const language = (code: string, name: string, tag = code): TranslationLanguage => ({
  code,
  name,
  tag,
  direction: ['ar', 'ug', 'fa'].includes(code) ? 'rtl' : 'ltr',
})

/** In the order of the menus. The first is the default target. */
export const translationLanguages: readonly TranslationLanguage[] = [
  language('zh_cn', 'Simplified Chinese', 'zh-Hans'),
  language('zh_tw', 'Traditional Chinese', 'zh-Hant'),
  language('yue', 'Cantonese'),
  language('en', 'English'),
  language('ja', 'Japanese'),
  language('ko', 'Korean'),
  language('fr', 'French'),
  language('es', 'Spanish'),
  language('ru', 'Russian'),
  language('de', 'German'),
  language('it', 'Italian'),
  language('tr', 'Turkish'),
  language('pt', 'Portuguese'),
  language('vi', 'Vietnamese'),
  language('id', 'Indonesian'),
  language('th', 'Thai'),
  language('ms', 'Malay'),
  language('ar', 'Arabic'),
  language('hi', 'Hindi'),
  language('ro', 'Romanian'),
  language('ug', 'Uyghur'),
  language('uz', 'Uzbek'),
  language('kk', 'Kazakh'),
  language('az', 'Azerbaijani'),
  language('ky', 'Kyrgyz'),
  language('fa', 'Persian'),
  language('tg', 'Tajik'),
]

const aliases: Record<string, string> = { zh: 'zh_cn', zh_hans: 'zh_cn', zh_hant: 'zh_tw', zh_hk: 'zh_tw' }

/** Also takes the spellings that a model may choose: "zh-CN", "zh", "pt-BR", "German". */
export function findTranslationLanguage(codeOrName: string): TranslationLanguage | undefined {
  const wanted = codeOrName.trim().toLowerCase().replaceAll('-', '_')
  const find = (key = '') =>
    translationLanguages.find(
      ({ code, name }) => code === (aliases[key] ?? key) || name.toLowerCase() === key,
    )
  return find(wanted) ?? find(wanted.split('_')[0])
}
