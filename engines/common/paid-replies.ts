import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Job } from './jobs'
import { removeOlderThan, writeOutput } from './output-files'

const REPLY_LIFETIME_MS = 7 * 24 * 60 * 60 * 1000

/**
 * Returns the reply that an earlier attempt at the job has paid for, or else that of `ask`, which is kept until the job
 * succeeds. `request` is everything that the reply depends on.
 */
export async function payOnce(
  job: Job,
  request: readonly (string | Uint8Array)[],
  ask: () => Promise<Buffer>,
): Promise<Buffer> {
  const folder = join(job.context.pluginDataDir, 'unfinished')
  if (!job.retryFiles.size) await removeOlderThan(folder, REPLY_LIFETIME_MS)
  const hash = createHash('sha256')
  for (const part of request) hash.update(`${part.length} `).update(part)
  const path = join(folder, hash.digest('hex'))
  job.retryFiles.add(path)
  const kept = await readFile(path).catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return undefined
    throw error
  })
  if (kept?.length) return kept // A power failure can leave an empty file.
  const reply = await ask()
  await writeOutput(job, path, reply)
  return reply
}
