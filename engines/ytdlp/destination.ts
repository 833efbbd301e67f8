// Chooses the path for a download. The folder may be the user's and the name comes from a site, so no file is replaced.
import { mkdir, readdir } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { z } from 'zod'
import type { Job } from '../common/jobs'
import { optionalText } from '../common/options'
import { defaultOutputPath, plainName } from '../common/output-files'

/** Callers use three different names for the folder. */
export const destinationSchema = z.object({
  destination: optionalText,
  outputPath: optionalText,
  outputDir: optionalText,
})

/** The paths of running jobs, whose files may not exist yet. */
const reservedPaths = new Set<string>()

/** Returns a path without an extension. No file has this path with any extension. */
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
