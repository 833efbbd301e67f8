/*
 * Offers the PDF conversion as an engine of the plugin. Each request runs as a job: its options
 * are parsed, a child is started, and the input files are converted one after another. The child
 * writes into a folder of the job, and `placeResult` then takes that result to its target.
 * Recognition and progress come back from the child as callbacks, because they need the job's
 * context and the caller's options.
 */
import { mkdir } from 'node:fs/promises'
import { join, parse } from 'node:path'
import { z } from 'zod'
import type { PluginContext } from '../../base/plugin/context'
import { startChild } from '../common/child/start-child'
import { defineEngine } from '../common/engine'
import { describeLibrary, type EngineStatus } from '../common/engine-status'
import { type Job, runJob } from '../common/jobs'
import { optional, optionalCallback, optionalText } from '../common/options'
import { defaultOutputPath, plainName, prepareOutputFolder } from '../common/output-files'
import type { operations } from './convert.child'
import { placeResult } from './result-folder'

const STATUS_CODES = { loading: 1, parsing: 2, generating: 3 }

const convertOptions = z.object({
  inputFiles: z.array(z.string().min(1)).min(1),
  outputDir: optionalText,
  pageRanges: optional(z.array(z.tuple([z.coerce.number(), z.coerce.number()]))),
  pages: optional(z.coerce.number().int().positive()),
  isOcr: optional(z.boolean()),
  onProgress: optionalCallback<{ statusCode: number; progress: number }>(),
})

async function convert(job: Job, options: unknown) {
  // `choice` keeps pageRanges, pages and isOcr, which are passed on under the same names that
  // ConvertRequest uses.
  const { inputFiles, outputDir, onProgress, ...choice } = convertOptions.parse(options)
  const report = (status: keyof typeof STATUS_CODES, share: number) =>
    onProgress?.({ statusCode: STATUS_CODES[status], progress: Math.floor(share * 100) })
  report('loading', 0)
  const child = startChild<typeof operations>(job, 'convert')
  const pdfjsFolder = job.context.resolveLibrary('pdfjs-host')
  const outputFolder = await prepareOutputFolder(outputDir ?? (await defaultOutputPath(job)))
  const targets = targetFolders(inputFiles, outputFolder)
  const results = []
  for (const [at, path] of inputFiles.entries()) {
    // Named by position, so that input files with equal names stay apart and convertPdf finds no
    // images folder from another file.
    const folder = join(job.folder, String(at))
    await mkdir(folder)
    // The second of two files, half done, reports (1 + 0.5) / 2 * 0.99 = 0.7425, which is shown as
    // 74. The factor keeps 100 for the moment when all results are placed.
    await child.call(
      'convertPdf',
      { source: { path, pdfjsFolder }, folder, ...choice },
      async (picture) => (await job.context.recognizeImage(picture, job.signal)).textBoxes,
      (share) => report('parsing', ((at + share) / inputFiles.length) * 0.99),
    )
    results.push(await placeResult(job, folder, targets[at] as string))
  }
  report('generating', 1)
  // The fields of the first result also stand at the top level, beside the list of all results in
  // the order of the input files.
  return { ...results[0], results }
}

/** A single file is converted into the folder itself. Several files get a subfolder each, even if they have the same name. */
function targetFolders(inputFiles: string[], outputDir: string): string[] {
  if (inputFiles.length === 1) return [outputDir]
  const taken = new Set<string>()
  return inputFiles.map((path) => {
    const stem = plainName(parse(path).name, 'document')
    let name = stem
    // Compared in lower case, since some file systems treat "Song" and "song" as one folder. These
    // two stems become "Song" and "song (2)". Counting goes on until a name is free, so a file
    // that is itself called "song (2)" cannot collide.
    for (let copy = 2; taken.has(name.toLowerCase()); copy++) name = `${stem} (${copy})`
    taken.add(name.toLowerCase())
    return join(outputDir, name)
  })
}

function describeEngines(context: PluginContext): Promise<EngineStatus[]> {
  // On macOS, recognition belongs to the system, so there is no library folder to describe.
  const recognition =
    process.platform === 'darwin'
      ? { name: 'Vision', version: '', licence: 'macOS' }
      : describeLibrary(context, 'PaddleOCR', 'paddleocr')
  return Promise.all([describeLibrary(context, 'pdf.js', 'pdfjs-host'), recognition])
}

export const getInstance = defineEngine({
  checkAvailability: () => ({ available: true }),
  checkModelExists: () => ({ models: [] }),
  convert: (context, options) => runJob(context, options, (job) => convert(job, options)),
  describeEngines,
})
