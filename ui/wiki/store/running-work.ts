import type { GenerationRequest, WikiRecord, WikiRun } from '../record'

/** Marks work that the record lists as running as failed. Returns the same record when nothing is running. */
export function endRunningWork(wiki: WikiRecord, message: string, finishedAt: number): WikiRecord {
  const { generationRequests, lastRun, sources } = wiki
  const request = generationRequests.find(({ status }) => status === 'running')
  const isIndexing = sources.some(({ status }) => status === 'indexing')
  if (!request && !isIndexing && lastRun?.status !== 'running') return wiki
  return {
    ...wiki,
    sources: sources.map((source) =>
      source.status === 'indexing' ? { ...source, status: 'pending' } : source,
    ),
    generationRequests: generationRequests.map((one) =>
      one.status === 'running' ? { ...one, status: 'failed', note: message, updatedAt: finishedAt } : one,
    ),
    // An earlier step of the request may have stored its own completed run.
    lastRun: request ? failedRunOf(request, message, finishedAt) : failRun(lastRun, message, finishedAt),
  }
}

const failedRunOf = (request: GenerationRequest, message: string, finishedAt: number): WikiRun => ({
  runId: request.requestId,
  runType: 'generation',
  status: 'failed',
  startedAt: request.createdAt,
  finishedAt,
  fileIds: request.sourceFileIds,
  processedCount: 0,
  failedCount: 1,
  message,
})

const failRun = (run: WikiRun | undefined, message: string, finishedAt: number): WikiRun | undefined =>
  run?.status === 'running' ? { ...run, status: 'failed', finishedAt, message } : run
