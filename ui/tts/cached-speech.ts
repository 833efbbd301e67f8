// The speakers and the audio format that the user chose last, kept in the settings.
import { isRecord, textOf } from '../../base/values'
import {
  ALL_SPEAKER_KEYS,
  getSpeakerKeys,
  MIN_SPEAKER_COUNT,
  type SpeakerChoice,
  type SpeakerKey,
  type TTSSpeakerConfig,
} from './speakers'

export const TTS_CACHED_SETTING_KEY = 'TTSCached'
export type AudioFormat = 'wav' | 'mp3'

export interface CachedSpeech {
  speakerKeys: SpeakerKey[]
  choices: Partial<Record<SpeakerKey, SpeakerChoice>>
  fileFormat?: AudioFormat
}

/** Reads the stored settings, including records from versions with a single speaker. */
export function readCachedSpeech(stored: unknown): CachedSpeech {
  const record = isRecord(stored) ? stored : {}
  const speakers = isRecord(record.speakers) ? record.speakers : {}
  // Drops names that are not known speakers, so a damaged record cannot bring in a speaker that
  // does not exist.
  const saved = (Object.keys(speakers) as SpeakerKey[]).filter((key) => ALL_SPEAKER_KEYS.includes(key))
  const choices = Object.fromEntries(saved.map((key) => [key, choiceOf(speakers[key])]))
  const { fileFormat } = record
  // With too few saved speakers the keys are derived from the stored count, or from 0 if that is
  // no number. The fields at the top level serve as the choice of `speaker1` unless it has an
  // entry of its own.
  return {
    speakerKeys: saved.length >= MIN_SPEAKER_COUNT ? saved : getSpeakerKeys(Number(record.speakerCount) || 0),
    choices: { speaker1: choiceOf(record), ...choices },
    ...((fileFormat === 'wav' || fileFormat === 'mp3') && { fileFormat }),
  }
}

export function buildCachedSpeech(
  keys: readonly SpeakerKey[],
  configs: Record<SpeakerKey, TTSSpeakerConfig>,
  fileFormat: AudioFormat,
) {
  const { pluginId, voice, speed, sampleRate } = configs.speaker1
  const speakers = Object.fromEntries(keys.map((key) => [key, configs[key]]))
  // Repeats the choice of `speaker1` at the top level, where `readCachedSpeech` looks when that
  // speaker has no entry.
  return { speakers, speakerCount: keys.length, pluginId, voice, speed, sampleRate, fileFormat }
}

/**
 * A speed from 0.5 to 2, both included, is kept. Others, such as 3 or the string '1', become
 * undefined.
 */
function choiceOf(stored: unknown): SpeakerChoice {
  if (!isRecord(stored)) return {}
  const { speed } = stored
  return {
    pluginId: textOf(stored.pluginId),
    voice: textOf(stored.voice),
    speed: typeof speed === 'number' && speed >= 0.5 && speed <= 2 ? speed : undefined,
    sampleRate: textOf(stored.sampleRate),
    modelId: textOf(stored.modelId),
  }
}
