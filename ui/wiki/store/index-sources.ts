/*
 * Picks the sources of a wiki that need indexing and has the host embed them one at a time. The
 * record is the only place where progress is kept: targets go from "indexing" to "indexed" or
 * "failed", and lastRun from "running" to its final status. A file that fails becomes a change to
 * its own source, so the loop goes on with the next one. Stopping the job throws instead, and ends
 * the loop before the final lastRun is written.
 */
import { CodedError, restoreError } from '../../../base/errors/coded-error'
import { describeError } from '../../common/errors/describe-error'
import type { Sivu } from '../../common/host'
import { generatepid } from '../../common/ids'
import type { LibraryFileRecord } from '../../common/types'
import { getFileModifiedAt, type WikiRecord, type WikiSource } from '../record'
import type { IndexResult } from './types'
import type { WikiJob } from './wiki-job'

/** Returns the given sources or, without ids, those that are not indexed yet. */
export const findSourcesToIndex = ({ sources }: WikiRecord, fileIds: string[] = []): WikiSource[] =>
  sources.filter(({ fileId, status }) =>
    fileIds.length > 0 ? fileIds.includes(fileId) : status !== 'indexed',
  )

/** Indexes sources one after the other, and stores each result at once. */
export async function indexSources(
  host: Sivu,
  job: WikiJob,
  targets: WikiSource[],
  workspaceFiles: readonly LibraryFileRecord[],
): Promise<IndexResult> {
  const fileIds = targets.map(({ fileId }) => fileId)
  // Both versions of lastRun are built from this object, so the finished run keeps the id and
  // start time of the running one.
  const run = { runId: generatepid(), runType: 'index', startedAt: Date.now(), fileIds } as const
  // All targets are marked before the first request. If the work is cut off, endRunningWork finds
  // the sources by this status and sets them back to "pending".
  await job.change((wiki) => ({
    ...wiki,
    sources: wiki.sources.map((source) =>
      fileIds.includes(source.fileId) ? { ...source, status: 'indexing', error: undefined } : source,
    ),
    lastRun: { ...run, status: 'running', processedCount: 0, failedCount: 0 },
  }))

  const errors: IndexResult['errors'] = []
  for (const [index, { fileId, fileName = fileId }] of targets.entries()) {
    job.showStep(`准备 ${fileName}`, index + 1, targets.length)
    const change = await indexSource(
      host,
      job,
      workspaceFiles.find((file) => file.fileId === fileId),
    )
    if (change.error) errors.push({ fileId, fileName, message: change.error })
    // Changes only a source that is still listed, so one that was removed in the meantime isn't
    // added again.
    await job.change((wiki) => ({
      ...wiki,
      sources: wiki.sources.map((source) => (source.fileId === fileId ? { ...source, ...change } : source)),
    }))
  }

  // A run fails only if no target succeeded. With three targets and one error it is "completed"
  // with 2 processed and 1 failed; with three errors it is "failed". An empty list of targets
  // counts as completed.
  const processedCount = targets.length - errors.length
  const finishedAt = Date.now()
  await job.change((wiki) => ({
    ...wiki,
    lastRun: {
      ...run,
      status: errors.length > 0 && processedCount === 0 ? 'failed' : 'completed',
      finishedAt,
      processedCount,
      failedCount: errors.length,
      message: errors.length > 0 ? 'Indexing completed with failures' : 'Indexing completed',
    },
  }))
  return { processedCount, failedCount: errors.length, errors }
}

/**
 * Turns the outcome for one file into the fields to merge into its source. After a failure only
 * status and error are given, so the chunk count and index time of an earlier success stay.
 */
async function indexSource(
  host: Sivu,
  job: WikiJob,
  file: LibraryFileRecord | undefined,
): Promise<Partial<WikiSource>> {
  if (!file?.path || !file.workspaceId) return { status: 'failed', error: 'Source file path is missing' }
  try {
    const chunkCount = await embed(host, job, file)
    const { name: fileName, workspaceId, path, classify } = file
    return {
      fileName,
      workspaceId,
      path,
      classify,
      chunkCount,
      status: 'indexed',
      lastIndexedAt: Date.now(),
      lastModifiedAt: getFileModifiedAt(file),
      isMissing: false,
      error: undefined,
    }
  } catch (error) {
    // A stop also arrives here as an error. It must end the whole run and not be stored as a
    // failure of this file.
    job.signal.throwIfAborted()
    return { status: 'failed', error: describeError(error) }
  }
}

/**
 * Throws both when the host reports a failure and when the file yielded no text to embed.
 */
async function embed(host: Sivu, job: WikiJob, file: LibraryFileRecord): Promise<number> {
  const reply = await job.request(host, 'service', (signalId) => host.plugin.embeddings([file], { signalId }))
  if (!reply.success) throw restoreError(reply.error, 'embeddingFailed')
  const { vectorCount, skippedFiles } = reply.data
  // A file that is already indexed adds no vectors either, but it is listed as skipped.
  if (vectorCount === 0 && skippedFiles.length === 0) throw new CodedError('documentTextMissing', {})
  return vectorCount
}
