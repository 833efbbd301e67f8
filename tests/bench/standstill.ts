// Measures for how long the event loop of a Node.js process was blocked.
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { pathToFileURL } from 'node:url'
import type { Figure } from './figure'

/** The process has to be started with this in its `NODE_OPTIONS`. */
export const heartbeat = `--import=${pathToFileURL('tests/bench/reference/heartbeat.js')}`

export async function startIdleProcess(): Promise<ChildProcess> {
  const idle = spawn(process.execPath, [heartbeat, '-e', 'setInterval(() => {}, 1e9)'])
  await once(idle.stdout, 'data') // before it listens, a signal would end it
  return idle
}

/** Returns the longest time in milliseconds for which the process was blocked since the last call. */
export async function longestStandstill({ pid, stdout }: ChildProcess): Promise<number> {
  if (!stdout) throw new Error('The process says nothing')
  process.kill(pid as number, 'SIGUSR2')
  for (;;) {
    const [text] = await once(stdout, 'data')
    const [, milliseconds] = /^Stood still for (\S+) ms$/m.exec(String(text)) ?? []
    if (milliseconds) return Number(milliseconds)
  }
}

/** The host's longest standstill since the last call, beside that of an idle process. */
export async function standstillFigure(host: ChildProcess, idle: ChildProcess): Promise<Figure> {
  const [value = 0, bare = 0] = await Promise.all([host, idle].map(longestStandstill))
  const what = 'Longest wait for the host meanwhile'
  return { what, value, unit: 'ms', limit: 100, bare: { what: 'an idle Node.js', value: bare } }
}
