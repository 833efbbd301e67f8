// For how long a Node.js process could do nothing else.
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { pathToFileURL } from 'node:url'

/** What `NODE_OPTIONS` of the process has to hold. */
export const heartbeat = `--import=${pathToFileURL('tests/bench/heartbeat.js')}`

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
