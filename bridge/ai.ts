// Types for requests and pushes about AI services, questions, and the documents that go with them.
import type { ErrorReason } from '../base/errors/coded-error'
import type { TranscriptItem } from '../base/subtitles/types'
import type { DocumentPlace, OpenRecord } from './records'

// Services

export type AgentModelType = 'chat' | 'embedding' | 'rerank'

export interface AgentServiceModel {
  id: string
  name: string
  type: AgentModelType
  category: string
  supportsTools: boolean
  supportsImageGeneration: boolean
  description?: string
  /** Unknown fields of a model are kept. */
  [key: string]: unknown
}

/** A service in its stored form. */
export interface StoredAgentService {
  id: string
  name: string
  provider: string
  description: string
  apiKey: string
  needApiKey: boolean
  /** The address of the interface that is compatible with OpenAI's. */
  sdkBaseURL: string
  /** The address of the interface that is compatible with Anthropic's, which agents need. */
  agentBaseURL: string
  /** If this is empty, images are requested at `sdkBaseURL`. */
  imageBaseURL: string
  chatStrategy: string
  imageStrategy: string
  models: AgentServiceModel[]
  /** Whether the user has added the service. Only such a service can be deleted. */
  custom: boolean
  /**
   * Whether the service came from a backup while others were in use here. It gets no text until the user has chosen or
   * edited it.
   */
  isRestored?: boolean
}

export interface ServiceAvailability {
  available: boolean
  /** Absent when it is available. */
  unavailableReason?: string
  /** Whether it can serve chats in agent mode. */
  supportsAgent: boolean
  /** Whether it can serve chats in service mode. */
  supportsProvider: boolean
}

/** A service with its availability, as lists show it. */
export type AgentService = StoredAgentService & ServiceAvailability

/** The fields that the user enters. The host fills in the others. */
export type AgentServiceInput = Partial<Omit<StoredAgentService, 'models'>> & {
  models?: (Partial<AgentServiceModel> & Pick<AgentServiceModel, 'id'>)[]
}

// Presets

/**
 * The author of presets that the user has written or edited. The presets of other authors may be replaced by newer
 * ones.
 */
export const OWN_PRESET_AUTHOR = 'SivuAI'

/** A prompt that a user can put before a chat. */
export interface AgentPreset {
  id: string
  name: string
  /** The id of the group that holds it. */
  category: string
  /** The prompt itself. */
  description: string
  capabilities: string[]
  author: string
  createdAt: string
  updatedAt: string
  icon: string
  /** Only curated presets have a version. A newer one replaces an older one that the user has not changed. */
  version?: string
  /** The texts of curated presets in other interface languages, by language code. */
  translations?: Record<string, Pick<AgentPreset, 'name' | 'description' | 'capabilities'>>
}

export interface AgentPresetCategory {
  id: string
  icon?: string
  agents: AgentPreset[]
  [key: string]: unknown
}

// Chat

export type ChatMode = 'service' | 'agent'
export type ChatScene = 'translation' | 'file_chat' | 'global_chat'

export type ChatContentPart =
  | { type: 'text'; text: string }
  /** The address is a data URL. */
  | { type: 'image_url'; image_url: { url: string } }

export interface ChatRequestMessage {
  role: 'user' | 'assistant' | 'system'
  content: string | ChatContentPart[]
  /** The id of the stored message. No service gets it. */
  messageId?: string
  /** The texts that the user has marked for an earlier question. Only an agent without a session reads them here. */
  passages?: string[]
}

/** A part of a question, by where its text comes from. */
export interface QuestionPart {
  text: string
  /** "pasted" is the whole text of one paste. "other" was offered or dropped, or is left of a paste that was changed. */
  origin: 'typed' | 'pasted' | 'other'
}

/** Names a stored chat. */
export interface ChatPlace {
  signalId?: string
  /** The document beside which the chat is stored. Without one, it is stored with the chats of the library. */
  chatDocument?: DocumentPlace
}

/** The documents and passages that go with a question. A missing list counts as empty. */
export interface ContextPayload {
  instruction?: string
  fileIndex?: { fileId: string; fileName: string }[]
  retrievalChunks?: Pick<RetrievalHit, 'fileId' | 'fileName' | 'text' | 'similarity' | 'locator'>[]
  fileContexts?: { fileId: string; fileName: string; content: string }[]
  textContexts?: string[]
  /** Any other field is added to the question as its name and JSON. */
  [field: string]: unknown
}

export interface StreamChatRequest extends ChatPlace {
  /** By default, the first usable service. */
  serviceId?: string
  /** By default, the service's first chat model. */
  modelId?: string
  /** Oldest first. */
  messages: ChatRequestMessage[]
  /**
   * The parts of the last message, if the window knows that the user has written it. Paths in a stored question give the
   * agent no access.
   */
  parts?: readonly QuestionPart[]
  system?: string
  temperature?: number
  /**
   * Identifies the request in pushes, as `chatId`, and in `agent.cancelChat`. A newer request with the same id ends
   * this one.
   */
  signalId?: string
  scene?: ChatScene
  workspacePath?: string
  contextPayload?: ContextPayload
  contextMode?: 'append-to-last-user' | 'append-as-system'
  contextAlreadyInjected?: boolean
  contextMaxChars?: number
  /** "agent" by default. */
  mode?: ChatMode
  /** The agent's session to resume. It is used only if it holds exactly the messages before the question. */
  sdkSessionId?: string
  outputFormat?: { type: 'json_schema'; schema: OpenRecord }
}

/** The `code` of a failure in which the model has answered, but not in the requested form. */
export const UNUSABLE_ANSWER = 'unusable-answer'

export interface StreamChatResult {
  success: true
  /** The user or a newer request has stopped the answer. `text` holds the part that had arrived. */
  aborted?: true
  text: string
  /** The same as `text`. */
  message: string
  signalId: string
  mode: ChatMode
  scene: ChatScene
  /** Why the service ended the answer before it was complete. */
  earlyEnd?: ErrorReason
  // Only agents return the following fields.
  reasoning?: string
  toolCalls?: ChatToolCallRecord[]
  structuredOutput?: unknown
  sessionId?: string
  sdkSessionId?: string
}

export interface ChatToolCallRecord {
  id: string
  name: string
  status: string
  input?: unknown
  output?: string
  isError?: boolean
}

export interface AgentTaskState {
  id: string
  /** For an "address", `name` is the web address that a tool opens. */
  kind: 'todo' | 'subagent' | 'address'
  name: string
  summary?: string
  status: 'pending' | 'running' | 'completed' | 'error'
}

interface ChatPush {
  /** The request's `signalId`. */
  chatId: string
  scene: ChatScene
  messageId: string
}

/** The notifications that are sent while a question is being answered. */
export interface ChatNotifications {
  /**
   * `message` is the new piece, and `fullMessage` the whole text so far. The chat of a plugin has `from` instead of a
   * scene.
   */
  'chat:progress': Partial<ChatPush> & { chatId: string; message: string; fullMessage: string; from?: string }
  'chat:thinking': ChatPush & { delta: string; fullReasoning: string }
  /** `tasks` is the whole current list. */
  'chat:task-state': ChatPush & { sessionId: string; tasks: AgentTaskState[] }
}

// Transcripts

/** Asks a model to regroup a transcript into readable lines. */
export interface TranscriptSegmentRequest {
  /** By default, the first usable service. */
  serviceId?: string
  /** By default, the service's first chat model. */
  modelId?: string
  /** Identifies the request in `chat:progress`, as `chatId`, and in `agent.cancelChat`. */
  signalId?: string
  /** The original output of the recognition plugin. Its finer pieces are regrouped instead of the items. */
  rawPayload?: unknown
  transcriptItems?: readonly TranscriptItem[]
  /** White space isn't counted. */
  maxCharsPerLine?: number
  workspacePath?: string
}

export type TranscriptSegmentResult =
  | {
      success: true
      signalId: string
      aborted?: never
      /** The input from which the new lines were made. */
      source: 'raw' | 'transcript'
      transcriptItems: TranscriptItem[]
    }
  /** The user or a newer request has stopped it. */
  | { success: true; signalId: string; aborted: true }

// Retrieval

/** A document of the library, or a file outside it. The latter has an empty `workspaceId` and an absolute `path`. */
export interface RetrievalFile extends DocumentPlace {
  fileId: string
  name?: string
  classify?: string
  parseData?: unknown
}

export interface RetrieveContextsRequest {
  query: string
  /** `agent.cancelChat` stops the request by this id. */
  signalId?: string
  files: RetrievalFile[]
  /** 8 by default. */
  topKPerFile?: number
  /** 3 by default. */
  maxChunksPerFile?: number
  /** 12 by default. */
  maxChunksTotal?: number
  /** From 0 to 1; 0.4 by default. */
  similarityThreshold?: number
  /** At least 300; 1800 by default. */
  chunkMaxChars?: number
  /** Unless this is false, documents that are searched for the first time are indexed first. */
  ensureEmbeddings?: boolean
  embeddingServiceId?: string
  embeddingModelId?: string
  rerankServiceId?: string
  rerankModelId?: string
  rerankTopN?: number
}

export interface RetrievalHit {
  fileId: string
  fileName: string
  text: string
  similarity?: number
  source?: string
  /** The position in the document, such as "page 3". */
  locator?: string
  /** Only hits that a reranker has rated have this score. */
  rerankScore?: number
}

interface EmbeddingChoice {
  serviceId: string
  modelId: string
  modelKey: string
}

export interface RetrievalResult {
  /** Best first. */
  hits: RetrievalHit[]
  grouped: { fileId: string; fileName: string; hits: RetrievalHit[] }[]
  stats: {
    queryLength: number
    fileCount: number
    hitCount: number
    groupedCount?: number
    topKPerFile?: number
    maxChunksPerFile?: number
    maxChunksTotal?: number
    similarityThreshold?: number
  }
  /** `embedding` and `rerank` are absent when there was nothing to search for, or nothing to search in. */
  embedding?: EmbeddingChoice
  rerank?:
    | { applied: false; error?: string }
    | { applied: true; serviceId: string; modelId: string; totalCandidates: number; topN: number }
}

export interface EmbeddingsOptions {
  serviceId?: string
  embeddingServiceId?: string
  modelId?: string
  embeddingModelId?: string
  signalId?: string
  chunkSize?: number
  chunkOverlap?: number
  batchSize?: number
}

export interface EmbeddingsResult {
  message: string
  /** The number of passages that this request has indexed. */
  vectorCount: number
  skippedFiles: OpenRecord[]
  embedding: EmbeddingChoice
}

export interface DocumentContext {
  fileId: string
  fileName: string
  text: string
  /** The length of the text before it was shortened. */
  fullLength: number
  truncated: boolean
  classify?: string
}
