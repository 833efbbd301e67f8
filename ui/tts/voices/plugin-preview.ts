// Asks a plugin for a sample of one of its voices.
import { restoreError } from '../../../base/errors/coded-error'
import { firstText, isRecord, textOf } from '../../../base/values'
import type { Sivu } from '../../common/host'
import { storeMessage } from '../../common/texts'
import { buildSpeakerVoiceFields, type TTSSpeakerConfig } from '../speakers'

/** Returns the path of the sample's audio file. */
export async function previewTTSVoice(host: Sivu, speaker: TTSSpeakerConfig, text: string): Promise<string> {
  // `voice` is taken out so that an empty one is left out of the request altogether. The remaining
  // fields are spread after `speed` and `language`, so they win if a name occurs twice.
  const { voice, ...fields } = buildSpeakerVoiceFields(speaker)
  const reply = await host.plugin.exec(speaker.pluginId, 'getPreviewAudio', {
    text,
    speed: speaker.speed,
    language: speaker.language,
    ...fields,
    ...(voice && { voice }),
    needAgent: false,
  })
  if (!reply.success) throw restoreError(reply.error, 'speechFailed')
  const path = extractPreviewAudioPath(reply.data)
  if (!path) throw new Error(storeMessage('sivu1642', '未找到插件自带的试听音频文件'))
  await host.file.rememberOutsideFiles([path]) // The plugin chooses where the sample lies.
  return path
}

/**
 * Looks for a path under several names, in a fixed order, and then inside `result`. For `{ result:
 * { audioPath: 'a.wav' } }` no outer name matches, so the call repeats on the inner record and
 * finds `audioPath`. Returns "" when nothing is found, which the caller turns into an error.
 */
function extractPreviewAudioPath(data: unknown): string {
  if (!isRecord(data)) return textOf(data)
  const { path, audioPath, outputPath, filePath, url, offlinePath, result } = data
  const named = firstText(path, audioPath, outputPath, filePath, url, offlinePath)
  return named || (isRecord(result) ? extractPreviewAudioPath(result) : '')
}
