import { join } from 'node:path'
import type { Job } from '../jobs'
import { programFailure } from '../programs'
import { Channel, type Operations } from './channel'

const MAX_STDERR_CHARS = 4000

/** The build makes a child load its libraries from the folder that contains this one. */
const ANCHOR_LIBRARY = 'pdfjs-host'

export interface Child<Served extends Operations> {
  /** An argument can be a function. The child gets an asynchronous function that calls it on this side. */
  call<Name extends keyof Served & string>(
    name: Name,
    ...args: Parameters<Served[Name]>
  ): Promise<Awaited<ReturnType<Served[Name]>>>
  /** Resolves when the process has ended for any reason. */
  ended: Promise<void>
}

/**
 * Starts the engine's `NAME.child.ts`, for work that would block the host. The process ends when the signal aborts, which is
 * usually the job's signal. `onLog` receives what the child's libraries write to the standard error.
 */
export function startChild<Served extends Operations>(
  { context, signal }: Pick<Job, 'context' | 'signal'>,
  name: string,
  onLog?: (text: string) => void,
): Child<Served> {
  const script = join(__dirname, `${name}.child.js`)
  const anchor = join(context.resolveLibrary(ANCHOR_LIBRARY), 'package.json')
  const child = context.startProcess(process.execPath, [script, anchor], { signal })
  const channel = new Channel(child.stdout, child.stdin)
  let stderr = ''
  child.stderr.setEncoding('utf8').on('data', (text: string) => {
    stderr = (stderr + text).slice(-MAX_STDERR_CHARS)
    onLog?.(text)
  })
  child.on('error', (error) => channel.close(error))
  const ended = new Promise<void>((resolve) => {
    child.on('close', (code, signal) => {
      channel.close(programFailure(name, { code, signal, stderr }))
      resolve()
    })
  })
  return { call: (operation, ...args) => channel.call(operation, args) as Promise<never>, ended }
}
