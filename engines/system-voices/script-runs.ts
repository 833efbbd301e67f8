// Splits a text by writing systems. Each voice knows only one: for others it stays silent or speaks nonsense, without an
// error.

import { eachInterfaceLanguage } from '../../base/interface-languages'
import { EngineError } from '../common/errors'
import { languageName, type Text } from '../common/text'
import { languageOf, type Voice } from './voices'

export interface Run {
  text: string
  voice: Voice
}

/** ISO 15924 codes, which `Intl.Locale` and regular expressions both accept. */
const SCRIPTS =
  'Latn Hani Hira Kana Hang Cyrl Arab Deva Thai Grek Hebr Beng Taml Telu Knda Mlym Gujr Guru Sinh Khmr Laoo Mymr Tibt Mong Geor Armn Ethi Bopo'.split(
    ' ',
  )

/** A run consists of letters of one script, and of the neutral characters around them: digits, spaces and punctuation. */
const NEUTRAL = String.raw`[\P{L}\p{sc=Zyyy}\p{sc=Zinh}]`
const RUN = new RegExp(
  [
    ...SCRIPTS.map(
      (code) => String.raw`(?<${code}>${NEUTRAL}*(?=\p{L})\p{sc=${code}}(?:\p{sc=${code}}|${NEUTRAL})*)`,
    ),
    `(?<neutral>${NEUTRAL}+)`,
    '.',
  ].join('|'),
  'gsu',
)

const SCRIPTS_IN: Record<string, string[]> = {
  Hans: ['Hani'],
  Hant: ['Hani'],
  Jpan: ['Hani', 'Hira', 'Kana'],
  Kore: ['Hang'],
}

/** Assigns each run that `chosen` can't speak to one of `voices`. Throws if there is no voice for it. */
export function splitByScript(text: string, chosen: Voice, voices: Voice[]): Run[] {
  const isJapanese = /[\p{sc=Hira}\p{sc=Kana}]/u.test(text)
  const runs: Run[] = []
  for (const match of text.matchAll(RUN)) {
    const script = Object.entries(match.groups ?? {}).find(([, run]) => run)?.[0]
    if (!script) throw new EngineError(noVoice(eachInterfaceLanguage(() => `“${match[0]}”`)))
    // In a text with kana, Chinese characters are Japanese too.
    const wanted = isJapanese && script === 'Hani' ? 'Hira' : script
    const voice = script === 'neutral' ? chosen : voiceFor(wanted, chosen, voices)
    const last = runs.at(-1)
    if (last?.voice === voice) last.text += match[0]
    else runs.push({ text: match[0], voice })
  }
  return runs
}

function voiceFor(script: string, chosen: Voice, voices: Voice[]): Voice {
  if (canSpeak(chosen, script)) return chosen
  const language = new Intl.Locale(`und-${script}`).maximize().language
  const able = voices.filter((voice) => canSpeak(voice, script))
  const voice = able.find((candidate) => languageOf(candidate) === language) ?? able[0]
  if (!voice) throw new EngineError(noVoice(languageName(language)))
  return voice
}

const scriptsByLocale = new Map<string, string[]>()

function canSpeak({ locale }: Voice, script: string): boolean {
  if (!scriptsByLocale.has(locale)) {
    const own = new Intl.Locale(locale).maximize().script ?? 'Latn'
    scriptsByLocale.set(locale, SCRIPTS_IN[own] ?? [own])
  }
  return scriptsByLocale.get(locale)?.includes(script) ?? false
}

const noVoice = (language: Text) => ({
  en: `This computer has no voice for ${language.en}; use a voice of your AI service instead.`,
  zh: `本机没有能朗读${language.zh}的声音，请改用 AI 服务的声音。`,
  zh_tw: `這台電腦沒有能朗讀${language.zh_tw}的聲音，請改用 AI 服務的聲音。`,
  ja: `このコンピューターには${language.ja}の音声がありません。AI サービスの音声をお使いください。`,
})
