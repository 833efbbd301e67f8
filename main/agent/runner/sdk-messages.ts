// Reduces the messages of the SDK to the few events that a turn needs. Malformed messages are ignored.
import { isRecord } from '../../../base/values'
import { errorOfFailedResult } from './failures'
import type { TokenUsage } from './types'

/** The agent streams an answer, and then sends it once more as a whole message. */
export type Source = 'stream' | 'message'

/**
 * A `source` is carried by the kinds that can arrive twice, streamed and whole, so that a consumer
 * can skip the repeat.
 */
export type ParsedSdkEvent =
  | { kind: 'session-id'; sessionId: string }
  | { kind: 'message-start' }
  | { kind: 'text-delta' | 'thinking-delta'; delta: string; source: Source }
  | { kind: 'tool-call-start'; toolId: string; toolName: string; source: Source }
  | { kind: 'tool-input-delta'; toolId?: string; delta: string }
  | { kind: 'tool-result'; toolId: string; output: string; isError: boolean }
  | { kind: 'task-started'; taskId: string; description: string }
  | { kind: 'task-progress'; taskId: string; description: string; summary?: string }
  | { kind: 'task-completed'; taskId: string; status: string; summary: string }
  | { kind: 'progress-summary'; summary: string }
  | { kind: 'result'; usage?: TokenUsage; structuredOutput?: unknown }
  | { kind: 'failure'; error: Error }

type Fields = Record<string, unknown>

/**
 * Returns a list because one message may hold several blocks, or nothing of use. The session id
 * comes first, so a consumer knows the session before it handles the content or a failure.
 */
export function parseSdkMessage(message: unknown): ParsedSdkEvent[] {
  if (!isRecord(message)) return []
  const sessionId = stringOf(message.session_id)
  const events = parseByType(message)
  return sessionId ? [{ kind: 'session-id', sessionId }, ...events] : events
}

function parseByType(message: Fields): ParsedSdkEvent[] {
  switch (message.type) {
    case 'stream_event':
      return parseStreamEvent(fieldsOf(message.event))
    case 'assistant':
      // The SDK reports a service's error as an answer, and repeats it in the failed result that follows.
      return message.error ? [] : blocksOf(message).flatMap(parseAssistantBlock)
    case 'user':
      return blocksOf(message).flatMap(parseToolResult)
    case 'system':
      return parseTaskNotice(message)
    case 'tool_use_summary':
      return progressSummaries(stringOf(message.summary))
    case 'result':
      return [parseResult(message)]
    default:
      return []
  }
}

function parseStreamEvent(event: Fields): ParsedSdkEvent[] {
  if (event.type === 'message_start') return [{ kind: 'message-start' }]
  // The start of a text or thinking block gives no event here, since only "tool_use" blocks pass;
  // their text follows in deltas.
  if (event.type === 'content_block_start') return parseToolUse(fieldsOf(event.content_block), 'stream')
  if (event.type !== 'content_block_delta') return []
  const delta = fieldsOf(event.delta)
  if (delta.type === 'text_delta') return textEvent('text-delta', delta.text, 'stream')
  if (delta.type === 'thinking_delta') return textEvent('thinking-delta', delta.thinking, 'stream')
  // False for other kinds of delta and undefined for an empty piece; neither gives an event.
  const json = delta.type === 'input_json_delta' && stringOf(delta.partial_json)
  // The id is taken from the first place that has one. If none does, the event still goes out, and
  // `AnswerRecorder` adds the piece to the latest call.
  const toolId = stringOf(delta.tool_use_id) ?? stringOf(event.tool_use_id) ?? stringOf(event.id)
  return json ? [{ kind: 'tool-input-delta', toolId, delta: json }] : []
}

function parseAssistantBlock(block: Fields): ParsedSdkEvent[] {
  if (block.type === 'text') return textEvent('text-delta', block.text, 'message')
  if (block.type === 'thinking') return textEvent('thinking-delta', block.thinking, 'message')
  return parseToolUse(block, 'message')
}

/**
 * Missing, empty or non-string text gives no event, so consumers never get an empty delta.
 */
function textEvent(kind: 'text-delta' | 'thinking-delta', text: unknown, source: Source): ParsedSdkEvent[] {
  const delta = stringOf(text)
  return delta ? [{ kind, delta, source }] : []
}

function parseToolUse(block: Fields, source: Source): ParsedSdkEvent[] {
  const toolId = stringOf(block.id)
  const toolName = stringOf(block.name)
  // Both are required, because the id links input and result to the call.
  if (block.type !== 'tool_use' || !toolId || !toolName) return []
  return [{ kind: 'tool-call-start', toolId, toolName, source }]
}

function parseToolResult({ type, tool_use_id, content = '', is_error }: Fields): ParsedSdkEvent[] {
  const toolId = stringOf(tool_use_id)
  if (type !== 'tool_result' || !toolId) return []
  // Content that isn't a string, such as a list of blocks, becomes indented JSON. The default of
  // an empty string covers only a missing field.
  const output = typeof content === 'string' ? content : JSON.stringify(content, null, 2)
  return [{ kind: 'tool-result', toolId, output, isError: Boolean(is_error) }]
}

/**
 * Turns a notice about a subagent into a task event, and repeats its wording as progress
 * summaries, which `AnswerRecorder` writes into the reasoning. A notice without a task id or the
 * text it needs is ignored.
 */
function parseTaskNotice(notice: Fields): ParsedSdkEvent[] {
  const taskId = stringOf(notice.task_id)
  const description = stringOf(notice.description)
  const summary = stringOf(notice.summary)
  // A missing status becomes the string "undefined", which matches none of the accepted values
  // below.
  const status = String(notice.status)
  if (!taskId) return []
  if (notice.subtype === 'task_started' && description) {
    return [{ kind: 'task-started', taskId, description }, ...progressSummaries(description)]
  }
  if (notice.subtype === 'task_progress' && description) {
    // The description goes before the summary. If the reasoning already ends with "Reading files",
    // a notice with that description and the summary "Found 3" adds only "Found 3".
    return [
      { kind: 'task-progress', taskId, description, summary },
      ...progressSummaries(description, summary),
    ]
  }
  // A notification with another status, or without a summary, leaves the task as it was last
  // reported.
  if (
    notice.subtype === 'task_notification' &&
    summary &&
    ['completed', 'failed', 'stopped'].includes(status)
  ) {
    return [{ kind: 'task-completed', taskId, status, summary }, ...progressSummaries(summary)]
  }
  return []
}

/**
 * Skips missing and empty texts, so callers can pass optional fields unchecked.
 */
const progressSummaries = (...summaries: (string | undefined)[]): ParsedSdkEvent[] =>
  summaries.flatMap((summary) => (summary ? [{ kind: 'progress-summary', summary }] : []))

function parseResult(result: Fields): ParsedSdkEvent {
  // Either sign is enough: the subtype "error_max_turns" counts as a failure even when `is_error`
  // isn't set.
  if (result.is_error || String(result.subtype).startsWith('error')) {
    return { kind: 'failure', error: errorOfFailedResult(result) }
  }
  return { kind: 'result', usage: usageOf(result), structuredOutput: result.structured_output }
}

/**
 * Without a usage record, cost and duration are left out as well.
 */
function usageOf({ usage, total_cost_usd, duration_ms }: Fields): TokenUsage | undefined {
  if (!isRecord(usage)) return undefined
  // Input and output tokens fall back to 0, while the other figures stay undefined, which keeps
  // "not reported" apart from a real 0.
  return {
    inputTokens: numberOf(usage.input_tokens) ?? 0,
    outputTokens: numberOf(usage.output_tokens) ?? 0,
    cacheReadInputTokens: numberOf(usage.cache_read_input_tokens),
    cacheCreationInputTokens: numberOf(usage.cache_creation_input_tokens),
    cost: numberOf(total_cost_usd),
    durationMs: numberOf(duration_ms),
  }
}

/**
 * Gives an empty list when the message or its content is missing, or when the content is a plain
 * string. Entries that aren't records are dropped, so the block parsers can read fields without a
 * check.
 */
function blocksOf({ message }: Fields): Fields[] {
  const { content } = fieldsOf(message)
  return Array.isArray(content) ? content.filter(isRecord) : []
}

/**
 * Lets callers read a nested field without first checking that its parent exists.
 */
const fieldsOf = (value: unknown): Fields => (isRecord(value) ? value : {})

/** The text is not trimmed, because a streamed piece may be a single blank. */
const stringOf = (value: unknown) => (typeof value === 'string' && value ? value : undefined)

/**
 * Keeps 0, but turns a number written as a string into undefined.
 */
const numberOf = (value: unknown) => (typeof value === 'number' ? value : undefined)
