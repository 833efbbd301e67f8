// Stores the result of speech recognition beside the recording that it was made from.
import { resolve } from 'node:path'
import { isRecord, textOf } from '../../../../base/values'
import type { LibraryFileRecord } from '../../../../bridge/records'
import { pathExists, writeJson } from '../../../host'
import { copyFileWithProgress, readFileIndexIn, sideFileIn } from '../../../library'
import { toWorkspacePath } from '../documents/doc-ref'
import { segmentsOf } from '../documents/text/transcript'
import { isFileIn } from '../paths'

export interface TranscriptAssociation {
  fileId: string
  /** Library-relative. */
  filePath: string
  sidecarPaths: string[]
}

/** Returns null when the result has no segments or the input, an absolute path, is no document. */
export async function persistTranscriptForWorkspaceInput(
  inputFile: unknown,
  result: unknown,
  workspacePath: string,
): Promise<TranscriptAssociation | null> {
  const library = resolve(workspacePath)
  const layers = layersOf(result)
  const segments = layers.map(segmentsOf).find((list) => list?.length)
  if (!segments || typeof inputFile !== 'string' || !(await isFileIn(library, inputFile))) return null
  const isInput = ({ path }: LibraryFileRecord) => toWorkspacePath(path, library) === inputFile
  const record = (await readFileIndexIn(library)).find(isInput)
  if (!record) return null

  const transcript = sideFileIn(library, inputFile, 'transcriptInfo.json')
  await writeJson(transcript, segments, 2)
  const sidecarPaths = [transcript]
  const rawOutput = await findRawOutput(layers)
  if (rawOutput) {
    const copy = sideFileIn(library, inputFile, 'transcriptInfo.raw.json')
    await copyFileWithProgress(rawOutput, copy, { overwrite: true })
    sidecarPaths.push(copy)
  }
  return { fileId: record.fileId, filePath: record.path, sidecarPaths }
}

/** The result, and what plugins wrap in it. */
const layersOf = (result: unknown): unknown[] =>
  isRecord(result) ? [result, ...[result.result, result.data, result.payload].flatMap(layersOf)] : [result]

async function findRawOutput(layers: unknown[]): Promise<string | undefined> {
  const paths = layers
    .filter(isRecord)
    .flatMap(({ generatedFiles }) => generatedFiles)
    .map(textOf)
  for (const path of paths) if (/\.raw\.json$/i.test(path) && (await pathExists(path))) return path
}
