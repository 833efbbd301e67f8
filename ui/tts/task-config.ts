// Builds the configuration of a speech task. Everything is copied, since the task must not change when the page does.
import { uniq } from 'es-toolkit'
import { generatepid } from '../common/ids'
import { storeMessage, instance as texts } from '../common/texts'
import { getPluginTitle, type PluginServiceOption } from '../plugins'
import type { AudioFormat } from './cached-speech'
import { getParagraphSpeakerKey, isSpoken, type TTSParagraph } from './dubbing/paragraphs'
import {
  buildSpeakerVoiceFields,
  createSpeakerConfig,
  type SpeakerKey,
  type TTSSpeakerConfig,
} from './speakers'

/**
 * Both builders spread this over the settings of the speaker, so its field names are also field
 * names of the task.
 */
export interface SpeechOutput {
  fileName: string
  fileFormat: AudioFormat
  /** Empty for the top of the library. */
  outputFolderId: string
}

/**
 * Each run of line breaks becomes a single "\n", so "a\r\n\r\nb" is sent as "a\nb" and empty lines
 * are gone.
 */
export function buildSingleVoiceTask(
  text: string,
  speaker: TTSSpeakerConfig,
  output: SpeechOutput,
  plugins: PluginServiceOption[],
) {
  return {
    ...settingsOf(speaker),
    text: text.replace(/[\r\n]+/g, '\n'),
    newFile: true,
    ...output,
    pluginName: pluginNameOf(speaker.pluginId, plugins),
  }
}

export type Speakers = Readonly<Record<SpeakerKey, TTSSpeakerConfig>>

export function buildDubbingTask(
  paragraphs: readonly TTSParagraph[],
  speakerKeys: readonly SpeakerKey[],
  speakers: Speakers,
  output: SpeechOutput,
  plugins: PluginServiceOption[],
) {
  // Returning [] drops a paragraph that is not spoken, but `position` still counts it. If the
  // second of three is dropped, the third is looked up at position 2, so its speaker does not
  // shift.
  const spoken = paragraphs.flatMap((paragraph, position) => {
    if (!isSpoken(paragraph)) return []
    // The result can differ from the paragraph's own key, which is optional. The mode is "manual"
    // when both agree and "auto" otherwise, also for a paragraph without a key.
    const speakerKey = getParagraphSpeakerKey(paragraph, position, speakerKeys)
    return {
      // A new id for each task, since the audio file is named after it, and another task may read the same paragraph.
      id: generatepid(),
      text: paragraph.text,
      speakerKey,
      speakerMode: paragraph.speakerKey === speakerKey ? 'manual' : 'auto',
      ttsSettings: settingsOf(speakers[speakerKey]),
    }
  })
  const settings = spoken.map(({ ttsSettings }) => ttsSettings)
  const pluginNames = settings.map(({ pluginId }) => pluginNameOf(pluginId, plugins))
  // The first spoken paragraph supplies the settings at the top of the task. With none spoken,
  // those of a newly created speaker stand in. Its voiceName is taken out because the task gets a
  // joint one below.
  const [{ voiceName: _, ...firstSettings } = settingsOf(createSpeakerConfig())] = settings
  return {
    ...firstSettings,
    text: joinParagraphs(spoken),
    newFile: true,
    ...output,
    pluginName: onlyName(pluginNames) ?? storeMessage('sivu1272', '多角色配音'),
    voiceName: onlyName(settings.map(({ voiceName }) => voiceName)) ?? storeMessage('sivu1273', '多声音'),
    isParagraphSynthesis: true,
    paragraphs: spoken,
    paragraphAudioFiles: [],
  }
}

export const joinParagraphs = (paragraphs: readonly { text: string }[]) =>
  paragraphs.map(({ text }) => text).join('\n')

/**
 * The label of the voice becomes `voiceName` here. The voice fields are spread last, so they win
 * over a setting of the same name.
 */
const settingsOf = (speaker: TTSSpeakerConfig) => {
  const { pluginId, voiceLabel: voiceName, language, speed, sampleRate } = speaker
  return { pluginId, voiceName, language, speed, sampleRate, ...buildSpeakerVoiceFields(speaker) }
}

/**
 * Empty names do not count: ["A", "", "A"] gives "A", while ["A", "B"] and [] give undefined, upon
 * which the dubbing task uses its text for several names.
 */
function onlyName(names: string[]): string | undefined {
  const [name, ...others] = uniq(names.filter(Boolean))
  return others.length ? undefined : name
}

/**
 * A plugin missing from the list gives "", which `onlyName` then passes over.
 */
const pluginNameOf = (pluginId: string, plugins: PluginServiceOption[]) => {
  const plugin = plugins.find(({ id }) => id === pluginId)
  return plugin ? getPluginTitle(plugin.manifest, texts.language) : ''
}
