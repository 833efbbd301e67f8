/*
 * Lists the built-in voices with their labels. The values are sent to the server as they stand,
 * and the first entry is the engine's default, so the order matters.
 */
import { type Text, untranslated } from '../common/text'

const voice = (value: string, labelLangs: Text, language: string, gender: string) => ({
  value,
  label: labelLangs.zh,
  labelLangs,
  language,
  gender,
})

/**
 * Traditional Chinese falls back to the simplified name and Japanese to the English one. "Uncle
 * Fu" with "福伯" therefore shows "Uncle Fu" in Japanese.
 */
const named = (en: string, zh: string, zh_tw = zh, ja = en): Text => ({ en, zh, zh_tw, ja })

/** The server has these voices, so the package contains no samples of them. */
export const voices = [
  voice('ryan', untranslated('Ryan'), 'en', '♂'),
  voice('aiden', untranslated('Aiden'), 'en', '♂'),
  voice('vivian', untranslated('Vivian'), 'en', '♀'),
  voice('serena', named('Serena', '苏瑶', '蘇瑤'), 'zh', '♀'),
  voice('uncle_fu', named('Uncle Fu', '福伯'), 'zh', '♂'),
  voice('dylan', named('Xiao Dong', '晓东', '曉東'), 'zh', '♂'),
  voice('eric', named('Cheng Chuan', '程川'), 'yue', '♂'),
  voice('ono_anna', named('Ono Anna', '小野杏', '小野杏', '小野杏'), 'ja', '♀'),
  voice('sohee', untranslated('Sohee'), 'ko', '♀'),
]
