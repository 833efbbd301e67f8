// Runs the system's own programs for what a browser can't do: dialogs, the clipboard, opening things, reading settings.
// Their arguments are passed as a list and not through a shell, so nothing in a path or a text is run.

import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { accessSync, constants, statSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { runProcess } from './child-process'

interface RunOptions {
  input?: string
  env?: NodeJS.ProcessEnv
  /** For programs that answer at once or not at all. */
  timeoutMs?: number
  /** For programs that leave a process running, which would keep their output open. */
  ignoreOutput?: boolean
}

export interface ProgramResult {
  code: number
  output: string
  errors: string
}

export type Run = (program: string, args: string[], options?: RunOptions) => Promise<ProgramResult>

/**
 * Resolves when the program has ended. Throws only if it can't run or is killed, so the caller checks the exit code.
 */
export const run: Run = async (program, args, { input = '', env, timeoutMs, ignoreOutput } = {}) => {
  const timeout = timeoutMs === undefined ? undefined : AbortSignal.timeout(timeoutMs)
  const start = ignoreOutput ? runUntracked : runProcess
  const { code, signal, stdout, stderr } = await start(program, args, { input, env, signal: timeout }).catch(
    (cause: Error) => {
      const reason = timeout?.aborted ? 'was ended by its timeout' : `can't be run: ${cause.message}`
      throw new Error(`${program} ${reason}`, { cause })
    },
  )
  if (code === null) throw new Error(`${program} was ended by ${signal}`)
  return { code, output: String(stdout), errors: stderr }
}

/** Doesn't end what the program leaves running. A clipboard, for instance, keeps its text only while its owner runs. */
const runUntracked: typeof runProcess = async (program, args, { input, ...options } = {}) => {
  const child = spawn(program, args, { ...options, stdio: ['pipe', 'ignore', 'ignore'], windowsHide: true })
  child.stdin.on('error', () => {}).end(input) // The program ended without reading its input; its exit code says why.
  const [code, signal] = await once(child, 'close')
  return { code, signal, stdout: Buffer.alloc(0), stderr: '' }
}

export function isInstalled(program: string): boolean {
  return (process.env.PATH ?? '').split(delimiter).some((folder) => isProgram(join(folder, program)))
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return statSync(path).isFile()
  } catch {
    return false
  }
}
