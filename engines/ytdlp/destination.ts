// Where a download goes. The folder may be the user's, and the name comes from a site, so no file is replaced.
import { mkdir, readdir } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { z } from 'zod'
import type { Job } from '../common/jobs'
import { optionalText } from '../common/options'
import { defaultOutputPath, plainName } from '../common/output-files'

/** Callers name the folder in three ways. */
export const destinationSchema = z.object({
  destination: optionalText,
  outputPath: optionalText,
  outputDir: optionalText,
})

/** Those of running jobs, whose files may not be there yet. */
const reservedPaths = new Set<string>()

/** Returns a path to which any ending can be added without meeting another file. */
export async function reserveBasePath(job: Job, request: z.infer<typeof destinationSchema>, title: string) {
  const { destination, outputPath, outputDir } = request
  const folder = resolve(destination ?? outputPath ?? outputDir ?? (await defaultOutputPath(job)))
  await mkdir(folder, { recursive: true })
  const existing = (await readdir(folder)).map((name) => join(folder, name).toLowerCase())
  for (let count = 1; ; count++) {
    const path = join(folder, plainName(title, 'media') + (count > 1 ? ` (${count})` : ''))
    const key = path.toLowerCase()
    if (reservedPaths.has(key) || existing.some((other) => other.startsWith(`${key}.`))) continue
    job.signal.throwIfAborted()
    reservedPaths.add(key)
    job.signal.addEventListener('abort', () => reservedPaths.delete(key))
    return path
  }
}
