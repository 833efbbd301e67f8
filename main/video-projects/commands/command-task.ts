// A project command that runs. It holds its id until its last event, so that nobody starts it twice or loses its cancel.
import type { HyperframesTaskEvent, ProjectCommand } from '../../../bridge/video-projects'
import { push } from '../../host'
import { hyperframesWindow } from '../desktop'
import type { ProcessEnd, ToolProcess } from '../runtime/tool-process'

const runningTasks = new Map<string, CommandTask>()

/** `taskId` and `command` are the task's own. */
type TaskReport<Event = Exclude<HyperframesTaskEvent, { type: 'canceled' }>> = Event extends unknown
  ? Omit<Event, 'taskId' | 'command'>
  : never

export class CommandTask {
  isCanceled = false
  #process: ToolProcess | undefined

  private constructor(
    readonly id: string,
    readonly command: ProjectCommand,
  ) {}

  static async run<Result>(
    id: string,
    command: ProjectCommand,
    work: (task: CommandTask) => Promise<Result>,
  ): Promise<Result> {
    if (runningTasks.has(id)) throw new Error('This command is already running')
    const task = new CommandTask(id, command)
    runningTasks.set(id, task)
    try {
      return await work(task)
    } finally {
      runningTasks.delete(id)
    }
  }

  emit(report: TaskReport) {
    emitHyperframesTaskEvent({ ...report, taskId: this.id, command: this.command } as HyperframesTaskEvent)
  }

  /** Resolves when the process has ended. A cancel ends it. */
  follow(process: ToolProcess): Promise<ProcessEnd> {
    this.#process = process
    if (this.isCanceled) process.stop()
    return process.ended
  }

  cancel() {
    if (this.isCanceled) return
    this.isCanceled = true
    this.#process?.stop()
    emitHyperframesTaskEvent({ type: 'canceled', taskId: this.id, message: 'Task canceled' })
  }
}

/** False when no command runs under this id. */
export function cancelHyperframesTask(taskId: string): boolean {
  const task = runningTasks.get(taskId)
  task?.cancel()
  return task !== undefined
}

/** The command goes on without a window to tell. */
function emitHyperframesTaskEvent(event: HyperframesTaskEvent) {
  try {
    push(hyperframesWindow(), 'hyperframes-task-event', event)
  } catch {
    // The window is closed.
  }
}
