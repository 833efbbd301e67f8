// The options of a plugin's `chat`. The clients of the hosted service take the same.

export interface ChatMessage {
  role: 'system' | 'user' | 'assistant'
  content: string
}

/** A whole file, an attached text (its `fileName` is empty), or the passages found in one file. */
export interface FileContext {
  text: string
  fileName: string
}

/** In tokens. They replace the limits that a client knows for the model. */
export interface ModelLimits {
  maxTokens?: number
  maxOutputTokens?: number
}

export type PluginChatOptions = {
  query: string
  modelName?: string
  /** The system prompt. */
  prompt?: string
  historyMessages?: ChatMessage[]
  /** Texts that the user has attached. */
  contexts?: string[]
  /** Documents to read whole, by absolute path. */
  files?: { filePath: string; fileName: string; fileId?: string }[]
  /** The passages of `files` that match the question; empty when none were found. */
  embeddings?: FileContext[]
  temperature?: number
  config?: ModelLimits & Record<string, unknown>
  /** Called with each piece of the answer. Without it nothing is streamed. */
  onChunk?: (piece: string) => void
  signalId?: string
}

/** The result of `chat` when it was cancelled. */
export const CHAT_ABORTED = 'aborted'

/** The last piece that some clients stream when they are cancelled. It isn't shown. */
export const CHAT_ENDED = '对话已终止'

/** A failed chat writes its error into its stream, as a piece that begins with this text. */
export const ERROR_MARK = '\n\nError:'

export const isErrorResponse = (text: string): boolean => text.startsWith(ERROR_MARK)
