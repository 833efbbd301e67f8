// Translates one list of texts with an AI service, batch by batch.

import { sumBy } from 'es-toolkit'
import { isRequestTooLong } from '../../../base/errors/coded-error'
import {
  buildTranslationConstraints,
  buildTranslationPrompt,
  splitTranslateInputsByChars,
  TRANSLATION_TEMPERATURE,
  type TranslationInstructions,
} from '../../../base/translation/prompt'
import { createServiceTranslateStreamParser, readTranslationReply } from '../../../base/translation/reply'
import { textOf } from '../../../base/values'
import { customEvents, eventBus } from '../../common/events'
import type { Sivu } from '../../common/host'
import { generatepid } from '../../common/ids'
import { storeMessage } from '../../common/texts'
import { trackAction } from '../../common/usage'
import { errorTextOf } from '../../plugins'
import { incompleteReplyError, normalizeServiceTranslateError, TranslationCancelledError } from './failures'
import type { ItemCache, Translations } from './item-cache'
import { type PluginTranslateRequest, sourceLanguageOf, type TranslateCallOptions } from './types'

/**
 * Applies when the request gives no limit or gives 0, since `||` treats both alike.
 */
const DEFAULT_BATCH_CHARS = 40_000
/**
 * Raises smaller limits from callers, so 1 becomes 12,000. The halving after a request that was
 * too long may go below it, because the minimum is applied only once, before the loop.
 */
const MIN_BATCH_CHARS = 12_000

/**
 * An input that still has text. Blank inputs never become items, so the indexes can have gaps:
 * 'a', ' ', 'b' give the items 0 and 2.
 */
interface Item {
  /** The position among the request's inputs. */
  index: number
  text: string
}

interface BatchPlace {
  batchIndex: number
  batchCount: number
}

export interface ServiceCall {
  providerId: string
  request: PluginTranslateRequest
  options: TranslateCallOptions
  signal: AbortSignal
}

/**
 * Serves a single call of `run`, since the finished texts and the streamed text pile up in its
 * fields and are never reset.
 */
export class ServiceTranslation {
  readonly #serviceId: string
  readonly #modelId: string
  readonly #chatId: string
  readonly #instructions: TranslationInstructions
  readonly #cacheScope: string
  /**
   * Keyed by `Item.index`, not by the position in a batch. It never holds an empty text, so a key
   * that is present means the item is done.
   */
  readonly #finished = new Map<number, string>()
  /**
   * Spans all requests of the call, while `streamed` in `#ask` covers one request only.
   */
  #streamedText = ''

  constructor(
    private readonly host: Pick<Sivu, 'agent' | 'app'>,
    private readonly cache: ItemCache,
    private readonly call: ServiceCall,
  ) {
    const { providerId, request } = call
    this.#serviceId = textOf(request.serviceId || providerId)
    this.#modelId = textOf(request.modelId || request.modelName)
    this.#chatId = request.signalId || generatepid()
    this.#instructions = {
      target: request.targetLanguage || request.lang || 'en',
      source: sourceLanguageOf(request),
      constraints: buildTranslationConstraints(request),
    }
    // Cached texts are found again only for the same service, model and instructions, so another
    // target language or model starts afresh.
    this.#cacheScope = JSON.stringify([this.#serviceId, this.#modelId, this.#instructions])
  }

  /** Returns one text for each input, empty for a blank one. Throws an error whose message can be shown. */
  async run(): Promise<string[]> {
    if (!this.#serviceId || !this.#modelId) throw new Error(storeMessage('sivu1386', '请选择翻译服务与模型'))
    const { inputs = [], maxCharsPerBatch } = this.call.request
    const texts = inputs.map((input) => textOf(typeof input === 'string' ? input : input.text))
    // The index is taken before the filter, so results can be put back at their original places.
    const items = texts.map((text, index) => ({ index, text })).filter(({ text }) => text)
    if (!items.length) return texts

    trackAction(this.host, 'service-translate', { provider: this.#serviceId, modelName: this.#modelId })
    const cached = await this.cache.read(this.#cacheScope)
    // Cached items are reported as progress just like new ones. For the others `get` returns
    // undefined, which `#finish` ignores.
    for (const item of items) this.#finish(item, cached.get(item.text))

    let budget = Math.max(MIN_BATCH_CHARS, maxCharsPerBatch || DEFAULT_BATCH_CHARS)
    // Only the first batch of each split is sent. What is still open is then split again, so a
    // smaller budget applies to all the rest, and items recorded before a failure are not
    // requested twice.
    for (let batchIndex = 0, open = this.#missing(items); open.length; open = this.#missing(open)) {
      const batches = splitTranslateInputsByChars(open, budget)
      const [batch = []] = batches
      // Finished batches plus those still ahead. The count can grow when the budget shrinks, so
      // the percentage can fall.
      const batchCount = batchIndex + batches.length
      try {
        await this.#translateBatch(batch, { batchIndex, batchCount })
      } catch (error) {
        // A single item cannot be split further, and other errors would not be cured by a smaller
        // batch. Items recorded so far have been handed to the cache for the next attempt.
        if (batch.length === 1 || !isRequestTooLong(error)) throw error
        // Halves the actual length of the batch, not the budget. A batch of 7 characters under a
        // budget of 40,000 gives 3, whereas 20,000 would produce the same batch again.
        budget = Math.floor(sumBy(batch, ({ text }) => text.length) / 2)
        continue
      }
      batchIndex++
      this.#emitProgress({ percentage: Math.floor((batchIndex / batchCount) * 100) })
    }
    this.#throwIfStopped() // If the call was stopped, the caller drops the result, so the cache must keep the items.
    void this.cache.remove(this.#cacheScope, texts)
    // The loop ends only when no item is missing, so the empty fallback is reached just for blank
    // inputs.
    return texts.map((_, index) => this.#finished.get(index) ?? '')
  }

  /**
   * Requests missing items again as long as each reply brings new ones, since models cut long replies and skip items.
   */
  async #translateBatch(batch: Item[], place: BatchPlace) {
    let missing = batch
    while (missing.length) {
      await this.#ask(missing, place)
      const rest = this.#missing(missing)
      // Guarantees an end: each further round needs at least one new item, so a batch of n items
      // takes at most n requests.
      if (rest.length === missing.length) throw incompleteReplyError()
      missing = rest
    }
  }

  async #ask(items: Item[], place: BatchPlace) {
    // The abort listener in `#streamChat` would not fire for a signal that was aborted earlier, so
    // a stop between two requests has to be caught here.
    this.#throwIfStopped()
    const arrived = new Map<number, string>()
    const parser = createServiceTranslateStreamParser(({ index, text }) => arrived.set(index, text))
    let streamed = ''
    const stopListening = eventBus.on(customEvents.updateChat, ({ chatId, message }) => {
      if (chatId !== this.#chatId) return
      streamed += message
      this.#streamedText += message
      const piece = { ...this.#origin, ...place, message, fullMessage: this.#streamedText }
      eventBus.emit(customEvents.translateStream, piece)
      parser.push(message)
      this.#record(items, arrived)
      arrived.clear()
    })
    try {
      const reply = await this.#streamChat(items)
      // Reads the whole reply once more, to catch items that the stream parser did not deliver. If
      // the reply has no text, the collected pieces are used.
      this.#record(items, readTranslationReply(reply || streamed, items.length))
    } finally {
      // The chat id is the same for all requests, and positions start again at 0 in each. A
      // listener left behind would record later pieces under the wrong items.
      stopListening()
    }
  }

  async #streamChat(items: Item[]): Promise<string> {
    const texts = items.map(({ text }) => text)
    const { system, user } = buildTranslationPrompt(texts, this.#instructions)
    const { signal, request } = this.call
    const signalId = this.#chatId
    const cancel = () =>
      this.host.agent
        .cancelChat({ signalId, mode: 'service' })
        .catch((error) => console.error('The translation request was not cancelled:', error))
    signal.addEventListener('abort', cancel)
    // A rejection is turned into a failed reply, so the listener below is removed in either case
    // and both kinds of failure share one path.
    const reply = await this.host.agent
      .streamChat({
        mode: 'service',
        scene: 'translation',
        serviceId: this.#serviceId,
        modelId: this.#modelId,
        system,
        messages: [{ role: 'user', content: user }],
        temperature: request.temperature ?? TRANSLATION_TEMPERATURE,
        signalId,
        contextAlreadyInjected: true,
      })
      .catch((error: unknown) => ({ success: false as const, error }))
    signal.removeEventListener('abort', cancel)
    if (!reply.success) {
      // A cancelled request may come back as a failure. Checking the signal first reports it as a
      // stop, not as an error of the service.
      this.#throwIfStopped()
      const message = normalizeServiceTranslateError(errorTextOf(reply.error))
      throw new Error(message, { cause: reply.error })
    }
    // An aborted reply counts as a success but may hold only part of the text, so it must not be
    // read as a translation.
    if (reply.data?.aborted) throw new TranslationCancelledError()
    return reply.data?.text ?? ''
  }

  /** `translations` are numbered as in the prompt, by their position among `items`. */
  #record(items: Item[], translations: Map<number, string>) {
    const added: Translations = new Map()
    for (const [position, translation] of translations) {
      const item = items[position]
      // Skips positions that the request did not have and empty texts, which stay missing and are
      // requested again. Equal texts are skipped because the final reply repeats what was
      // streamed. A differing text replaces the earlier one.
      if (!item || !translation || this.#finished.get(item.index) === translation) continue
      added.set(item.text, translation)
      this.#finish(item, translation)
    }
    if (added.size) void this.cache.add(this.#cacheScope, added)
  }

  #finish({ index }: Item, text: string | undefined) {
    if (!text) return
    const isNew = !this.#finished.has(index)
    this.#finished.set(index, text)
    // A text that is replaced later changes the result but is not reported again.
    if (isNew) this.#emitProgress({ message: { index, text, isComplete: false } })
  }

  #missing(items: Item[]): Item[] {
    return items.filter(({ index }) => !this.#finished.has(index))
  }

  #emitProgress(progress: { message: unknown } | { percentage: number }) {
    if (this.call.options.fileId)
      eventBus.emit(customEvents.translateProgress, { ...this.#origin, ...progress })
  }

  get #origin() {
    const { fileId, translateId } = this.call.options
    // Events fall back to the service and model, not to the generated chat id, which the caller
    // does not know.
    const signalId = this.call.request.signalId || `${this.#serviceId}-${this.#modelId}`
    return { fileId, signalId, translateId }
  }

  #throwIfStopped() {
    if (this.call.signal.aborted) throw new TranslationCancelledError()
  }
}
