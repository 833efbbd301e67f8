// The cues and translations as they were before the first re-segmentation of a recording.
import { normalizeTranslateContentsMap } from '../../../../base/subtitles/state'
import { normalizeTranscriptList, serializeTranscriptList } from '../../../../base/subtitles/transcript'
import type { Sivu } from '../../../common/host'
import type { DataPart, LibraryFileRecord } from '../../../common/types'
import type { MediaLists } from '../../session/media-subtitle-session'

/**
 * These names differ from the parts with the current lists, so later writes of cues or
 * translations don't touch the originals.
 */
const TRANSCRIPT_PART = 'transcriptInfo.original'
const TRANSLATES_PART = 'translates.original'

/** Returns undefined before the first re-segmentation. */
export async function readOriginalLists(
  { file }: Pick<Sivu, 'file'>,
  { path, workspaceId }: LibraryFileRecord,
): Promise<MediaLists | undefined> {
  const parts = await file.readFileData(path, [TRANSCRIPT_PART, TRANSLATES_PART], workspaceId)
  const transcript = normalizeTranscriptList(parts[TRANSCRIPT_PART])
  // The transcript alone decides. Without any cue there is nothing to go back to, even if
  // translations were stored.
  if (!transcript.length) return undefined
  return { transcript, translates: normalizeTranslateContentsMap(parts[TRANSLATES_PART]) }
}

/**
 * A map has no JSON form, so the translations are stored as pairs such as ['de-x', [...]], which
 * readOriginalLists turns back into a map.
 */
export const toOriginalParts = ({ transcript, translates }: MediaLists): DataPart[] => [
  { fileName: TRANSCRIPT_PART, contents: serializeTranscriptList(transcript) },
  { fileName: TRANSLATES_PART, contents: [...translates] },
]
