// Stores the result of speech recognition beside the recording that it was made from.
import { readFile } from 'node:fs/promises'
import { relative, resolve } from 'node:path'
import { isEqual } from 'es-toolkit'
import { normalizeTranscriptList } from '../../../../base/subtitles/transcript'
import { isRecord, textOf } from '../../../../base/values'
import { ifMissing, notify, pathExists, readJson, reallyLiesIn, writeJson } from '../../../host'
import { CUE_PARTS, copyFileWithProgress, ReplacedFiles, readFileIndexIn, sideFileIn } from '../../../library'
import { isFileOf } from '../documents/doc-ref'
import { segmentsOf } from '../documents/text/transcript'
import { isFileIn } from '../paths'
import type { ToolContext } from '../tool'

export interface TranscriptAssociation {
  fileId: string
  /** The path relative to the library. */
  filePath: string
  sidecarPaths: string[]
}

/**
 * Returns null when the result has no segments, or when the input, an absolute path, isn't a document of the library.
 */
export async function persistTranscriptForWorkspaceInput(
  inputFile: unknown,
  result: unknown,
  { workspacePath, window }: Pick<ToolContext, 'workspacePath' | 'window'>,
): Promise<TranscriptAssociation | null> {
  const library = resolve(workspacePath)
  const layers = layersOf(result)
  const segments = layers.map(segmentsOf).find((list) => list?.length)
  if (!segments || typeof inputFile !== 'string' || !(await isFileIn(library, inputFile))) return null
  const record = (await readFileIndexIn(library)).find((one) => isFileOf(one, inputFile, library))
  if (!record) return null

  const partPath = (name: string) => sideFileIn(library, inputFile, `${name}.json`)
  const transcript = partPath('transcriptInfo')
  // `readJson` has moved a damaged file out of the way.
  const stored = await readJson<unknown>(transcript, null).catch(() => null)
  const translates = await readJson<unknown>(partPath('translates'), null).catch(() => null)
  const isUnchanged = isEqual(normalizeTranscriptList(stored), normalizeTranscriptList(segments))
  if (!isUnchanged) await keepReplaced(library, [transcript, ...CUE_PARTS.map(partPath)])
  await writeJson(transcript, segments, 2)
  if (!isUnchanged) await Promise.all(CUE_PARTS.map((name) => emptyPart(partPath(name))))
  const sidecarPaths = [transcript]
  const rawOutput = await findRawOutput(layers)
  if (rawOutput) {
    const copy = partPath('transcriptInfo.raw')
    await copyFileWithProgress(rawOutput, copy, { overwrite: true })
    sidecarPaths.push(copy)
  }
  notify(window, 'agent:transcript-stored', {
    fileId: record.fileId,
    transcriptInfo: segments,
    ...(stored !== null && !isUnchanged && { replaced: { transcriptInfo: stored, translates } }),
  })
  return { fileId: record.fileId, filePath: record.path, sidecarPaths }
}

/** The user may have corrected these files, and the window can undo the change only until it closes. */
async function keepReplaced(library: string, paths: string[]): Promise<void> {
  const replaced = new ReplacedFiles(library)
  for (const path of paths) {
    if (!(await reallyLiesIn(library, path))) continue // A link leads to a file that is no version of this one.
    const content = await readFile(path).catch(ifMissing)
    if (content) await replaced.keep(relative(library, path), content)
  }
}

/** Empties the file instead of deleting it, because a sync would restore a deleted one. */
async function emptyPart(path: string): Promise<void> {
  if (await pathExists(path)) await writeJson(path, [])
}

/** Returns the result and the objects nested in it, because plugins wrap their results differently. */
const layersOf = (result: unknown): unknown[] =>
  isRecord(result) ? [result, ...[result.result, result.data, result.payload].flatMap(layersOf)] : [result]

async function findRawOutput(layers: unknown[]): Promise<string | undefined> {
  const paths = layers
    .filter(isRecord)
    .flatMap(({ generatedFiles }) => generatedFiles)
    .map(textOf)
  for (const path of paths) if (/\.raw\.json$/i.test(path) && (await pathExists(path))) return path
}
