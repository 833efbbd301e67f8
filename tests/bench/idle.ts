// Memory and processor time of the idle application, beside an idle Node.js and an idle browser window: after its start, and
// after each of its pages has been opened. Reads Linux's own numbers.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { difference, sumBy } from 'es-toolkit'
import { cpuTimeOf, descendantsOf, memoryOf, residentMemoryOf } from '../processes'
import { NORMAL_MODE, RunningApp } from '../running-app'
import { fillLibrary } from '../tour/library'
import { startTourServices } from '../tour/services'
import { pageStops } from '../tour/stops'
import type { Figure } from './figure'
import { whenReady } from './ready'
import { prepareBareWindow } from './reference/bare-window'

/** The host collects the garbage of its start once, some 8 or 16 seconds after it. */
const SETTLING_MS = 20_000
const WATCHED_MS = 10_000
/** After use the window's script engine collects garbage in bursts for some 35 seconds, and longer on a busy machine. */
const GARBAGE_COLLECTION_MS = 60_000
const QUIET_MS = 5000
const MAX_CPU_AFTER_USE = 1

export async function measureIdle(folder: string): Promise<Figure[]> {
  if (process.platform !== 'linux') return []
  return [...(await measureAfterStart(folder)), ...(await measureAfterUse(folder))]
}

async function measureAfterStart(folder: string): Promise<Figure[]> {
  const env = { ...process.env, SIVU_USER_DATA: join(folder, 'user-data') }
  const host = spawn(process.execPath, ['scripts/start.mjs'], { env, stdio: ['ignore', 'pipe', 'ignore'] })
  const idle = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1e9)'], { stdio: 'ignore' })
  const [sivu = 0, bare = 0] = [host.pid, idle.pid]

  const [bareWindow] = await Promise.all([prepareBareWindow(folder)(), whenReady(host)])
  await wait(SETTLING_MS)
  const [cpuOfSivu = 0, cpuOfBare = 0] = await watchCpu(
    WATCHED_MS,
    () => [sivu],
    () => [bare],
  )
  const what = 'an idle Node.js'
  const figures: Figure[] = [
    {
      what: 'Memory of all idle processes',
      value: memoryOf(sivu),
      unit: 'MB',
      ratioLimit: 1.6,
      bare: {
        what: 'a bare window and Node.js',
        value: memoryOf(bareWindow.processId ?? 0) + memoryOf(bare),
      },
    },
    {
      what: 'Memory of the idle host alone',
      value: residentMemoryOf(sivu),
      unit: 'MB',
      limit: 150,
      bare: { what, value: residentMemoryOf(bare) },
    },
    {
      what: 'Processor time of the idle host',
      value: cpuOfSivu,
      unit: '%',
      limit: 0.5,
      bare: { what, value: cpuOfBare },
    },
  ]

  await bareWindow.close()
  for (const program of [host, idle]) program.kill()
  await Promise.all([host, idle].map((program) => once(program, 'exit')))
  return figures
}

/** Timers, requests and processes of a page must end when the user leaves it. */
async function measureAfterUse(folder: string): Promise<Figure[]> {
  const services = await startTourServices()
  const userData = join(folder, 'used')
  await fillLibrary(userData, services.siteUrl)
  const app = new RunningApp('dist', userData, { env: services.env, ...NORMAL_MODE })
  await app.open()
  const bareWindow = await prepareBareWindow(folder)()
  try {
    await services.addSlowService(app.page)
    const browser = await app.browserProcessId()
    for (const { open } of pageStops) await open(app.page)
    await app.browser.close() // A connected debugger causes work, too.

    const treeOf = (id = 0) => [id, ...descendantsOf(id)]
    const [host = 0, window = 0, bare = 0] = await watchUntilQuiet(
      () => difference(treeOf(app.host.pid), treeOf(browser)),
      () => treeOf(browser),
      () => treeOf(bareWindow.processId),
    )
    const figure = (what: string, value: number): Figure => ({
      what,
      value,
      unit: '%',
      limit: MAX_CPU_AFTER_USE,
      bare: { what: 'a bare window', value: bare },
    })
    return [figure('The host, after each page was open', host), figure('The window, after that', window)]
  } finally {
    await Promise.all([bareWindow.close(), app.stop()])
    services.stop()
  }
}

type ProcessGroup = () => number[]

/** Returns percents of a core in the quietest interval. Work that a page goes on doing shows in every interval. */
async function watchUntilQuiet(...groups: ProcessGroup[]): Promise<number[]> {
  const end = Date.now() + GARBAGE_COLLECTION_MS
  const isQuiet = (percent: number) => percent < MAX_CPU_AFTER_USE / 2
  let lowest = groups.map(() => Number.POSITIVE_INFINITY)
  while (Date.now() < end && !lowest.every(isQuiet)) {
    const percents = await watchCpu(QUIET_MS, ...groups)
    lowest = lowest.map((percent, index) => Math.min(percent, percents[index] ?? percent))
  }
  return lowest
}

/** Returns the percents of a core that each group of processes takes. */
async function watchCpu(durationMs: number, ...groups: ProcessGroup[]): Promise<number[]> {
  const times = () => groups.map((processIds) => sumBy(processIds(), cpuTimeOf))
  const before = times()
  await wait(durationMs)
  return times().map((after, index) => ((after - (before[index] ?? 0)) / durationMs) * 100)
}
