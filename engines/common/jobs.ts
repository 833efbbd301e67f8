// The running jobs of a package. They are kept in the module, since a change of the settings replaces the engine's instance.
import { mkdir, mkdtemp, readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { PluginContext } from '../../base/plugin/context'
import { isRecord, textOf } from '../../base/values'
import { CancelledError } from './errors'

export interface Job {
  context: PluginContext
  /** Aborts on a cancel and when the job ends, so that no process or request continues after the job. */
  signal: AbortSignal
  /** The job's own folder for unfinished files. It is removed when the job ends. */
  folder: string
  /** Files that only another attempt at the job would need. They are removed when it succeeds. */
  retryFiles: Set<string>
}

interface RunningJob {
  ids: string[]
  controller: AbortController
  ended: Promise<unknown>
}

const ID_KEYS = ['processId', 'uuid', 'signalId']
const RUN_PREFIX = `${process.pid}-`

const running = new Set<RunningJob>()

/** `request` is the caller's options. The job can be cancelled by each id in them. */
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

/** Takes an id, a kind followed by an id, or a record with ids. Returns false if no such job is running. */
export function cancelJob(...args: unknown[]): boolean {
  const ids = idsOf(args.findLast(Boolean))
  const jobs = [...running].filter((job) => job.ids.some((id) => ids.includes(id)))
  for (const { controller } of jobs) controller.abort(new CancelledError())
  return jobs.length > 0
}

/** Resolves when the files of the jobs have been removed, too. */
export async function cancelAllJobs(): Promise<void> {
  const jobs = [...running]
  for (const { controller } of jobs) controller.abort(new CancelledError())
  await Promise.all(jobs.map(({ ended }) => ended))
}

/** Removes the folders of jobs that were running when the host was killed. */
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
    const job: Job = { context, signal: controller.signal, folder, retryFiles: new Set() }
    const result = await work(job)
    // The job has succeeded, even if a file can't be removed.
    await Promise.allSettled([...job.retryFiles].map((path) => rm(path, { force: true })))
    return result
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
