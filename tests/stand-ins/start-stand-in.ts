import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { createInterface } from 'node:readline'

/** A request to the service, and how it ended. */
export interface ServiceLogEntry {
  /** The time at which the request arrived, in milliseconds since 1970. */
  at: number
  method: string
  url: string
  auth?: string
  accept?: string
  body: { model?: string; messages?: { role: string; content: unknown }[]; [key: string]: unknown } | null
  end: 'open' | 'answered' | 'closed by client or cut'
  /** The duration of the request. Absent while it is open. */
  ms?: number
}

/** Starts a program of this folder. `url` is the address to enter for the service. The caller has to stop it. */
export async function startStandIn(program: string, ...options: string[]) {
  const service = spawn(process.execPath, [join(import.meta.dirname, program), ...options], {
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const [url] = (await once(createInterface(service.stdout), 'line')) as [string]
  const logUrl = new URL('/log', url)
  return {
    url,
    log: async () => (await (await fetch(logUrl)).json()) as ServiceLogEntry[],
    clearLog: async () => void (await fetch(logUrl, { method: 'DELETE' })),
    stop: () => service.kill(),
  }
}
