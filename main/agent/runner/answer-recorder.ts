/*
 * Applies parsed SDK events to one assistant message, which it changes in place, and emits an
 * event for the changes. Text and reasoning pass through one append step that decides on paragraph
 * breaks, while tool calls are looked up by id and filled in as their input and result arrive.
 * To-do items, subagents and addresses go to a task list that emits by itself. The sets of fields
 * carry state from one event to the next, so events must be handed over in the order in which they
 * came.
 */
import { parseJsonOrUndefined } from '../../../base/extract-json'
import type { AgentTaskState } from '../../../bridge/ai'
import type { ParsedSdkEvent, Source } from './sdk-messages'
import { TaskList } from './task-list'
import type { AgentToolCall, AssistantMessage, MessageEvent } from './types'

type TextField = 'content' | 'reasoning'

const DELTA_EVENT = { content: 'message:delta', reasoning: 'message:thinking' } as const

/** Writes what the agent reports into the assistant message of a turn, and announces each change. */
export class AnswerRecorder {
  /**
   * The callback reads `emit` only when a list changes, so it doesn't matter which of the two is
   * initialised first.
   */
  readonly #tasks = new TaskList((tasks) => this.emit({ type: 'message:tasks', tasks }))
  /** Fields that have been streamed. Whole messages only repeat their text, so it is skipped there. */
  readonly #streamedFields = new Set<TextField>()
  /** Fields whose next piece continues the current paragraph. */
  readonly #openFields = new Set<TextField>()

  constructor(
    private readonly message: AssistantMessage,
    private readonly emit: (event: MessageEvent) => void,
  ) {}

  get isBlank(): boolean {
    const { content, reasoning, toolCalls } = this.message
    return !content.trim() && !reasoning.trim() && toolCalls.length === 0
  }

  handleParsedEvent(event: ParsedSdkEvent): void {
    switch (event.kind) {
      case 'message-start':
        this.#openFields.clear()
        break
      case 'text-delta':
      case 'thinking-delta':
        this.#addText(event.kind === 'text-delta' ? 'content' : 'reasoning', event.delta, event.source)
        break
      case 'progress-summary':
        this.#appendProgressSummary(event.summary.trim())
        break
      case 'tool-call-start':
        this.#startToolCall(event.toolId, event.toolName, event.source)
        break
      case 'tool-input-delta':
        this.#addToolInput(event.toolId, event.delta)
        break
      case 'tool-result':
        this.#finishToolCall(event.toolId, event.output, event.isError)
        break
      case 'task-started':
      case 'task-progress':
        this.#tasks.updateSubagentTask(event.taskId, {
          name: event.description,
          summary: ('summary' in event && event.summary) || event.description,
          status: 'running',
        })
        break
      case 'task-completed':
        // Without a name, the list keeps the one it has, or takes the summary for a task it hasn't
        // seen. Both "failed" and "stopped" end as an error.
        this.#tasks.updateSubagentTask(event.taskId, {
          summary: event.summary,
          status: event.status === 'completed' ? 'completed' : 'error',
        })
        break
      case 'result':
        this.message.isStreaming = false
        // A result without structured output keeps the earlier value, whereas the usage is
        // overwritten even by undefined.
        this.message.structuredOutput = event.structuredOutput ?? this.message.structuredOutput
        this.message.tokenUsage = event.usage
        this.emit({ type: 'message:completed', usage: event.usage })
    }
  }

  /** The address is shown for the tools of subagents too, although their calls are not reported. */
  showAddress(address: string, status: AgentTaskState['status']) {
    this.#tasks.updateAddress(address, status)
  }

  #addText(field: TextField, piece: string, source: Source) {
    if (source === 'stream') {
      this.#streamedFields.add(field)
      this.#append(field, piece)
      // Must follow the append, which has to see whether the field was open before this piece.
      this.#openFields.add(field)
    } else if (!this.#streamedFields.has(field)) {
      this.#append(field, piece)
    }
  }

  #appendProgressSummary(summary: string) {
    // Also drops an empty summary, because every string ends with the empty one.
    if (this.message.reasoning.trimEnd().endsWith(summary)) return
    // Closing the field gives the summary a paragraph of its own, and the next streamed thought
    // starts another.
    this.#openFields.delete('reasoning')
    this.#append('reasoning', summary)
  }

  /**
   * Without a blank line between two messages, a heading or a code fence at the start of the second would not be
   * recognised.
   */
  #append(field: TextField, piece: string) {
    const text = this.message[field]
    // For example, "Done.\n" and the piece "# Next" in a closed field give the delta "\n# Next".
    // The break is part of the delta, so joined deltas equal the stored text.
    const needsBreak = !this.#openFields.has(field) && text.trim() !== '' && !text.endsWith('\n\n')
    const delta = needsBreak ? `${text.endsWith('\n') ? '\n' : '\n\n'}${piece}` : piece
    this.message[field] += delta
    this.emit({ type: DELTA_EVENT[field], delta })
  }

  #startToolCall(id: string, name: string, source: Source) {
    // A whole message that repeats a streamed call finds the entry here and leaves its status and
    // input as they are.
    const call = this.#findToolCall(id) ?? this.#addToolCall(id, source === 'stream' ? 'running' : 'pending')
    call.name = name
    this.emit({ type: 'message:tool-call', toolCall: { ...call } })
  }

  #addToolInput(id: string | undefined, piece: string) {
    // A piece without an id, or with an unknown one, goes to the latest call.
    const call = this.#findToolCall(id) ?? this.message.toolCalls.at(-1)
    if (!call) return
    call.inputBuffer += piece
    if (call.status === 'pending') call.status = 'running'
    // An input can be a whole document, and parsing it at every piece would take quadratic time.
    const input = piece.trimEnd().endsWith('}') ? parseJsonOrUndefined(call.inputBuffer) : undefined
    if (input === undefined) return
    call.input = input
    if (isTodoWriteTool(call)) this.#tasks.syncTodoTasks(input)
    this.emit({ type: 'message:tool-call', toolCall: { ...call } })
  }

  #finishToolCall(id: string, output: string, isError: boolean) {
    // A result whose call was never announced still gets an entry, named "unknown", so its output
    // is kept.
    const call = this.#findToolCall(id) ?? this.#addToolCall(id, 'running')
    Object.assign(call, { output, isError, status: isError ? 'error' : 'completed' })
    if (isTodoWriteTool(call)) this.#tasks.syncTodoTasks(output)
    this.emit({ type: 'message:tool-result', toolCallId: id, output, isError })
  }

  #findToolCall(id: string | undefined): AgentToolCall | undefined {
    return this.message.toolCalls.findLast((call) => call.id === id)
  }

  #addToolCall(id: string, status: AgentToolCall['status']): AgentToolCall {
    const call = { id, name: 'unknown', input: {}, inputBuffer: '', status }
    // The message holds the same object that is returned, so later changes by the callers reach
    // it.
    this.message.toolCalls.push(call)
    return call
  }
}

const isTodoWriteTool = ({ name }: AgentToolCall) => name.trim().toLowerCase() === 'todowrite'
