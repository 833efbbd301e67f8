// What the window and the host say to each other about AI services, questions and the documents behind them.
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
  /** What else a model was given with is kept. */
  [key: string]: unknown
}

/** A service as it is stored. */
export interface StoredAgentService {
  id: string
  name: string
  provider: string
  description: string
  apiKey: string
  needApiKey: boolean
  /** Speaks the OpenAI interface. */
  sdkBaseURL: string
  /** Speaks the Anthropic interface; agents need it. */
  agentBaseURL: string
  /** Empty: images are made at `sdkBaseURL`. */
  imageBaseURL: string
  chatStrategy: string
  imageStrategy: string
  models: AgentServiceModel[]
  /** Added by the user: only such a service can be deleted. */
  custom: boolean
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

/** A service as it is listed. */
export type AgentService = StoredAgentService & ServiceAvailability

/** What the user enters; the host completes it. */
export type AgentServiceInput = Partial<Omit<StoredAgentService, 'models'>> & {
  models?: (Partial<AgentServiceModel> & Pick<AgentServiceModel, 'id'>)[]
}

// Presets

/** The author of presets that the user has written or edited. Those of others may be replaced by newer ones. */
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
  /** Of curated presets: a newer one takes the place of an older one that the user has not changed. */
  version?: string
  /** Of curated presets: their texts in other languages of the interface, by its code. */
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
}

/** The documents and passages that go with a question. A missing list counts as empty. */
export interface ContextPayload {
  instruction?: string
  fileIndex?: { fileId: string; fileName: string }[]
  retrievalChunks?: Pick<RetrievalHit, 'fileId' | 'fileName' | 'text' | 'similarity' | 'locator'>[]
  fileContexts?: { fileId: string; fileName: string; content: string }[]
  textContexts?: string[]
  /** Anything else is written as its name and JSON. */
  [field: string]: unknown
}

export interface StreamChatRequest {
  /** The first usable service without it. */
  serviceId?: string
  /** The service's first chat model without it. */
  modelId?: string
  /** Oldest first. */
  messages: ChatRequestMessage[]
  /** The user has just typed the last message. Paths in a stored question give the agent no access. */
  isTyped?: boolean
  system?: string
  temperature?: number
  /** Names the request in pushes, as `chatId`, and in `agent.cancelChat`. A newer request of that name ends this one. */
  signalId?: string
  scene?: ChatScene
  workspacePath?: string
  contextPayload?: ContextPayload
  contextMode?: 'append-to-last-user' | 'append-as-system'
  contextAlreadyInjected?: boolean
  contextMaxChars?: number
  /** An agent answers without it. */
  mode?: ChatMode
  sdkSessionId?: string
  outputFormat?: { type: 'json_schema'; schema: OpenRecord }
}

/** The `code` of a failure in which the model answered, but not in the form that was asked for. */
export const UNUSABLE_ANSWER = 'unusable-answer'

export interface StreamChatResult {
  success: true
  /** The user stopped it, or a newer request did; the text is what had come until then. */
  aborted?: true
  text: string
  /** The same as `text`. */
  message: string
  signalId: string
  mode: ChatMode
  scene: ChatScene
  // From agents:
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
  /** The name of an "address" is the web address that a tool opens. */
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

/** On the general notification stream, while a question is being answered. */
export interface ChatNotifications {
  /** `message` is the new piece, `fullMessage` all text so far. A plugin's chat has `from` instead of a scene. */
  'chat:progress': Partial<ChatPush> & { chatId: string; message: string; fullMessage: string; from?: string }
  'chat:thinking': ChatPush & { delta: string; fullReasoning: string }
  /** `tasks` is the whole list as it stands. */
  'chat:task-state': ChatPush & { sessionId: string; tasks: AgentTaskState[] }
}

// Transcripts

/** Asks a model to regroup a transcript into readable lines. */
export interface TranscriptSegmentRequest {
  /** The first usable service without it. */
  serviceId?: string
  /** The service's first chat model without it. */
  modelId?: string
  /** Names the request in `chat:progress`, as `chatId`, and in `agent.cancelChat`. */
  signalId?: string
  /** What the recognition plugin first wrote. Its finer pieces are regrouped instead of the items. */
  rawPayload?: unknown
  transcriptItems?: readonly TranscriptItem[]
  /** Counted without white space. */
  maxCharsPerLine?: number
  workspacePath?: string
}

export type TranscriptSegmentResult =
  | {
      success: true
      signalId: string
      aborted?: never
      /** What the new lines were made of. */
      source: 'raw' | 'transcript'
      transcriptItems: TranscriptItem[]
    }
  /** The user stopped it, or a newer request did. */
  | { success: true; signalId: string; aborted: true }

// Retrieval

/** A document of the library, or a file outside of it, which has an empty `workspaceId` and an absolute `path`. */
export interface RetrievalFile extends DocumentPlace {
  fileId: string
  name?: string
  classify?: string
  parseData?: unknown
}

export interface RetrieveContextsRequest {
  query: string
  /** By which `agent.cancelChat` stops it. */
  signalId?: string
  files: RetrievalFile[]
  /** 8 without it. */
  topKPerFile?: number
  /** 3 without it. */
  maxChunksPerFile?: number
  /** 12 without it. */
  maxChunksTotal?: number
  /** From 0 to 1; 0.4 without it. */
  similarityThreshold?: number
  /** 1800 without it; at least 300. */
  chunkMaxChars?: number
  /** Documents that were never searched are made searchable first, unless it is false. */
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
  /** Where in the document, such as "page 3". */
  locator?: string
  /** Only of hits that a reranker has judged. */
  rerankScore?: number
}

export interface EmbeddingChoice {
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
  /** Absent when there was nothing to search for or in; so is `rerank`. */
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
  /** Of the passages that this request has stored. */
  vectorCount: number
  skippedFiles: OpenRecord[]
  embedding: EmbeddingChoice
}

export interface DocumentContext {
  fileId: string
  fileName: string
  text: string
  /** Of the whole text, before it was shortened. */
  fullLength: number
  truncated: boolean
  classify?: string
}
