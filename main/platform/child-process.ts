// Starts outside programs so that none of them, nor anything that they start, outlives its job or the host.
import { type ChildProcessByStdio, type ChildProcessWithoutNullStreams, spawn } from 'node:child_process'
import { once } from 'node:events'
import type { Socket } from 'node:net'
import { basename } from 'node:path'
import type { Writable } from 'node:stream'
import { buffer } from 'node:stream/consumers'
import type { ProcessOptions, ProcessResult } from '../../base/plugin/host-tools'

export type { ProcessOptions, ProcessResult }

const MAX_STDERR_CHARS = 4000

/**
 * A killed host runs no cleanup, so a shell does it: each line of its input lists the running groups, and when the
 * input closes it kills those of the last line. Windows needs none, since Node.js puts its children into a job object
 * there.
 */
const WATCHDOG_SCRIPT =
  'while read -r line; do groups=$line; done; for group in $groups; do kill -s KILL -- "-$group"; done'

const hasProcessGroups = process.platform !== 'win32'
const runningGroups = new Set<number>()
let watchdog: ChildProcessByStdio<Writable, null, null> | undefined

process.once('exit', () => {
  for (const pid of runningGroups) killGroup(pid)
})

/**
 * The arguments never pass a shell. The program's whole group is killed on abort, when it exits and when the host ends.
 */
export function startProcess(
  program: string,
  args: readonly string[],
  { signal, cwd, env }: ProcessOptions = {},
): ChildProcessWithoutNullStreams {
  signal?.throwIfAborted()
  const child = spawn(program, args, { cwd, env, detached: hasProcessGroups, windowsHide: true })
  child.stdin.on('error', () => {}) // The program ended without reading its input; its exit code says why.
  const { pid } = child
  if (pid === undefined) return child // The "error" event follows.

  const abort = () => killGroup(pid)
  signal?.addEventListener('abort', abort, { once: true })
  runningGroups.add(pid)
  updateWatchdog()
  child.once('exit', () => {
    signal?.removeEventListener('abort', abort)
    if (hasProcessGroups) killGroup(pid)
    runningGroups.delete(pid)
    updateWatchdog()
  })
  return child
}

/** Throws when the program can't be started or the signal aborts. The caller has to check the exit code. */
export async function runProcess(
  program: string,
  args: readonly string[],
  { input, ...options }: ProcessOptions & { input?: string | Uint8Array } = {},
): Promise<ProcessResult> {
  const child = startProcess(program, args, options)
  child.stdin.end(input)
  let stderr = ''
  child.stderr.setEncoding('utf8').on('data', (text: string) => {
    stderr = (stderr + text).slice(-MAX_STDERR_CHARS)
  })
  const [stdout, [code, signal]] = await Promise.all([buffer(child.stdout), once(child, 'close')])
  options.signal?.throwIfAborted()
  return { code, signal, stdout, stderr: stderr.trim() }
}

/** Returns the standard output, and throws the error output unless the exit code is 0. */
export async function readProcessOutput(...call: Parameters<typeof runProcess>): Promise<Buffer> {
  const { code, signal, stdout, stderr } = await runProcess(...call)
  if (code !== 0) throw new Error(`${basename(call[0])} ended with ${code ?? signal}\n${stderr}`.trim())
  return stdout
}

function killGroup(pid: number) {
  if (!hasProcessGroups) {
    spawn('taskkill', ['/pid', String(pid), '/t', '/f'], { stdio: 'ignore', windowsHide: true }).unref()
    return
  }
  try {
    process.kill(-pid, 'SIGKILL')
  } catch (error) {
    // The group is empty already; macOS reports that as EPERM while a member is still a zombie.
    if (!['ESRCH', 'EPERM'].includes((error as NodeJS.ErrnoException).code ?? '')) throw error
  }
}

function updateWatchdog() {
  if (!hasProcessGroups) return
  watchdog ??= startWatchdog()
  watchdog.stdin.write(`${[...runningGroups].join(' ')}\n`)
}

function startWatchdog() {
  const shell = spawn('/bin/sh', ['-c', WATCHDOG_SCRIPT], {
    detached: true, // Ctrl+C in a terminal must not end it together with the host.
    stdio: ['pipe', 'ignore', 'ignore'],
  })
  const clear = () => {
    if (watchdog === shell) watchdog = undefined // The next update starts another one.
  }
  shell.on('error', clear).on('exit', clear).unref()
  ;(shell.stdin as Socket).on('error', clear).unref()
  return shell
}
