// Guesses from its names what a plugin call does, which decides where its outputs go.
import { normalizePluginValue } from './installed'
import { isDownloader } from './video-info'

export interface CallNames {
  pluginId: string
  funcName: string
  /** Only set for an operation that the plugin has declared. */
  operationId?: string
}

/** A call may be of several kinds. */
export type CallKinds = Record<'transcript' | 'speech' | 'pdfTranslation' | 'parse' | 'download', boolean>

const DOWNLOAD_OPERATIONS = ['video.download', 'audio.download', 'subtitle.download']

export function classifyCall(names: CallNames): CallKinds {
  const plugin = normalizePluginValue(names.pluginId)
  const func = normalizePluginValue(names.funcName)
  const operation = normalizePluginValue(names.operationId)
  const isSpeechAnd = (word: string) => func.includes('speech') && func.includes(word)
  const translates = operation
    ? operation.includes('translate')
    : func.includes('translate') && plugin.includes('pdf')
  const downloads = operation
    ? DOWNLOAD_OPERATIONS.includes(operation)
    : /download(video|subtitle)/.test(func)
  return {
    transcript: /transcript|transcribe|asr/.test(`${func} ${operation}`) || isSpeechAnd('text'),
    speech:
      operation.includes('tts') ||
      /synthesize|ttsgenerate|texttospeech/.test(func) ||
      isSpeechAnd('generate'),
    pdfTranslation: translates || func.includes('translatepdf'),
    parse: operation.includes('parse') || /parsepdf|convert/.test(func),
    download: downloads && isDownloader(plugin),
  }
}
