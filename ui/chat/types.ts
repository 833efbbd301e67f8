// The records of chats, as the window works with them.
import type { ErrorReason } from '../../base/errors/coded-error'
import type { AgentTaskState, ChatMode, ChatToolCallRecord } from '../../bridge/ai'
import type { LibraryFileRecord, Time } from '../common/types'

export type { ChatMode }

/** Chats about the library as a whole, and those about one document. */
export type StoredChatScene = 'global_chat' | 'file_chat'

/** A document as chats need to know it. One of the library has a path and a workspace. */
export type ChatDocument = Pick<LibraryFileRecord, 'fileId'> &
  Partial<LibraryFileRecord> &
  Pick<ChatContextFile, 'isOnOtherComputer'>

export interface ConversationScope {
  scene: StoredChatScene
  /** Set for chats about a document. */
  file?: ChatDocument | null
}

export interface Conversation {
  chatId: string
  name: string
  /** Oldest first. Lists and messages are replaced, never changed in place. */
  chatMessages: readonly ChatMessage[]
  updateTime: Date
  /** Earlier versions stored here what was attached to the question that was being written. */
  contexts: readonly ChatContext[]
  fileId?: string
  /** The id by which an agent continues its session. */
  sdkSessionId?: string
  memory?: ChatMemory
}

/** A summary of a chat. */
export interface ChatMemory {
  topicKey: string
  topicLabel: string
  /** Best first. */
  keywords: string[]
  summary: string
  /** A summary of the older questions that are not in `entries`, or empty. */
  archiveSummary: string
  lastQuestion: string
  lastAnswer: string
  turnCount: number
  updatedAt: Date
  entries: MemoryEntry[]
}

/** A question with its answer. */
export interface MemoryEntry {
  id: string
  prompt: string
  response: string
  summary: string
  keywords: string[]
  timestamp?: Date
}

export interface ChatMessage {
  role: 'user' | 'assistant'
  content: string
  timestamp?: Date
  messageId: string
  // Of questions:
  contextFiles?: ChatContextFile[]
  contextItems?: ChatContextItem[]
  omissions?: Omission[]
  /** The user has asked about the whole text of the documents, so that single passages are not enough. */
  isAboutWholeText?: true
  /** What a ready-made question is about. It names the chat, because such questions all begin alike. */
  subject?: string
  /** The id of the question that was asked again with this one, because its answer is incomplete. */
  repeatedId?: string
  // Of answers:
  /** The answer was stored while more of it was expected. It stays so when the program or the service ends early. */
  isUnfinished?: true
  reasoning?: string
  taskSteps?: ChatTaskStep[]
  toolCalls?: ChatToolCall[]
}

/** A document that a question is about. One outside the library has no `workspaceId`, and its path is absolute. */
export interface ChatContextFile {
  fileId: string
  fileName: string
  classify?: string
  path?: string
  workspaceId?: string
  /** A file outside the library that was attached on another computer: it isn't read here. */
  isOnOtherComputer?: boolean
}

/** A document of which the model got less than the whole text. */
export type FileOmission = { fileId: string; fileName: string } & (
  | { kind: 'unreadable' | 'unreadableImage' }
  /** A picture is refused by a model that sees none, or for its size. */
  | { kind: 'refusedImage'; model?: string; isTooLarge?: true }
  /** `model` is set when that model refused more text than `limitChars`, which counts for all documents together. */
  | { kind: 'shortened'; sentChars: number; totalChars: number; model?: string; limitChars?: number }
  | { kind: 'passages'; sentChars: number }
)

/** Something that the model did not get with a question. */
export type Omission =
  | FileOmission
  /** The oldest messages of a chat that has outgrown the model. Older versions stored only their count. */
  | { kind: 'earlierMessages'; count: number; model?: string; firstSentId?: string }
  /** The question itself was too long for this model, which gets later ones without it. */
  | { kind: 'refusedQuestion'; model: string }
  | { kind: 'search'; reason?: ErrorReason }

/** A document or passage that is shown under a question. */
export type ChatContextItem =
  | ({ type: 'file'; id: string; title: string } & ChatContextFile)
  | { type: 'text'; id: string; title: string; classify: string; preview: string; text: string }

/** An attachment of the question that is being written: a document, a file from outside the library, or a passage. */
export type ChatContext = FileContext | TextContext

export type FileContext = ChatDocument & { parsed: true; id?: undefined; text?: undefined }

interface TextContext {
  id: string
  text: string
  name?: string
  /** Such as "link" for a passage of a web page. */
  classify?: string
  parsed: true
  fileId?: undefined
}

export interface ChatTaskStep {
  id: string
  kind?: AgentTaskState['kind']
  name: string
  summary?: string
  output?: string
  status: AgentTaskState['status']
  displayName?: string
  displaySummary?: string
  startedAt?: Date
  finishedAt?: Date
}

export interface ChatToolCall extends Omit<ChatToolCallRecord, 'status' | 'input'> {
  status: 'pending' | 'running' | 'completed' | 'error'
  input?: Record<string, unknown>
}

/** Dates of stored records are ISO texts. */
export const toDate = (time: Time | undefined | null): Date | undefined => {
  if (time == null) return undefined
  const date = new Date(time)
  return Number.isNaN(date.getTime()) ? undefined : date
}
