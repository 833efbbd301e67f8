// Figures that are measured for the jobs of every engine.
import { setTimeout as wait } from 'node:timers/promises'
import { sumBy } from 'es-toolkit'
import { callEngine, jobProcesses } from '../../plugins/engine-calls'
import { isRunning, ownMemoryOf } from '../../processes'
import type { RunningApp } from '../../running-app'
import { type Figure, timed } from '../figure'
import { longestStandstill, startIdleProcess } from '../standstill'

const MEMORY_SAMPLE_MS = 100
const WORK_BEFORE_CANCEL_MS = 1500

/** Returns the most memory in MB that the host and the processes of the job take together. */
export async function peakMemory(app: RunningApp, job: () => Promise<unknown>): Promise<number> {
  let peak = 0
  // Asks for the processes again at each sample, since a job may start new ones. A peak shorter
  // than the 100 ms between samples can go unnoticed.
  const sampler = setInterval(() => {
    peak = Math.max(peak, sumBy([Number(app.host.pid), ...jobProcesses(app)], ownMemoryOf))
  }, MEMORY_SAMPLE_MS)
  // Stops the sampling after a failure too, and passes the error on.
  await job().finally(() => clearInterval(sampler))
  return peak
}

export async function standstillDuring(
  app: RunningApp,
  name: string,
  job: () => Promise<unknown>,
): Promise<Figure> {
  const idle = await startIdleProcess()
  try {
    // Read and dropped before the job; the figure uses the reading after it.
    await Promise.all([app.host, idle].map(longestStandstill))
    await job()
    const [value = 0, bare = 0] = await Promise.all([app.host, idle].map(longestStandstill))
    return {
      what: `Host stands still: ${name}`,
      value,
      unit: 'ms',
      limit: 100,
      bare: { what: 'an idle process', value: bare },
    }
  } finally {
    idle.kill()
  }
}

/** `job` must be a long one that runs under the given id. */
export async function cancelTime(
  app: RunningApp,
  pluginId: string,
  job: (id: string) => Promise<unknown>,
): Promise<Figure> {
  // Turns a rejection into text at once, so it isn't unhandled during the wait. A job that ends
  // too early gives "finished", which fails the check below.
  const outcome = job('bench').then(() => 'finished', String)
  await wait(WORK_BEFORE_CANCEL_MS)
  // Noted before the cancelling, as the list may no longer name them afterwards.
  const processes = jobProcesses(app)
  // The time covers three things: the reply to the call, the rejection of the job and the exit of
  // all its noted processes.
  const value = await timed(async () => {
    await callEngine(app, pluginId, 'cancelProcess', { uuid: 'bench' })
    if (!(await outcome).includes('Cancelled')) throw new Error(`The job wasn't cancelled: ${await outcome}`)
    while (processes.some(isRunning)) await wait(1)
  })
  // The same call with an id that no job has shows what the way to the engine costs by itself.
  const bare = await timed(() => callEngine(app, pluginId, 'cancelProcess', { uuid: 'unknown' }))
  return {
    what: `Cancel: ${pluginId}`,
    value,
    unit: 'ms',
    limit: 1000,
    bare: { what: 'with no job', value: bare },
  }
}
