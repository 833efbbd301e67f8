// What Sivu takes while nobody asks anything of it, beside a Node.js and a browser window that do nothing. Reads Linux's
// own numbers.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { memoryOf } from '../processes'
import { prepareBareWindow } from './bare-window'
import type { Figure } from './figure'
import { whenReady } from './ready'

const SETTLING_MS = 15_000 // the last garbage collections after the start
const WATCHED_MS = 10_000
const CPU_TICK_MS = 10

export async function measureIdle(folder: string): Promise<Figure[]> {
  if (process.platform !== 'linux') return []
  const env = { ...process.env, SIVU_USER_DATA: join(folder, 'user-data') }
  const host = spawn(process.execPath, ['scripts/start.mjs'], { env, stdio: ['ignore', 'pipe', 'ignore'] })
  const idle = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1e9)'], { stdio: 'ignore' })
  const [sivu = 0, bare = 0] = [host.pid, idle.pid]

  const [bareWindow] = await Promise.all([prepareBareWindow(folder)(), whenReady(host)])
  await wait(SETTLING_MS)
  const cpuBefore = { sivu: cpuMs(sivu), bare: cpuMs(bare) }
  await wait(WATCHED_MS)
  const cpuPercent = (pid: number, before: number) => ((cpuMs(pid) - before) / WATCHED_MS) * 100
  const what = 'an idle Node.js'
  const figures: Figure[] = [
    {
      ...{ what: 'Memory of all idle processes', value: memoryOf(sivu), unit: 'MB', ratioLimit: 1.6 },
      bare: {
        what: 'a bare window and Node.js',
        value: memoryOf(bareWindow.processId ?? 0) + memoryOf(bare),
      },
    },
    {
      what: 'Memory of the idle host alone',
      value: memoryMb(sivu),
      unit: 'MB',
      limit: 150,
      bare: { what, value: memoryMb(bare) },
    },
    {
      what: 'Processor time of the idle host',
      value: cpuPercent(sivu, cpuBefore.sivu),
      unit: '%',
      limit: 0.5,
      bare: { what, value: cpuPercent(bare, cpuBefore.bare) },
    },
  ]

  await bareWindow.close()
  for (const program of [host, idle]) program.kill()
  await Promise.all([host, idle].map((program) => once(program, 'exit')))
  return figures
}

export function memoryMb(pid: number): number {
  const [, kilobytes] = /^VmRSS:\s+(\d+)/m.exec(readFileSync(`/proc/${pid}/status`, 'utf8')) ?? []
  return Number(kilobytes) / 1024
}

function cpuMs(pid: number): number {
  const [user, system] =
    readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ')[1]?.split(' ').slice(11, 13) ?? []
  return (Number(user) + Number(system)) * CPU_TICK_MS
}
