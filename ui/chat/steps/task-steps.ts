// Converts an agent's reports about its tasks and tool calls to the records that are stored with an answer.
import { isRecord, textOf } from '../../../base/values'
import type { ChatTaskStep, ChatToolCall } from '../types'

const STEP_KINDS = ['todo', 'subagent', 'address'] as const
const STEP_STATES: unknown[] = ['pending', 'running', 'completed', 'error']
const CALL_STATES: unknown[] = ['completed', 'error', 'running']

/** Tasks without a name or in an unknown state are left out. */
export function normalizeOfficialTaskSteps(tasks: unknown): ChatTaskStep[] {
  if (!Array.isArray(tasks)) return []
  return tasks.flatMap((task, index) => {
    const name = textOf(task?.name)
    if (!name || !STEP_STATES.includes(task.status)) return []
    const summary = textOf(task.summary) || undefined
    return {
      id: textOf(task.id) || `official-task-${index}`,
      kind: STEP_KINDS.find((kind) => kind === task.kind),
      name,
      summary,
      output: summary,
      status: task.status as ChatTaskStep['status'],
    }
  })
}

/** Keeps all steps while a request runs. One that the agent no longer reports counts as completed. */
export function mergeOfficialTaskSteps(steps: ChatTaskStep[], snapshot: ChatTaskStep[]): ChatTaskStep[] {
  const reported = new Map(snapshot.map((step) => [step.id, step]))
  const seen = new Set(steps.map(({ id }) => id))
  return [
    ...steps.map((step) => ({ ...step, ...(reported.get(step.id) ?? ended(step)) })),
    ...snapshot.filter(({ id }) => !seen.has(id)),
  ]
}

const ended = ({ status }: ChatTaskStep) => ({ status: status === 'error' ? status : ('completed' as const) })

/** Returns undefined when there are none, so that an answer keeps its earlier calls. */
export function normalizeToolCallsForChatMessage(calls: unknown): ChatToolCall[] | undefined {
  if (!Array.isArray(calls)) return undefined
  const known = calls.flatMap((call, index): ChatToolCall[] => {
    const name = textOf(call?.name)
    if (!name) return []
    return [
      {
        id: textOf(call.id) || `tool-call-${index}`,
        name,
        status: CALL_STATES.includes(call.status) ? call.status : 'pending',
        input: isRecord(call.input) ? call.input : undefined,
        output: textOf(call.output) || undefined,
        isError: Boolean(call.isError),
      },
    ]
  })
  return known.length ? known : undefined
}
