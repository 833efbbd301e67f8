// The operation `transcript`. It reads a recording piece by piece, and has one of the engines recognise each piece.
import { join, parse, resolve } from 'node:path'
import { z } from 'zod'
import type { PluginContext } from '../../base/plugin/context'
import { type Job, runJob } from '../common/jobs'
import { optional, optionalLanguage, optionalText } from '../common/options'
import { defaultOutputPath, plainName, prepareOutputFolder, writeOutput } from '../common/output-files'
import { type Segment, type TimedText, toSegment } from '../common/segment'
import { startRecognizer } from './models'
import type { Recognizer } from './recognizers/recognizer'
import { cutPiece, isSilent, measureRecording, type Piece, readPieces } from './recording'
import { cutIntoSegments, placeInPiece } from './segments'

const requestSchema = z.object({
  inputFile: z.string().min(1),
  outputDir: optionalText,
  outputFileName: optionalText,
  outputFormats: optional(z.array(z.string())),
  uuid: optionalText,
  modelId: optionalText,
  modelValue: optionalText,
  language: optionalLanguage,
  maxLength: optional(z.coerce.number().min(0).transform(Math.ceil)),
})

type Request = z.infer<typeof requestSchema>

export interface Transcript {
  transcription: Segment[]
  generatedFiles: string[]
  /** The detected language. Undefined if the request names the language, or if none is certain. */
  language?: string
}

/**
 * Checks the options first, so bad ones fail before any folder or process is touched. The output
 * folder is also prepared before the recognition, so a failure there doesn't come after hours of
 * work. Progress 100 is sent only once the files are written.
 */
export const transcript = (context: PluginContext, options: unknown): Promise<Transcript> =>
  runJob(context, options, async (job) => {
    const request = requestSchema.parse(options)
    const folder = await prepareOutputFolder(resolve(request.outputDir ?? (await defaultOutputPath(job))))
    const { transcription, units, detectedLanguage } = await recognizeRecording(job, request)
    const generatedFiles = await writeFiles(job, folder, request, transcription, units)
    context.eventEmitter('transcriptProgress', { uuid: request.uuid, progress: 100 })
    return { transcription, generatedFiles, language: detectedLanguage }
  })

/**
 * Returns the same text twice: `units` as the recogniser gave it, and `transcription` cut to
 * `maxLength`. The recording is measured before the recogniser starts, so one that can't be
 * measured costs no start.
 */
async function recognizeRecording(job: Job, request: Request) {
  const { uuid, modelId = request.modelValue, language, maxLength = 0 } = request
  const { eventEmitter } = job.context
  const path = resolve(request.inputFile)
  const totalMs = await measureRecording(job, path)
  const recognizer = await startRecognizer(job, modelId, language)
  const transcription: Segment[] = []
  const units: Segment[] = []
  eventEmitter('transcriptProgress', { uuid, progress: 0 })
  // The limit is passed as a function because it can change while pieces are being read. A plain
  // number would fix the value from before the first answer.
  const pieces = readPieces(job, path, () => recognizer.maxPieceMs)
  for await (const { piece, heard } of recognizePieces(recognizer, pieces)) {
    // A cancel can arrive while a piece is being recognised. This drops the piece before its
    // segments are sent.
    job.signal.throwIfAborted()
    const placed = placeInPiece(heard, piece.fromMs, piece.toMs)
    units.push(...placed.map(toSegment))
    for (const segment of cutIntoSegments(placed, recognizer.unit, maxLength).map(toSegment)) {
      transcription.push(segment)
      eventEmitter('segment', { uuid, segment })
    }
    // A piece that ends at 29,900 of 62,000 ms gives 48. The value stops at 99 because the files
    // are still to be written, and `|| 0` turns the NaN of 0 / 0 into 0.
    const progress = Math.min(99, Math.floor((piece.toMs / totalMs) * 100) || 0)
    eventEmitter('transcriptProgress', { uuid, progress, language: recognizer.detectedLanguage })
  }
  return { transcription, units, detectedLanguage: recognizer.detectedLanguage }
}

/** Cuts the pieces that turn out to be too long for the recogniser. */
async function* recognizePieces(
  recognizer: Recognizer,
  pieces: AsyncIterable<Piece> | Iterable<Piece>,
): AsyncGenerator<{ piece: Piece; heard: TimedText[] }> {
  for await (const piece of pieces) {
    // A silent piece is still yielded, with an empty list, so that the progress moves on. Only a
    // missing result means that the piece was too long; an empty list is truthy and isn't cut
    // again.
    const heard = isSilent(piece) ? [] : await recognizer.recognize(piece.samples)
    if (heard) yield { piece, heard }
    else yield* recognizePieces(recognizer, cutPiece(piece, recognizer.maxPieceMs))
  }
}

async function writeFiles(
  job: Job,
  folder: string,
  request: Request,
  transcription: Segment[],
  units: Segment[],
) {
  const name = plainName(request.outputFileName ?? parse(request.inputFile).name, 'transcript')
  const contents = {
    '.json': JSON.stringify({ transcription }, null, 2),
    ...(request.outputFormats?.includes('txt') && {
      '.txt': transcription.map(({ text }) => `${text}\n`).join(''),
    }),
    '.raw.json': JSON.stringify({ transcription: units }),
  }
  const paths: string[] = []
  // The entries keep the order in which they were added, so `.json` comes first, and the raw file
  // is second without `txt` and third with it.
  for (const [ending, content] of Object.entries(contents)) {
    paths.push(await writeOutput(job, join(folder, name + ending), content))
  }
  return paths
}
