// The client for the hosted service's chat-completions interface, which serves the providers "gpt" and "deepseek".
import type { RequestInit, Response } from 'node-fetch'
import { z } from 'zod'
import type { ChatMessage } from '../../../../base/plugin/chat'
import { chatCompletionText, readAnswer } from '../../answers'
import { jsonHeaders } from '../../services'
import type { ChainRequest } from '../chains/chain-model'
import type { ChainChatContext } from '../chains/chat-context'
import { answerInBatches } from '../chains/file-batches'
import { type Chat, type ClientConfig, PluginBase } from './plugin-base'

const CONTEXT_TOKENS = 65_536
const EMBEDDING_CONTEXT_TOKENS = 512
const OUTPUT_TOKENS = 128_000

const modelListSchema = z.object({ data: z.array(z.object({ id: z.string() })) })

interface HostedChatConfig extends ClientConfig {
  /** The key for this interface. The account's `apiKey` is never sent to it. */
  bearerKey: string
}

export class HostedChatClient extends PluginBase<HostedChatConfig> {
  static #instance: HostedChatClient | undefined

  /**
   * Returns the only instance, so that a cancel finds the running request. The instance adopts the latest
   * configuration.
   */
  static getInstance(config: HostedChatConfig): HostedChatClient {
    if (!config) throw new Error('Configuration is required for first initialization')
    HostedChatClient.#instance ??= new HostedChatClient(config)
    HostedChatClient.#instance.config = config
    return HostedChatClient.#instance
  }

  protected get secrets(): string[] {
    return [this.config.bearerKey, this.config.apiKey]
  }

  getMaxTokens(_modelName: string, isEmbedding = false): number {
    return isEmbedding ? EMBEDDING_CONTEXT_TOKENS : CONTEXT_TOKENS
  }

  getMaxOutputTokens(): number {
    return OUTPUT_TOKENS
  }

  modelLists(): Promise<string[]> {
    return this.guard('model list', async () => {
      const response = await this.#call('models', { method: 'GET' })
      return modelListSchema.parse(await response.json()).data.map(({ id }) => id)
    })
  }

  /** Returns nothing, because this interface has no embedding models. */
  async embedding(): Promise<never[]> {
    return []
  }

  protected makeRequest(request: ChainRequest, signal?: AbortSignal): Promise<Response> {
    return this.#call('chat/completions', { method: 'POST', body: JSON.stringify(request), signal })
  }

  protected readPieces(body: AsyncIterable<Uint8Array | string>): AsyncIterable<string> {
    return readAnswer(body, chatCompletionText)
  }

  protected answerPlainly(messages: ChatMessage[], chat: Chat): Promise<string> {
    return this.askFor(chat)(messages)
  }

  protected answerWithContext(context: ChainChatContext, chat: Chat): Promise<string> {
    return answerInBatches(this.askFor(chat), context, chat.historyMessages)
  }

  async #call(endpoint: string, options: RequestInit): Promise<Response> {
    const response = await this.send(`/v1/${endpoint}`, {
      ...options,
      headers: jsonHeaders(this.config.bearerKey),
    })
    if (response.ok) return response
    const refusal = await response.json().catch(() => ({ message: 'Unknown error' }))
    throw new Error(`Request error: ${JSON.stringify(refusal)}`)
  }
}
