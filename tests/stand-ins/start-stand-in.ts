import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { createInterface } from 'node:readline'

/** What the service was asked, and how it ended. */
export interface ServiceLogEntry {
  /** By the machine's clock. */
  at: number
  method: string
  url: string
  auth?: string
  accept?: string
  body: { model?: string; messages?: { role: string; content: unknown }[]; [key: string]: unknown } | null
  end: 'open' | 'answered' | 'closed by client or cut'
  /** From then to its end. */
  ms?: number
}

/** `url` is the address to enter as the service's; who starts a service also stops it. */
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
