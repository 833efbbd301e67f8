// The base of both clients for the hosted service: the operations, and cancelling them by kind and id. A subclass
// supplies the transport and its way to answer a question over documents.

import { escapeRegExp } from 'es-toolkit'
import type { RequestInit, Response } from 'node-fetch'
import { ZodError } from 'zod'
import { JobLimit } from '../../../../base/job-limit'
import {
  CHAT_ABORTED,
  type ChatMessage,
  ERROR_MARK,
  type PluginChatOptions,
} from '../../../../base/plugin/chat'
import { messageOf } from '../../../../base/values'
import { appLogger } from '../../../host'
import { RunningRequests } from '../../answers'
import { fetchService, receive } from '../../services'
import { BatchTranslation, type TranslationRequest } from '../chains/batch-translation'
import {
  type Ask,
  type CallOptions,
  type ChainModel,
  type ChainRequest,
  cancellation,
  DEFAULT_TEMPERATURE,
  systemMessage,
  throwIfCancelled,
  userMessage,
} from '../chains/chain-model'
import { type ChainChatContext, getChatContext } from '../chains/chat-context'
import { type DocumentChainOptions, type DocumentChainType, runDocumentChain } from '../chains/document-chain'
import { CLASSIFICATION_PROMPT, PLAIN_CHAT_PROMPT } from '../prompts/questions'

const MAX_CONCURRENT_TRANSLATIONS = 10
const CLASSIFICATION_OUTPUT_TOKENS = 10

export interface ClientConfig {
  apiKey: string
  baseURL: string
}

export type RequestKind = 'translate' | DocumentChainType | 'chat' | 'embedding'

/** A chat's options with the defaults filled in. */
export type Chat = PluginChatOptions & {
  modelName: string
  temperature: number
  historyMessages: ChatMessage[]
  signal: AbortSignal
}

export abstract class PluginBase<Config extends ClientConfig = ClientConfig> implements ChainModel {
  readonly #running = new RunningRequests()
  readonly #translationQueue = new JobLimit(MAX_CONCURRENT_TRANSLATIONS)
  protected readonly defaultModelName: string = ''

  constructor(protected config: Config) {
    if (!config.apiKey) throw new Error('API key is required')
  }

  abstract getMaxTokens(modelName: string, isEmbedding?: boolean): number
  abstract getMaxOutputTokens(modelName: string): number
  abstract modelLists(): Promise<string[]>

  /** Returns the response of a successful call before its body is read. */
  protected abstract makeRequest(request: ChainRequest, signal?: AbortSignal): Promise<Response>
  protected abstract readPieces(
    body: AsyncIterable<Uint8Array | string>,
    isStreamed: boolean,
  ): AsyncIterable<string>
  /** The keys that are masked in errors. */
  protected abstract get secrets(): string[]
  protected abstract answerPlainly(messages: ChatMessage[], chat: Chat): Promise<string>
  protected abstract answerWithContext(context: ChainChatContext, chat: Chat): Promise<string>

  translate(request: TranslationRequest): Promise<{ text: string }[]> {
    return this.run('translate', request.signalId, (signal) =>
      new BatchTranslation(this, request, signal).run(this.#translationQueue),
    )
  }

  summarize(options: DocumentChainOptions): Promise<string> {
    return this.#runDocumentChain('summary', options)
  }

  generateMindMap(options: DocumentChainOptions): Promise<string> {
    return this.#runDocumentChain('mindmap', options)
  }

  /** Returns "aborted" when it is cancelled. A failure is also written into the stream. */
  async chat(options: PluginChatOptions): Promise<string> {
    try {
      return await this.run('chat', options.signalId, async (signal) => {
        try {
          const answer = await this.#answer(options, signal)
          return signal.aborted ? CHAT_ABORTED : answer
        } catch (error) {
          if (signal.aborted) return CHAT_ABORTED
          throw error
        }
      })
    } catch (error) {
      options.onChunk?.(`${ERROR_MARK} ${messageOf(error)}`)
      throw error
    }
  }

  async checkIsSummary(query: string, model: string, signal?: AbortSignal): Promise<string> {
    const messages = [systemMessage(CLASSIFICATION_PROMPT), userMessage(query)]
    const request = { model, messages, temperature: 0, max_output_tokens: CLASSIFICATION_OUTPUT_TOKENS }
    const reply = (await this.complete(request, { signal })).trim().toLowerCase()
    return reply === 'translation' || reply === 'summary' ? reply : 'false'
  }

  async complete(request: Omit<ChainRequest, 'stream'>, options: CallOptions): Promise<string> {
    const response = await this.makeRequest(
      options.onChunk ? { ...request, stream: true } : request,
      options.signal,
    )
    return this.readReply(response, options)
  }

  /** Returns false when no such request runs. */
  cancelRequest(kind: string, signalId?: string): boolean {
    return this.#running.stop(requestKey(kind, signalId))
  }

  cancelAllRequests() {
    this.#running.stopAll()
  }

  /** Runs an operation that can be cancelled. It cancels a running one of the same kind and id. */
  protected run<T>(
    kind: RequestKind,
    signalId: string | undefined,
    work: (signal: AbortSignal) => Promise<T>,
  ) {
    return this.#running.run(requestKey(kind, signalId), (signal) => this.guard(kind, () => work(signal)))
  }

  /** Wraps every operation, so that failures are logged and their messages contain no key. */
  protected async guard<T>(operation: string, work: () => Promise<T>): Promise<T> {
    try {
      return await work()
    } catch (error) {
      if (error instanceof Error && error.name === 'AbortError') throw error
      // The original error is not kept as the cause, because it may contain the address with Gemini's key.
      const isUnreadable = error instanceof SyntaxError || error instanceof ZodError
      const message = isUnreadable
        ? 'The service sent a reply that cannot be read'
        : this.#withoutSecrets(messageOf(error))
      appLogger.error(`Hosted ${operation} request failed:`, message)
      throw new Error(message)
    }
  }

  protected async send(path: string, options: RequestInit): Promise<Response> {
    if (options.signal?.aborted) throw cancellation('abort request')
    try {
      return await fetchService(this.config.baseURL + path, options)
    } catch (error) {
      throw options.signal?.aborted ? cancellation() : error
    }
  }

  /** Reads a reply, streamed or not, and returns its whole text. */
  protected async readReply({ body }: Response, { signal, onChunk }: CallOptions): Promise<string> {
    if (!body) throw new Error('No response body')
    let text = ''
    try {
      for await (const piece of this.readPieces(receive(body), Boolean(onChunk))) {
        throwIfCancelled(signal)
        text += piece
        onChunk?.(piece)
      }
    } catch (error) {
      throw signal?.aborted ? cancellation() : error
    }
    throwIfCancelled(signal)
    return text
  }

  protected askFor({ modelName, temperature, config, signal, onChunk }: Chat): Ask {
    const settings = { model: modelName, temperature, max_output_tokens: config?.maxOutputTokens }
    return (messages) => this.complete({ ...settings, messages }, { signal, onChunk })
  }

  #withoutSecrets(message: string): string {
    const address = new RegExp(`${escapeRegExp(this.config.baseURL)}\\S*`, 'g')
    const text = message.replace(address, 'the hosted service')
    return this.secrets.reduce((masked, key) => masked.replaceAll(key, '***'), text)
  }

  async #runDocumentChain(type: DocumentChainType, options: DocumentChainOptions): Promise<string> {
    if (!(options.text || options.filePath) || !options.modelName) {
      throw new Error('Either text or filePath and modelName must be provided')
    }
    return this.run(type, options.signalId, (signal) => runDocumentChain(this, type, options, signal))
  }

  async #answer(options: PluginChatOptions, signal: AbortSignal): Promise<string> {
    const { query, prompt, contexts, files, embeddings } = options
    if (!query) throw new Error('No query provided')
    const chat: Chat = {
      ...options,
      modelName: options.modelName || this.defaultModelName,
      temperature: options.temperature ?? DEFAULT_TEMPERATURE,
      historyMessages: options.historyMessages ?? [],
      signal,
    }
    if (contexts?.length || files?.length || embeddings?.length) {
      return this.answerWithContext(await getChatContext(this, chat, signal), chat)
    }
    const messages = [systemMessage(prompt || PLAIN_CHAT_PROMPT), ...chat.historyMessages, userMessage(query)]
    return this.answerPlainly(messages, chat)
  }
}

const requestKey = (kind: string, signalId?: string) => (signalId ? `${kind}-${signalId}` : kind)
