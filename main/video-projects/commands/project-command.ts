// Checks a project, or renders its video.
import { rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { messageOf } from '../../../base/values'
import type {
  ProjectCommand,
  ProjectCommandRequest,
  ProjectCommandResult,
} from '../../../bridge/video-projects'
import { ensureFolder, pathExists } from '../../host'
import { requireProject } from '../projects/project-folder'
import { runHyperframesSteps } from '../runtime/cli-run'
import type { ProcessEnd } from '../runtime/tool-process'
import { CommandTask } from './command-task'

/**
 * A tool that exits with another code than 0 is still a result here. runHyperframesCommand turns
 * it into an error.
 */
type RunCommand = (task: CommandTask, project: string) => Promise<ProcessEnd>

/**
 * The keys are also the list of commands that are accepted.
 */
const commands: Record<ProjectCommand, RunCommand> = {
  check: (task, project) =>
    runHyperframesSteps(task, [{ name: 'lint' }, { name: 'validate' }, { name: 'inspect' }], project),
  render,
}

export async function runHyperframesCommand({
  projectPath,
  command,
}: ProjectCommandRequest): Promise<ProjectCommandResult> {
  // Looks at own keys only, so that an inherited name such as 'toString' is refused as well.
  if (!Object.hasOwn(commands, command)) throw new Error('Unsupported Hyperframes command')
  const project = await requireProject(projectPath)
  // The id joins command and project, so the same command can't run twice on a project, while a
  // check and a render can overlap.
  return CommandTask.run(commandTaskId(command, project), command, async (task) => {
    // Errors are reported inside the task, while its id is still registered, and then thrown to
    // the caller as well.
    const end = await commands[command](task, project).catch((error) => {
      task.emit({ type: 'error', message: messageOf(error) || 'Hyperframes command failed' })
      throw error
    })
    // A process that a signal ended has no code, and null counts as a failure too.
    if (end.code !== 0) {
      const message = describeFailure(command, end)
      task.emit({ type: 'error', ...end, message })
      throw new Error(message)
    }
    // A check also returns the video, if an earlier render left one.
    const video = outputPathOf(project)
    const outputPath = (await pathExists(video)) ? { outputPath: video } : {}
    task.emit({ type: 'complete', ...end, ...outputPath })
    return { taskId: task.id, ...outputPath }
  })
}

const commandTaskId = (command: ProjectCommand, project: string) => `${command}:${project}`

const outputPathOf = (project: string) => join(project, 'output.mp4')

/**
 * Without a code but with a signal it reads "Hyperframes render failed with code unknown
 * (SIGTERM)".
 */
const describeFailure = (command: ProjectCommand, { code, signal }: ProcessEnd) =>
  `Hyperframes ${command} failed with code ${code ?? 'unknown'}${signal ? ` (${signal})` : ''}`

/** The earlier video stays until the new one is complete. */
async function render(task: CommandTask, project: string): Promise<ProcessEnd> {
  const folder = join(project, '.render') // The tool leaves its frames beside the video.
  const video = join(folder, 'output.mp4')
  await rm(folder, { recursive: true, force: true }) // An earlier host can have been killed while it rendered.
  await ensureFolder(folder)
  try {
    const step = { name: 'render', options: ['--output', video] }
    const end = await runHyperframesSteps(task, [step], project)
    // The earlier video hasn't been touched yet, and the folder is still removed below.
    if (end.code !== 0) return end
    if (!(await pathExists(video))) throw new Error('Hyperframes render wrote no video')
    // The folder lies within the project, so this is a move on the same disk that replaces the
    // earlier video in one step.
    await rename(video, outputPathOf(project))
    return end
  } finally {
    // Retries, because files can still be in use shortly after the tool has ended.
    await rm(folder, { recursive: true, force: true, maxRetries: 3 })
  }
}
