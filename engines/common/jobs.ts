// The running jobs of a package. They belong to the module, since a change of the settings replaces the instance.
import { mkdir, mkdtemp, readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { PluginContext } from '../../base/plugin/context'
import { isRecord, textOf } from '../../base/values'
import { CancelledError } from './errors'

export interface Job {
  context: PluginContext
  /** Aborts on a cancel and when the job ends, so that no process or request outlives it. */
  signal: AbortSignal
  /** For unfinished files. It is this job's alone, and is removed at its end. */
  folder: string
}

interface RunningJob {
  ids: string[]
  controller: AbortController
  ended: Promise<unknown>
}

const ID_KEYS = ['processId', 'uuid', 'signalId']
const RUN_PREFIX = `${process.pid}-`

const running = new Set<RunningJob>()

/** `request` is the caller's options: the job can be cancelled by each id that they hold. */
export async function runJob<T>(
  context: PluginContext,
  request: unknown,
  work: (job: Job) => Promise<T>,
): Promise<T> {
  const controller = new AbortController()
  const result = runInOwnFolder(context, controller, work)
  const job = { ids: idsOf(request), controller, ended: Promise.allSettled([result]) }
  running.add(job)
  try {
    return await result
  } catch (error) {
    throw controller.signal.reason instanceof CancelledError ? controller.signal.reason : error
  } finally {
    running.delete(job)
  }
}

/** Takes an id, a kind and an id, or a record with ids. Returns false when no such job runs. */
export function cancelJob(...args: unknown[]): boolean {
  const ids = idsOf(args.findLast(Boolean))
  const jobs = [...running].filter((job) => job.ids.some((id) => ids.includes(id)))
  for (const { controller } of jobs) controller.abort(new CancelledError())
  return jobs.length > 0
}

/** Resolves when their files are gone too. */
export async function cancelAllJobs(): Promise<void> {
  const jobs = [...running]
  for (const { controller } of jobs) controller.abort(new CancelledError())
  await Promise.all(jobs.map(({ ended }) => ended))
}

/** A host that was killed has left the folders of its jobs behind. */
export async function removeAbandonedJobs(context: PluginContext): Promise<void> {
  const parent = jobsFolder(context)
  await mkdir(parent, { recursive: true })
  const abandoned = (await readdir(parent)).filter((name) => !name.startsWith(RUN_PREFIX))
  await Promise.all(abandoned.map((name) => removeFolder(join(parent, name))))
}

async function runInOwnFolder<T>(
  context: PluginContext,
  controller: AbortController,
  work: (job: Job) => Promise<T>,
): Promise<T> {
  await mkdir(jobsFolder(context), { recursive: true })
  const folder = await mkdtemp(join(jobsFolder(context), RUN_PREFIX))
  try {
    controller.signal.throwIfAborted()
    return await work({ context, signal: controller.signal, folder })
  } finally {
    controller.abort()
    await removeFolder(folder)
  }
}

const idsOf = (request: unknown): string[] =>
  (isRecord(request) ? ID_KEYS.map((key) => request[key]) : [request]).map(textOf).filter(Boolean)

const jobsFolder = ({ pluginDataDir }: PluginContext) => join(pluginDataDir, 'jobs')

/** Retries, because a process that was just killed may still hold or add a file. */
const removeFolder = (path: string) => rm(path, { recursive: true, force: true, maxRetries: 5 })
