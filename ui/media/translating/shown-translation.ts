import type { TranslationItem } from '../../../base/subtitles/types'
import type { MediaSubtitleSession } from '../session/media-subtitle-session'

/** Returns the translation that lists show below the cues: the running one, or else the chosen one. */
export function shownTranslateId({
  liveTranslation,
  subtitleState,
  translates,
}: MediaSubtitleSession): string | undefined {
  if (liveTranslation) return liveTranslation.translateId
  const id = subtitleState.translateId ?? ''
  return translates.has(id) ? id : undefined
}

/** Returns the texts of the shown translation, one for each cue. */
export const shownTranslation = (session: MediaSubtitleSession): readonly TranslationItem[] | undefined =>
  session.shownLists.translates.get(shownTranslateId(session) ?? '')
