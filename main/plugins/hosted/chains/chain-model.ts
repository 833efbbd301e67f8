// The interface between the chains, which compose the messages for a model, and the clients, which send them.
import type { ChatMessage } from '../../../../base/plugin/chat'

export interface ChainRequest {
  model: string
  messages: ChatMessage[]
  temperature: number
  max_output_tokens?: number
  stream?: true
}

export interface CallOptions {
  signal?: AbortSignal
  /** Called with each piece of the reply. Without it the call is not streamed. */
  onChunk?: (piece: string) => void
}

export interface ChainModel {
  getMaxTokens(modelName: string): number
  getMaxOutputTokens(modelName: string): number
  /** Returns the whole text of the reply. */
  complete(request: Omit<ChainRequest, 'stream'>, options: CallOptions): Promise<string>
  /** Returns the class of a question: "translation", "summary" or anything else. */
  checkIsSummary(query: string, modelName: string, signal?: AbortSignal): Promise<string>
}

/** Sends messages with the model, temperature, signal and listener of the current chat. */
export type Ask = (messages: ChatMessage[]) => Promise<string>

export const DEFAULT_TEMPERATURE = 0.7

export const systemMessage = (content: string): ChatMessage => ({ role: 'system', content })
export const userMessage = (content: string): ChatMessage => ({ role: 'user', content })

export const cancellation = (message = 'Operation cancelled by user'): Error =>
  Object.assign(new Error(message), { name: 'AbortError' })

export function throwIfCancelled(signal?: AbortSignal) {
  if (signal?.aborted) throw cancellation()
}
