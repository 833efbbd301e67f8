// The translation that runs for one document: its stop mark, its progress, and the notice when it fails.
import { makeObservable, observableRef, runInAction } from 'mobx'
import { isRecord, messageOf, textOf } from '../../../base/values'
import { customEvents, eventBus } from '../../common/events'
import { storeMessage } from '../../common/texts'
import { toast } from '../../kit'
import type { TranslateStartParams } from '../params'
import { incompleteReplyError, TranslationCancelledError } from '../service/failures'
import type { PluginTranslateService } from '../service/translate-service'

export type TranslationOutcome = 'done' | 'failed' | 'cancelled'

/** Gets a translation as soon as it is known. A plugin may report the same index again with more text. */
export type ItemListener = (index: number, text: string) => void

export interface TranslationJob {
  /** Aborted by Cancel, by a newer start and by `dispose`. */
  readonly signal: AbortSignal
  /** Returns exactly one translation for each text, or throws; after a stop it always throws. One call at a time. */
  translate(texts: string[], onItem?: ItemListener): Promise<string[]>
  setProgress(done: number, total: number): void
}

type Service = Pick<PluginTranslateService, 'getPluginTranslate' | 'stop'>

export class TranslationRun {
  /** Those of the translation that is running. */
  params: TranslateStartParams | undefined = undefined
  /** From 0 to 100. */
  progress = 0

  readonly #service: Service
  #controller: AbortController | undefined

  constructor(service: Service) {
    this.#service = service
    makeObservable(this, { params: observableRef, progress: observableRef })
  }

  get isRunning(): boolean {
    return this.params !== undefined
  }

  /**
   * Stops the translation before it and runs `work`, which translates the document's units and stores them. Whatever
   * `work` throws is shown in one notice, unless the run was stopped. Never rejects.
   */
  async start(
    params: TranslateStartParams,
    work: (job: TranslationJob) => Promise<void>,
  ): Promise<TranslationOutcome> {
    this.cancel()
    const controller = new AbortController()
    const { signal } = controller
    this.#controller = controller
    this.#show(params, 0)
    try {
      await work({
        signal,
        translate: (texts, onItem) => translateTexts(this.#service, params, texts, { signal, onItem }),
        setProgress: (done, total) => {
          if (!signal.aborted) this.#show(params, total ? Math.min(100, Math.floor((done * 100) / total)) : 0)
        },
      })
      return signal.aborted ? 'cancelled' : 'done'
    } catch (error) {
      if (error instanceof TranslationCancelledError || signal.aborted) return 'cancelled'
      console.error('Translation failed:', error)
      toast({ description: messageOf(error) || storeMessage('sivu596', '翻译失败'), variant: 'destructive' })
      return 'failed'
    } finally {
      if (this.#controller === controller) this.cancel()
    }
  }

  cancel = () => {
    this.#controller?.abort()
    this.#controller = undefined
    this.#show(undefined, 0)
  }

  dispose() {
    this.cancel()
  }

  #show(params: TranslateStartParams | undefined, progress: number) {
    runInAction(() => {
      this.params = params
      this.progress = progress
    })
  }
}

/** Gives both paths of the service one form: a text for each input, or an error with the text to show. */
export async function translateTexts(
  service: Service,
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
    throw new Error(
      reply.error?.message || storeMessage('sivu763', '翻译失败，请检查网络代理或插件配置后再重试...'),
    )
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
