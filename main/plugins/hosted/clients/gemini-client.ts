// The client for the hosted service's Gemini interface. Its addresses contain the key, so none may appear in a log or
// an error.
import type { Response } from 'node-fetch'
import { z } from 'zod'
import { CHAT_ENDED, type ChatMessage, isErrorResponse, type ModelLimits } from '../../../../base/plugin/chat'
import { geminiText, readAnswer } from '../../answers'
import { jsonHeaders } from '../../services'
import {
  type ChainRequest,
  DEFAULT_TEMPERATURE,
  systemMessage,
  throwIfCancelled,
  userMessage,
} from '../chains/chain-model'
import type { ChainChatContext } from '../chains/chat-context'
import { processDocuments } from '../chains/documents'
import { PagedQuestion } from '../chains/paged-question'
import { multiFileQuery } from '../prompts/pages'
import { CLASSIFICATION_PROMPT } from '../prompts/questions'
import { type Chat, type ClientConfig, PluginBase } from './plugin-base'

const LARGE_CONTEXT_MODELS = [
  'gemini-2.0-flash',
  'gemini-2.0-flash-lite',
  'gemini-1.5-flash',
  'gemini-1.5-flash-8b',
  'gemini-1.5-pro',
  'gemini-1.5-pro-002',
]
const EMBEDDING_MODEL = 'text-embedding-004'

const LARGE_CONTEXT_TOKENS = 1_048_576
const CONTEXT_TOKENS = 65_536
const EMBEDDING_CONTEXT_TOKENS = 2048
const MAX_OUTPUT_TOKENS = 65_536
const DEFAULT_OUTPUT_TOKENS = 8000
const CLASSIFICATION_OUTPUT_TOKENS = 100

const modelListSchema = z.object({ models: z.array(z.object({ name: z.string() })).default([]) })
const embeddingSchema = z.object({
  embedding: z.object({ values: z.array(z.number()).optional() }).optional(),
})

export interface EmbeddingOptions {
  text?: string
  /** The absolute paths of the files that are read when there is no `text`. */
  files?: string[]
  modelName?: string
  signalId?: string
  config?: ModelLimits
}

export interface EmbeddingEntry {
  text: string
  embedding: number[]
  type: 'text' | 'file'
  metadata?: Record<string, unknown>
}

export class GeminiClient extends PluginBase {
  static #instance: GeminiClient | undefined

  /**
   * Returns the only instance, so that a cancel finds the running request. The instance adopts a configuration with a
   * new key.
   */
  static getInstance(config: ClientConfig): GeminiClient {
    if (!config?.apiKey) throw new Error('Configuration is required for first initialization')
    GeminiClient.#instance ??= new GeminiClient(config)
    if (GeminiClient.#instance.config.apiKey !== config.apiKey) GeminiClient.#instance.config = config
    return GeminiClient.#instance
  }

  protected override readonly defaultModelName = 'gemini-1.5-flash'

  protected get secrets(): string[] {
    return [this.config.apiKey, encodeURIComponent(this.config.apiKey)]
  }

  getMaxTokens(modelName: string, isEmbedding = false): number {
    if (LARGE_CONTEXT_MODELS.includes(modelName)) return LARGE_CONTEXT_TOKENS
    return isEmbedding || modelName === EMBEDDING_MODEL ? EMBEDDING_CONTEXT_TOKENS : CONTEXT_TOKENS
  }

  getMaxOutputTokens(): number {
    return MAX_OUTPUT_TOKENS
  }

  modelLists(): Promise<string[]> {
    return this.guard('model list', async () => {
      const response = await this.send(`/v1beta/models?${this.#keyParameter}`, { headers: jsonHeaders('') })
      if (!response.ok) throw await refusal(response, { withBody: false })
      return modelListSchema
        .parse(await response.json())
        .models.map(({ name }) => name.replace(/^models\//, ''))
    })
  }

  embedding(options: EmbeddingOptions): Promise<EmbeddingEntry[]> {
    const { text, files = [], modelName = EMBEDDING_MODEL, signalId, config } = options
    return this.run('embedding', signalId, async (signal): Promise<EmbeddingEntry[]> => {
      if (text) return [{ text, embedding: await this.#embed(text, modelName, signal), type: 'text' }]
      if (files.length === 0) throw new Error('Either text or files must be provided')
      const maxTokens = config?.maxTokens ?? this.getMaxTokens(modelName, true)
      const chunks = await Promise.all(files.map((filePath) => processDocuments({ filePath, maxTokens })))
      const entries: EmbeddingEntry[] = []
      for (const chunk of chunks.flat()) {
        throwIfCancelled(signal)
        entries.push({ ...chunk, embedding: await this.#embed(chunk.text, modelName, signal), type: 'file' })
      }
      return entries
    })
  }

  /** Returns the model's reply unchanged. */
  override async checkIsSummary(query: string, model: string, signal?: AbortSignal): Promise<string> {
    const messages = [systemMessage(CLASSIFICATION_PROMPT), userMessage(query)]
    const request = { model, messages, temperature: 0, max_output_tokens: CLASSIFICATION_OUTPUT_TOKENS }
    return (await this.readReply(await this.#generate(request, signal), { signal })) || 'false'
  }

  protected makeRequest(request: ChainRequest, signal?: AbortSignal): Promise<Response> {
    const temperature = request.temperature || DEFAULT_TEMPERATURE
    const outputTokens = request.max_output_tokens || DEFAULT_OUTPUT_TOKENS
    return this.#generate({ ...request, temperature, max_output_tokens: outputTokens }, signal)
  }

  /** Unlike the calls of the chains, this call uses the full output limit and respects a temperature of 0. */
  protected async answerPlainly(messages: ChatMessage[], chat: Chat): Promise<string> {
    const { modelName: model, temperature, signal, onChunk } = chat
    const request = { model, messages, temperature, max_output_tokens: this.getMaxOutputTokens() }
    const response = onChunk
      ? await this.#generate({ ...request, stream: true }, signal, 'text/event-stream')
      : await this.#generate(request, signal)
    const answer = await this.readReply(response, chat)
    return isErrorResponse(answer) ? CHAT_ENDED : answer
  }

  protected async answerWithContext(context: ChainChatContext, chat: Chat): Promise<string> {
    const question = new PagedQuestion(this.askFor(chat), context, this.getMaxOutputTokens())
    if (chat.embeddings?.length) return question.processEmbeddings(chat.embeddings)
    const answers: string[] = []
    for (const file of context.fileContexts) answers.push(await question.processFileInBatches(file))
    if (answers.length <= 1) return answers[0] ?? ''
    const messages = [systemMessage(context.systemPrompt), userMessage(multiFileQuery(answers, chat.query))]
    return this.answerPlainly(messages, chat)
  }

  /** The error text of a failed chat may appear as a streamed piece, and is not part of the answer. */
  protected async *readPieces(body: AsyncIterable<Uint8Array | string>, isStreamed: boolean) {
    for await (const piece of readAnswer(body, geminiText)) {
      if (!isStreamed || !isErrorResponse(piece)) yield piece
    }
  }

  async #generate(request: ChainRequest, signal?: AbortSignal, accept?: string): Promise<Response> {
    const action = request.stream ? 'streamGenerateContent?alt=sse&' : 'generateContent?'
    const response = await this.#post(request.model, action, generationBody(request), signal, accept)
    if (response.ok) return response
    throw await refusal(response, { withBody: !request.stream })
  }

  async #embed(text: string, model: string, signal: AbortSignal): Promise<number[]> {
    const body = { content: { parts: [{ text }] }, taskType: 'RETRIEVAL_DOCUMENT' }
    const response = await this.#post(model, 'embedContent?', body, signal)
    if (!response.ok) throw await refusal(response, { withBody: true })
    return embeddingSchema.parse(await response.json()).embedding?.values ?? []
  }

  #post(
    model: string,
    action: string,
    body: object,
    signal?: AbortSignal,
    accept?: string,
  ): Promise<Response> {
    const path = `/v1beta/models/${encodeURIComponent(model)}:${action}${this.#keyParameter}`
    return this.send(path, {
      method: 'POST',
      headers: jsonHeaders('', accept),
      body: JSON.stringify(body),
      signal,
    })
  }

  get #keyParameter(): string {
    return `key=${encodeURIComponent(this.config.apiKey)}`
  }
}

function generationBody({ messages, temperature, max_output_tokens }: ChainRequest) {
  const system = messages.find(({ role }) => role === 'system')
  return {
    system_instruction: system && { parts: [{ text: system.content }] },
    contents: convertHistoryMessages(messages.filter(({ role }) => role !== 'system')),
    generationConfig: { maxOutputTokens: max_output_tokens, temperature },
  }
}

const convertHistoryMessages = (messages: ChatMessage[]) =>
  messages.map(({ role, content }) => ({
    role: role === 'assistant' ? 'model' : role,
    parts: [{ text: content }],
  }))

/** Always reads the body, because the connection stays open until it has been read. */
async function refusal(response: Response, { withBody }: { withBody: boolean }): Promise<Error> {
  const body = await response.text().catch(() => '')
  return new Error(`HTTP error! status: ${response.status}${withBody ? `, message: ${body}` : ''}`)
}
