import { isEqual } from 'es-toolkit'
import { normalizeTranscriptList } from '../../../../base/subtitles/transcript'
import { textOf } from '../../../../base/values'
import type { DataPart } from '../../../../bridge/records'
import { customEvents, eventBus } from '../../../common/events'
import type { TaskFile } from '../../../common/task-types'
import { toPluginFile } from '../task-files'
import type { TaskServices } from '../task-kind'

const PART = 'transcriptInfo'
/** Belong to the cues that they were made from. */
const DEPENDENT_PARTS = ['transcriptInfo.original', 'translates.original', 'mediaSubtitleArticleTranslates']

/** Puts the transcript beside its recording. What was made from other cues goes with them, in the same write. */
export async function storeTranscript(
  { host, translatesStore, workspaceStore }: TaskServices,
  file: TaskFile,
  segments: unknown[],
  generatedFiles: string[],
) {
  const place = toPluginFile(file)
  const raw = await readRawOutput(host, generatedFiles)
  const parts: DataPart[] = [{ fileName: PART, contents: segments }]
  const [stored, translates] = await Promise.allSettled([
    host.file.readFileData(place.path, PART, place.workspaceId),
    translatesStore.read(place), // a damaged one is put aside by that
  ])
  const isUnchanged =
    stored.status === 'fulfilled' &&
    isEqual(normalizeTranscriptList(stored.value[PART]), normalizeTranscriptList(segments))
  const isReplaced = !isUnchanged && (stored.status === 'rejected' || Boolean(stored.value[PART]))
  // Emptied, not deleted: a sync brings deleted files back.
  if (isReplaced) parts.push(...DEPENDENT_PARTS.map((fileName) => ({ fileName, contents: [] })))
  if (isReplaced || raw) parts.push({ fileName: `${PART}.raw`, contents: raw ?? [] })
  const kept = isUnchanged && translates.status === 'fulfilled' ? translates.value : new Map()
  await translatesStore.replace(place, kept, parts)

  // A copy of the library has documents with the same ids.
  if (workspaceStore.curWorkspace?.workspaceId !== place.workspaceId) return
  const fileId = textOf(file.fileId)
  eventBus.emit(customEvents.mediaTranscriptUpdated, { fileId, transcriptInfo: segments })
  eventBus.emit(customEvents.mediaSubtitleTranslatesUpdated, { fileId, translates: [...kept] })
}

/** The finest units that the plugin has heard, from which an AI service can cut the cues anew. */
async function readRawOutput(host: TaskServices['host'], paths: string[]): Promise<string | undefined> {
  const path = paths.find((one) => /\.raw\.json$/i.test(one))
  if (!path) return undefined
  try {
    return textOf(await host.file.readFile(path, 'utf-8', true)) || undefined
  } catch (error) {
    console.warn('[transcript][persist-generated-file:failed]', error)
    return undefined
  }
}
