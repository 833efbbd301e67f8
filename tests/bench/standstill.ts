// For how long a Node.js process could do nothing else.
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { pathToFileURL } from 'node:url'
import type { Figure } from './figure'

/** What `NODE_OPTIONS` of the process has to hold. */
export const heartbeat = `--import=${pathToFileURL('tests/bench/reference/heartbeat.js')}`

export async function startIdleProcess(): Promise<ChildProcess> {
  const idle = spawn(process.execPath, [heartbeat, '-e', 'setInterval(() => {}, 1e9)'])
  await once(idle.stdout, 'data') // before it listens, a signal would end it
  return idle
}

/** In milliseconds, since the last call. */
export async function longestStandstill({ pid, stdout }: ChildProcess): Promise<number> {
  if (!stdout) throw new Error('The process says nothing')
  process.kill(pid as number, 'SIGUSR2')
  for (;;) {
    const [text] = await once(stdout, 'data')
    const [, milliseconds] = /^Stood still for (\S+) ms$/m.exec(String(text)) ?? []
    if (milliseconds) return Number(milliseconds)
  }
}

/** The host's longest standstill since the last call, beside that of a process with nothing to do. */
export async function standstillFigure(host: ChildProcess, idle: ChildProcess): Promise<Figure> {
  const [value = 0, bare = 0] = await Promise.all([host, idle].map(longestStandstill))
  const what = 'Longest wait for the host meanwhile'
  return { what, value, unit: 'ms', limit: 100, bare: { what: 'an idle Node.js', value: bare } }
}
