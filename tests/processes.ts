// Reads what Linux knows about running processes.
import { readdirSync, readFileSync } from 'node:fs'

/** Returns false for a process that has ended but still has an entry. */
export const isRunning = (processId: number): boolean => !['Z', undefined].includes(statusOf(processId)[0])

export function descendantsOf(processId: number): number[] {
  const parents = readdirSync('/proc')
    .filter((entry) => /^\d+$/.test(entry))
    .map((entry) => ({ id: Number(entry), parent: Number(statusOf(Number(entry))[1]) }))
  const below = (id: number): number[] =>
    parents.filter(({ parent }) => parent === id).flatMap((child) => [child.id, ...below(child.id)])
  return below(processId)
}

export const commandLineOf = (processId: number): string =>
  readProcess(processId, 'cmdline').replaceAll('\0', ' ')

/** The agent renames its process soon after the start. */
export const agentProcessesOf = (hostId: number): number[] =>
  descendantsOf(hostId).filter((id) => /agent-guard|^claude/.test(commandLineOf(id)))

/** Returns the memory in MB of the process and all that it has started. Shared memory counts once. */
export const memoryOf = (processId: number): number =>
  [processId, ...descendantsOf(processId)].reduce((sum, id) => sum + ownMemoryOf(id), 0)

/** Returns the memory in MB of the process alone. Memory that it shares with others counts in part. */
export const ownMemoryOf = (processId: number): number =>
  Number(/^Pss:\s+(\d+)/m.exec(readProcess(processId, 'smaps_rollup'))?.[1] ?? 0) / 1024

/** Returns the memory in MB that the process has in RAM at the moment, or had at most. Shared memory counts fully. */
export function residentMemoryOf(processId: number, when: 'now' | 'peak' = 'now'): number {
  const field = when === 'now' ? 'VmRSS' : 'VmHWM'
  return Number(new RegExp(`^${field}:\\s+(\\d+)`, 'm').exec(readProcess(processId, 'status'))?.[1]) / 1024
}

const CPU_TICK_MS = 10

/** Returns the processor time in milliseconds of the process and of those that it had started and that have ended. */
export function cpuTimeOf(processId: number): number {
  const [own, system, ofChildren, systemOfChildren] = statusOf(processId).slice(11, 15).map(Number)
  return ((own ?? 0) + (system ?? 0) + (ofChildren ?? 0) + (systemOfChildren ?? 0)) * CPU_TICK_MS
}

const LISTENING = '0A'

/** Returns the local addresses at which a process listens on the port, as the kernel writes them. */
export function listenersOn(port: number): string[] {
  const sockets = ['tcp', 'tcp6'].flatMap((kind) => readFileSync(`/proc/net/${kind}`, 'utf8').split('\n'))
  return sockets
    .map((line) => line.trim().split(/\s+/))
    .filter(
      ([, local, , state]) => state === LISTENING && Number.parseInt(local?.split(':')[1] ?? '', 16) === port,
    )
    .map(([, local = '']) => local.split(':')[0] ?? '')
}

/** The state, the parent's id, and so on. */
const statusOf = (processId: number) => readProcess(processId, 'stat').split(') ')[1]?.split(' ') ?? []

/** Returns an empty text if the process has ended meanwhile. */
function readProcess(processId: number, file: string): string {
  try {
    return readFileSync(`/proc/${processId}/${file}`, 'utf8')
  } catch {
    return ''
  }
}
