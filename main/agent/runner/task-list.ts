import { parseJsonOrUndefined } from '../../../base/extract-json'
import { isRecord, textOf } from '../../../base/values'
import type { AgentTaskState } from '../../../bridge/ai'

const TASK_STATUS = { pending: 'pending', in_progress: 'running', completed: 'completed' } as const

/** The fields that may hold the to-do list in the tool's input or result, the most recent state first. */
const LIST_FIELDS = ['todos', 'newTodos', 'oldTodos', 'result', 'content', 'data']

export interface TodoItem {
  content: string
  status: keyof typeof TASK_STATUS
  activeForm?: string
}

/** Collects the agent's to-do items, its subagents, and the web addresses that it opens during one turn. */
export class TaskList {
  #todos: AgentTaskState[] = []
  readonly #subagents = new Map<string, AgentTaskState>()
  readonly #addresses = new Map<string, AgentTaskState>()
  #lastSnapshot = ''

  /** `onChange` gets the whole list, and is only called when the list has changed. */
  constructor(private readonly onChange: (tasks: AgentTaskState[]) => void) {}

  syncTodoTasks(payload: unknown) {
    const items = parseTodoItems(payload)
    if (items.length === 0) return
    this.#todos = items.map(({ content, status, activeForm }, index) => ({
      id: `todo:${index}`,
      kind: 'todo',
      name: content,
      summary: activeForm,
      status: TASK_STATUS[status],
    }))
    this.#emitTaskSnapshot()
  }

  /** Later updates don't change the name of a task. */
  updateSubagentTask(
    taskId: string,
    update: { name?: string; summary: string; status: AgentTaskState['status'] },
  ) {
    const { summary, status } = update
    const name = this.#subagents.get(taskId)?.name || textOf(update.name) || summary.trim()
    this.#subagents.set(taskId, { id: `subagent:${taskId}`, kind: 'subagent', name, summary, status })
    this.#emitTaskSnapshot()
  }

  updateAddress(address: string, status: AgentTaskState['status']) {
    this.#addresses.set(address, { id: `address:${address}`, kind: 'address', name: address, status })
    this.#emitTaskSnapshot()
  }

  #emitTaskSnapshot() {
    const tasks = [...this.#todos, ...this.#subagents.values(), ...this.#addresses.values()]
    const snapshot = JSON.stringify(tasks)
    if (snapshot === this.#lastSnapshot) return
    this.#lastSnapshot = snapshot
    this.onChange(tasks)
  }
}

export function parseTodoItems(payload: unknown): TodoItem[] {
  if (typeof payload === 'string') return parseTodoItems(parseJsonOrUndefined(payload))
  if (isRecord(payload)) return firstItemsOf(LIST_FIELDS.map((field) => payload[field]))
  if (!Array.isArray(payload)) return []
  const items = payload.flatMap(toTodoItem)
  return items.length > 0 ? items : firstItemsOf(payload)
}

const firstItemsOf = (candidates: unknown[]): TodoItem[] =>
  candidates.map(parseTodoItems).find((items) => items.length > 0) ?? []

function toTodoItem(value: unknown): TodoItem[] {
  if (!isRecord(value)) return []
  const content = textOf(value.content)
  const status = textOf(value.status)
  if (!content || !isTodoStatus(status)) return []
  return [{ content, status, activeForm: textOf(value.activeForm) || undefined }]
}

const isTodoStatus = (status: string): status is TodoItem['status'] => Object.hasOwn(TASK_STATUS, status)
