// Reads the voices and models from the manifest of a speech plugin.
import { firstText, isRecord, textOf } from '../../base/values'
import type { PluginRecord } from './plugin-records'

export interface VoiceOption {
  /** The id of the voice in requests to the plugin. */
  value: string
  /** In the language of the interface. */
  label: string
  /** The label with gender and language, for lists. */
  displayLabel?: string
  language?: string
  locale?: string
  gender?: string
  /** The words spoken in the voice's sample. */
  refText?: string
  voicePrompt?: string
}

const LOCALE_BY_LANGUAGE: Record<string, string> = {
  zh: 'zh-CN',
  en: 'en-US',
  ja: 'ja-JP',
  ko: 'ko-KR',
  yue: 'zh-HK',
}
const TRADITIONAL_CHINESE = ['zh_tw', 'zh_hk', 'zh_hant']
const LABEL_LANGUAGES = ['zh', 'ja', 'ko', 'yue', 'en']

/** Reads the voices of a manifest. Entries without a value or a label are left out. */
export function mapVoiceOptions(voices: unknown, language: string): VoiceOption[] {
  if (!Array.isArray(voices)) return []
  return voices.filter(isRecord).flatMap((voice) => {
    const value = textOf(voice.value) || textOf(voice.id)
    const label = resolveVoiceLabel(voice, language)
    if (!value || !label) return []
    const gender = textOf(voice.gender)
    const parts = [label, gender, resolveVoiceLanguageAbbr(voice)]
    return {
      value,
      label,
      gender,
      displayLabel: parts.filter(Boolean).join(' · '),
      language: textOf(voice.language),
      locale: resolveVoiceLocale(voice, value),
      refText: textOf(voice.refText),
      voicePrompt: textOf(voice.voicePrompt) || textOf(voice.prompt),
    }
  })
}

export function resolveVoiceLabel(voice: Record<string, unknown>, language: string): string {
  const labels = isRecord(voice.labelLangs) ? voice.labelLangs : {}
  const key = normalizeVoiceLocaleKey(language)
  const candidates = [key, ...(key === 'zh_tw' ? ['zh-TW'] : []), 'zh', 'en'].map((name) => labels[name])
  return firstText(...candidates, voice.label, voice.name, voice.value, voice.id)
}

/** Returns the locale in which a voice speaks. */
export function resolveTTSLanguage({ locale, value, language }: Partial<VoiceOption>): string {
  const [ofValue] = /^[a-z]{2,3}-[A-Z]{2}/.exec(value ?? '') ?? []
  const code = textOf(language).toLowerCase()
  return locale || ofValue || LOCALE_BY_LANGUAGE[code] || code || 'zh-CN'
}

export function pluginSupportsCloneVoice(manifest: PluginRecord | undefined): boolean {
  if (!manifest) return false
  const { config, settings, provider, configuration } = manifest
  if (isSwitchedOn(manifest.cloneVoice)) return true
  const nested = [config, settings, provider].map((part) => (isRecord(part) ? part.cloneVoice : undefined))
  if (isSwitchedOn(nested.find(isSet))) return true
  const entry = (Array.isArray(configuration) ? configuration : []).find(
    ({ key, name, id, field }) => (key || name || id || field) === 'cloneVoice',
  )
  return isSwitchedOn([entry?.value, entry?.defaultValue, entry?.enabled, entry?.checked].find(isSet))
}

export const pluginSupportsTTSModels = (manifest: PluginRecord | undefined) => Boolean(manifest?.needModel)

/** "zh-HK" gives "zh_tw", "en-US" gives "en". */
function normalizeVoiceLocaleKey(language: string): string {
  const key = language.trim().toLowerCase().replaceAll('-', '_') || 'en'
  if (TRADITIONAL_CHINESE.includes(key)) return 'zh_tw'
  return LABEL_LANGUAGES.find((known) => key.startsWith(known)) ?? key
}

/** Returns the locale of a voice, which can also be the beginning of its value, as in "en-US-Anna". */
function resolveVoiceLocale({ locale, language }: Record<string, unknown>, value: string): string {
  const [, ofValue] = /^([a-z]{2,3}(?:-[A-Z]{2,3})+)-/.exec(value) ?? []
  return textOf(locale) || ofValue || textOf(language)
}

function resolveVoiceLanguageAbbr({ language, locale }: Record<string, unknown>): string {
  const code = textOf(language) || (textOf(locale).split(/[-_]/).find(Boolean) ?? '')
  return code.replaceAll('_', '-').toUpperCase()
}

/** Reads a switch, which manifests write as a boolean, a number or a word. */
function isSwitchedOn(value: unknown): boolean {
  if (typeof value === 'boolean') return value
  if (typeof value === 'number') return value !== 0
  return ['true', '1', 'yes', 'on', 'enabled'].includes(textOf(value).toLowerCase())
}

const isSet = (value: unknown) => value !== undefined && value !== null
