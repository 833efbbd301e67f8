// Reads stored custom voices, and names them for lists and requests.
import { sortBy } from 'es-toolkit'
import { isRecord, textOf } from '../../../base/values'
import type { LookUp, TextPair } from '../../common/texts'
import type { VoiceCloneAsset } from '../../common/types'
import type { VoiceOption } from '../../plugins'

export type { VoiceCloneAsset }

/** A voice of a plugin, or a custom voice. */
export type SpeechVoice = VoiceOption & Partial<CustomVoiceFacts>

interface CustomVoiceFacts {
  sourceType: 'asset'
  assetId: string
  refAudioPath: string
}

export const TTS_VOICE_CLONE_ASSETS_SETTING_KEY = 'ttsVoiceCloneAssets'

/** A voice value with this prefix refers to a custom voice, whose recording the host finds. */
export const TTS_VOICE_CLONE_ASSET_VALUE_PREFIX = 'sivu_'

export const buildAssetId = () => buildTempId('voice-asset')

/** Creates names for temporary files and ids for requests. */
export const buildTempId = (prefix: string) =>
  `${prefix}-${Date.now()}-${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}`

export const buildVoiceCloneAssetValue = (id: string) => TTS_VOICE_CLONE_ASSET_VALUE_PREFIX + id

/** Returns "" for the voice of a plugin. */
export function getVoiceCloneAssetIdFromValue(value: string): string {
  const text = value.trim()
  const hasPrefix = text.startsWith(TTS_VOICE_CLONE_ASSET_VALUE_PREFIX)
  return hasPrefix ? text.slice(TTS_VOICE_CLONE_ASSET_VALUE_PREFIX.length).trim() : ''
}

/** Reads a stored list and sorts it from the newest to the oldest. Entries without id, name or file are left out. */
export function normalizeVoiceCloneAssets(stored: unknown): VoiceCloneAsset[] {
  if (!Array.isArray(stored)) return []
  const now = new Date().toISOString()
  const assets = stored.filter(isRecord).flatMap((entry): VoiceCloneAsset[] => {
    const [id, name, filePath] = [entry.id, entry.name, entry.filePath].map(textOf)
    if (!id || !name || !filePath) return []
    const [language, gender] = [entry.language, entry.gender].map(textOf)
    return [
      {
        id,
        name,
        fileName: textOf(entry.fileName) || `${id}.webm`,
        filePath,
        refText: textOf(entry.refText),
        ...(language && { language }),
        ...(gender && { gender }),
        sourceType: entry.sourceType === 'imported' ? 'imported' : 'recorded',
        createdAt: textOf(entry.createdAt) || now,
        updatedAt: textOf(entry.updatedAt) || now,
      },
    ]
  })
  return sortBy(assets, [({ updatedAt }) => -Date.parse(updatedAt) || 0])
}

export const mapVoiceCloneAssetToOption = (asset: VoiceCloneAsset): SpeechVoice => ({
  value: buildVoiceCloneAssetValue(asset.id),
  label: asset.name,
  language: asset.language,
  gender: asset.gender,
  refText: asset.refText,
  sourceType: 'asset',
  assetId: asset.id,
  refAudioPath: asset.filePath,
})

// Languages and genders

export type VoiceLanguage = 'zh' | 'zh-TW' | 'en' | 'ja' | 'ko' | 'yue'

const LANGUAGES: Record<string, TextPair> = {
  zh: ['sivu539', '中文'],
  'zh-TW': ['sivu1528', '繁体中文'],
  en: ['sivu540', '英文'],
  ja: ['sivu541', '日语'],
  ko: ['sivu572', '韩语'],
  yue: ['sivu569', '粤语'],
} satisfies Record<VoiceLanguage, TextPair>
const LANGUAGE_ALIASES: Record<string, string> = {
  'zh-cn': 'zh',
  'zh-tw': 'zh-TW',
  'zh-hk': 'zh-TW',
  'en-us': 'en',
  'yue-hk': 'yue',
  'ja-jp': 'ja',
  'ko-kr': 'ko',
}

const GENDERS: Record<string, TextPair> = {
  '♀': ['sivu1445', '女性'],
  '♂': ['sivu1444', '男性'],
  中性: ['sivu1446', '中性'],
}

const optionsOf = (labels: Record<string, TextPair>, t: LookUp) =>
  Object.entries(labels).map(([value, text]) => ({ value, label: t(...text) }))

export const getVoiceCloneAssetLanguageOptions = (t: LookUp) => optionsOf(LANGUAGES, t)

/** The neutral gender is not offered, but stored voices may have it. */
export const getVoiceCloneAssetGenderOptions = (t: LookUp) => optionsOf(GENDERS, t).slice(0, 2)

/** Returns the language itself as a label when it is not in the list. */
export function getVoiceCloneAssetLanguageLabel(language = '', t: LookUp): string {
  const code = language.trim()
  const key = code.toLowerCase().replaceAll('_', '-')
  const text = LANGUAGES[LANGUAGE_ALIASES[key] ?? key]
  return text ? t(...text) : code
}

export function getVoiceCloneAssetGenderLabel(gender = '', t: LookUp): string {
  const text = GENDERS[gender]
  return text ? t(...text) : gender
}

/** Returns the language of a new voice for the interface language. */
export function resolveVoiceCloneAssetLanguageFromLocale(locale = ''): VoiceLanguage {
  const code = locale.trim().toLowerCase().replaceAll('_', '-')
  if (!code) return 'zh'
  if (['zh-tw', 'zh-hk', 'zh-hant'].includes(code)) return 'zh-TW'
  return (['zh', 'ja', 'ko', 'yue'] as const).find((known) => code.startsWith(known)) ?? 'en'
}
