// The system's own programs do what a browser can't: dialogs, the clipboard, opening things, reading settings. Their
// arguments travel as a list and never pass a shell, so nothing in a path or a text is ever run.
import { spawn } from 'node:child_process'
import { accessSync, constants, statSync } from 'node:fs'
import { delimiter, join } from 'node:path'

export interface RunOptions {
  input?: string
  env?: NodeJS.ProcessEnv
  /** For programs that answer at once or not at all. */
  timeoutMs?: number
  /** For programs that leave a part of themselves running, which would keep their output open for ever. */
  ignoreOutput?: boolean
}

export interface ProgramResult {
  code: number
  output: string
  errors: string
}

export type Run = (program: string, args: string[], options?: RunOptions) => Promise<ProgramResult>

/** Waits for the program's end and fails only when it can't run or is killed: what an exit code means, the caller knows. */
export const run: Run = (program, args, { input = '', env, timeoutMs, ignoreOutput } = {}) =>
  new Promise((resolve, reject) => {
    const outlet = ignoreOutput ? 'ignore' : 'pipe'
    const child = spawn(program, args, {
      stdio: ['pipe', outlet, outlet],
      env: env ?? process.env,
      timeout: timeoutMs,
      windowsHide: true,
    })
    const output: Buffer[] = []
    const errors: Buffer[] = []
    child.stdout?.on('data', (bytes: Buffer) => output.push(bytes))
    child.stderr?.on('data', (bytes: Buffer) => errors.push(bytes))

    const endWithUs = () => child.kill() // a dialog must not outlive the application that it asks for
    process.once('exit', endWithUs)
    const settled = () => process.off('exit', endWithUs)

    child.on('error', (cause) => {
      settled()
      reject(new Error(`${program} can't be run: ${cause.message}`, { cause }))
    })
    child.on('close', (code, signal) => {
      settled()
      if (code === null) return reject(new Error(`${program} was ended by ${signal}`))
      resolve({ code, output: textOf(output), errors: textOf(errors).trim() })
    })

    child.stdin?.on('error', () => {}) // it ended without reading; its exit code says why
    child.stdin?.end(input)
  })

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

function textOf(chunks: Buffer[]): string {
  return Buffer.concat(chunks).toString('utf8')
}
