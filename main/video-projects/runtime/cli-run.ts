// Runs the video tool to its end: one process, or several in order for a task.
import type { CommandTask } from '../commands/command-task'
import { findVideoTool, type ProcessEnd, ToolProcess } from './tool-process'

interface CliRunRequest {
  args: readonly string[]
  cwd: string
  /** Gets the output while the process runs. Cancelling the task ends the process. */
  task?: CommandTask
  timeoutMs?: number
}

export interface CliRunResult extends ProcessEnd {
  stdout: string
  stderr: string
}

/** Throws only when the process can't be started, so the caller has to check the exit code. */
export async function runHyperframesCli({
  args,
  cwd,
  task,
  timeoutMs = 0,
}: CliRunRequest): Promise<CliRunResult> {
  const output = { stdout: '', stderr: '' }
  const process = new ToolProcess(await findVideoTool(), args, { cwd }, (message, stream) => {
    output[stream] += message
    task?.emit({ type: 'log', stream, message })
  })
  const timer = timeoutMs > 0 ? setTimeout(() => process.stop(), timeoutMs) : undefined
  try {
    const end = await (task ? task.follow(process) : process.ended)
    return { ...output, ...end }
  } finally {
    clearTimeout(timer)
  }
}

interface Step {
  /** The tool's command. The task's events show it without the options. */
  name: string
  options?: readonly string[]
}

/** Stops after the first step that doesn't exit with 0. The output only goes to the task's events. */
export async function runHyperframesSteps(
  task: CommandTask,
  steps: readonly Step[],
  cwd: string,
): Promise<ProcessEnd> {
  await findVideoTool() // A run that can't start has no "start" event.
  task.emit({ type: 'start', message: steps.map(({ name }) => `hyperframes ${name}`).join(' && ') })
  for (const { name, options = [] } of steps) {
    if (task.isCanceled) break
    task.emit({ type: 'log', stream: 'stdout', message: `\n$ hyperframes ${name}\n` })
    const { code, signal } = await runHyperframesCli({ args: [name, ...options], cwd, task })
    if (code !== 0) return { code, signal }
  }
  return task.isCanceled ? { code: null, signal: 'SIGTERM' } : { code: 0, signal: null }
}
