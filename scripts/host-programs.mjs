// Threads and child processes of the host. Node.js can't start TypeScript, so each is bundled into one file, which the
// build and the unit tests both use.
import { mkdirSync, renameSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { bundlerChecks, cacheFolder, root } from './project.mjs'

export const hostProgramsFolder = join(cacheFolder, 'programs')

/** The host finds each by its name, with `hostProgramPath`. */
const programs = [
  'main/agent/process/agent-guard.ts',
  'main/host/updater/try-version.ts',
  'main/library/disk/file-thread.ts',
  'main/library/documents/pdf-thread.ts',
  'main/library/export/docx-thread.ts',
  'main/ocr/line-reader.ts',
  'main/ocr/recognizer.ts',
  'main/video-projects/runtime/video-tool-preload.ts',
  'main/video-projects/website/page-thread.ts',
]

/** Packages aren't bundled, because some load native code and workers from their own folders. */
export default async function buildHostPrograms() {
  const { build } = await import('vite')
  mkdirSync(hostProgramsFolder, { recursive: true })
  await Promise.all(
    programs.map(async (source) => {
      const { output } = await build({
        configFile: false,
        root,
        logLevel: 'warn',
        build: {
          ssr: source,
          write: false,
          target: 'node20',
          rolldownOptions: { checks: bundlerChecks, output: { codeSplitting: false } },
        },
      })
      const name = `${basename(source, '.ts')}.mjs`
      // Put in place by renaming, because a test may just be starting the old file, or the build may be copying the
      // folder.
      const partial = join(cacheFolder, `${name}.${process.pid}`)
      writeFileSync(partial, output[0].code, { mode: 0o755 })
      renameSync(partial, join(hostProgramsFolder, name))
    }),
  )
}
