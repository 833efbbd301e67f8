import type { AgentTaskState, StreamChatRequest } from '../../../bridge/ai'
import type { AppWindow } from '../../platform'
import type { PermissionRequest } from '../policy'
import type { PromptBlock } from '../prompts/images'
import type { AgentProvider } from '../services/services'

export interface AgentSession {
  id: string
  title: string
  /** The library that the agent's tools work on. */
  workspace: string
  createdAt: string
  updatedAt: string
  /** The name under which the agent keeps its own record of the conversation. */
  sdkSessionId?: string
  messages: AgentMessage[]
}

export type AgentMessage = UserMessage | AssistantMessage

interface MessageBase {
  id: string
  content: string
  createdAt: string
}

interface UserMessage extends MessageBase {
  role: 'user'
}

export interface AssistantMessage extends MessageBase {
  role: 'assistant'
  reasoning: string
  isStreaming: boolean
  toolCalls: AgentToolCall[]
  interrupted?: true
  structuredOutput?: unknown
  tokenUsage?: TokenUsage
}

export interface AgentToolCall {
  id: string
  name: string
  input: unknown
  /** The pieces of the input's JSON so far. */
  inputBuffer: string
  status: 'pending' | 'running' | 'completed' | 'error'
  output?: string
  isError?: boolean
}

export interface TokenUsage {
  inputTokens: number
  outputTokens: number
  cacheReadInputTokens?: number
  cacheCreationInputTokens?: number
  cost?: number
  durationMs?: number
}

export interface AgentSendRequest {
  sessionId: string
  /** The key under which plugins report the progress of this turn's calls. */
  signalId?: string
  /** Interrupts the turn. */
  signal?: AbortSignal
  /** The window that is notified of files that tools create. */
  window: AppWindow
  prompt: string
  /** Sent instead of `prompt` when it has entries. */
  promptContent?: PromptBlock[]
  /** Paths outside the workspace that the user typed, and that tools may therefore use. */
  typedPaths?: readonly string[]
  /** Web addresses that tools may open. */
  typedAddresses?: readonly string[]
  /** Replaces the session's workspace. */
  workspace?: string
  permissionMode?: 'default' | 'bypassPermissions'
  provider: AgentProvider
  maxTurns?: number
  systemPrompt?: string
  /** The turn ends with the first result that fits, and the agent keeps no record of it. */
  outputFormat?: StreamChatRequest['outputFormat']
  /** No later turn resumes the session, so the agent keeps no record of it. */
  isTemporary?: true
}

export interface AgentAnswer {
  success: true
  message: AssistantMessage
  session: AgentSession
}

/** The changes to the assistant message of a turn. */
export type MessageEvent =
  | { type: 'message:delta' | 'message:thinking'; delta: string }
  | { type: 'message:tool-call'; toolCall: AgentToolCall }
  | { type: 'message:tool-result'; toolCallId: string; output: string; isError: boolean }
  | { type: 'message:tasks'; tasks: AgentTaskState[] }
  | { type: 'message:completed'; usage?: TokenUsage }
  | { type: 'message:error'; error: string }
  | { type: 'message:interrupted' }

export type AgentEvent =
  | { type: 'session:created' | 'session:updated'; session: AgentSession }
  | { type: 'session:deleted'; sessionId: string }
  | { type: 'message:started'; sessionId: string; message: AssistantMessage }
  | (MessageEvent & { sessionId: string; messageId: string })
  | { type: 'permission:request'; request: PermissionRequest }
