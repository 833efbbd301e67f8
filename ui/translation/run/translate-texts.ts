// Requests the translations of a list of texts.
import { restoreError } from '../../../base/errors/coded-error'
import { isRecord, textOf } from '../../../base/values'
import { customEvents, eventBus } from '../../common/events'
import { storeMessage } from '../../common/texts'
import type { TranslateStartParams } from '../params'
import { incompleteReplyError, TranslationCancelledError } from '../service/failures'
import type { PluginTranslateService } from '../service/translate-service'

/** Called with a translation as soon as it is known. A plugin may report the same index again with more text. */
export type ItemListener = (index: number, text: string) => void

export type TranslatingService = Pick<PluginTranslateService, 'getPluginTranslate' | 'stop'>

/**
 * Translates with a plugin or an AI service and returns a text for each input. Throws an error whose message can be
 * shown.
 */
export async function translateTexts(
  service: TranslatingService,
  params: TranslateStartParams,
  texts: string[],
  { signal, onItem }: { signal: AbortSignal; onItem?: ItemListener },
): Promise<string[]> {
  if (signal.aborted) throw new TranslationCancelledError()
  if (!texts.length) return []
  const { fileId, translateId, lang, pluginId, forceRetranslate, replaceOriginal, ...choice } = params
  const { signalId } = params
  const stop = () => service.stop(signalId)
  signal.addEventListener('abort', stop)
  const stopListening = eventBus.on(customEvents.translateProgress, ({ signalId: sender, message }) => {
    if (sender !== signalId || signal.aborted || !isRecord(message)) return
    const { index, text } = message
    if (typeof index === 'number' && index in texts && typeof text === 'string') onItem?.(index, text)
  })
  try {
    const request = { ...choice, inputs: texts.map((text) => ({ text })), targetLanguage: lang }
    const reply = await service.getPluginTranslate(pluginId, request, { fileId, signalId, translateId })
    if (signal.aborted) throw new TranslationCancelledError()
    if (reply.success) return requireOneForEach(texts, reply.data)
    if (reply.error) throw restoreError(reply.error)
    throw new Error(storeMessage('sivu763', '翻译失败，请检查网络代理或插件配置后再重试...'))
  } finally {
    stopListening()
    signal.removeEventListener('abort', stop)
  }
}

function requireOneForEach(texts: string[], data: unknown): string[] {
  const outputs = [data].flat().map((output) => textOf(isRecord(output) ? output.text : output))
  const isComplete = outputs.length === texts.length && texts.every((text, i) => outputs[i] || !text.trim())
  if (!isComplete) throw incompleteReplyError()
  return outputs
}
