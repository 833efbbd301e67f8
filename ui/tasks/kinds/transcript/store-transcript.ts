import { isEqual } from 'es-toolkit'
import { normalizeTranscriptList } from '../../../../base/subtitles/transcript'
import { textOf } from '../../../../base/values'
import type { DataPart } from '../../../../bridge/records'
import { customEvents, eventBus } from '../../../common/events'
import type { TaskFile } from '../../../common/task-types'
import { toPluginFile } from '../task-files'
import type { TaskServices } from '../task-kind'

const PART = 'transcriptInfo'
const ARTICLES_PART = 'mediaSubtitleArticleTranslates'
/** Parts that were made from the cues of the old transcript. */
const DEPENDENT_PARTS = ['transcriptInfo.original', 'translates.original', ARTICLES_PART]

/** Stores the transcript beside its recording. In the same write it empties whatever was made from different cues. */
export async function storeTranscript(
  { host, translatesStore, workspaceStore }: TaskServices,
  file: TaskFile,
  segments: unknown[],
  generatedFiles: string[],
) {
  const place = toPluginFile(file)
  const raw = await readRawOutput(host, generatedFiles)
  const parts: DataPart[] = [{ fileName: PART, contents: segments }]
  const readForEditing = (part: string) => host.file.readFileData(place.path, part, place.workspaceId, true)
  // What has changed since the last read for editing would be merged into the new parts, and belongs to other cues.
  const [stored, translates] = await Promise.allSettled([
    readForEditing(PART),
    translatesStore.read(place, true), // Reading also sets a damaged file aside.
    readForEditing(ARTICLES_PART),
  ])
  const isUnchanged =
    stored.status === 'fulfilled' &&
    isEqual(normalizeTranscriptList(stored.value[PART]), normalizeTranscriptList(segments))
  const isReplaced = !isUnchanged && (stored.status === 'rejected' || Boolean(stored.value[PART]))
  // The parts are emptied and not deleted, since a sync would restore deleted files.
  if (isReplaced) parts.push(...DEPENDENT_PARTS.map((fileName) => ({ fileName, contents: [] })))
  if (isReplaced || raw) parts.push({ fileName: `${PART}.raw`, contents: raw ?? [] })
  const kept = isUnchanged && translates.status === 'fulfilled' ? translates.value : new Map()
  await translatesStore.replace(place, kept, parts)

  // Another workspace can be a copy of this library, with documents of the same ids.
  if (workspaceStore.curWorkspace?.workspaceId !== place.workspaceId) return
  const fileId = textOf(file.fileId)
  const replaced = isReplaced &&
    stored.status === 'fulfilled' && {
      transcriptInfo: stored.value[PART],
      translates: translates.status === 'fulfilled' ? [...translates.value] : [],
    }
  eventBus.emit(customEvents.mediaTranscriptUpdated, {
    fileId,
    transcriptInfo: segments,
    ...(replaced && { replaced }),
  })
  eventBus.emit(customEvents.mediaSubtitleTranslatesUpdated, { fileId, translates: [...kept] })
}

/** Reads the smallest units that the plugin has recognised, from which an AI service can form new cues. */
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
