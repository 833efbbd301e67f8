// A running project command. It keeps its id until its last event, so that it can't be started twice, and can be
// cancelled until its end.
import type { HyperframesTaskEvent, ProjectCommand } from '../../../bridge/video-projects'
import { push } from '../../host'
import { hyperframesWindow } from '../desktop'
import type { ProcessEnd, ToolProcess } from '../runtime/tool-process'

const runningTasks = new Map<string, CommandTask>()

/** An event without the fields that the task adds. */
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

  /** Resolves when the process has ended. `cancel` stops it. */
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

/** Returns false when no command with this id is running. */
export function cancelHyperframesTask(taskId: string): boolean {
  const task = runningTasks.get(taskId)
  task?.cancel()
  return task !== undefined
}

/** The command also goes on when no window can show its events. */
function emitHyperframesTaskEvent(event: HyperframesTaskEvent) {
  try {
    push(hyperframesWindow(), 'hyperframes-task-event', event)
  } catch {
    // The window is closed.
  }
}
