// Lists and cues are replaced, never changed in place, so that undo steps share all unchanged objects.
import type { TranscriptItem, TranslationItem } from '../../../../base/subtitles/types'
import type { TextPair } from '../../../common/texts'
import type { MediaLists } from '../../session/media-subtitle-session'

/** An edit that can't be made, with a message for the user. */
export class CueEditError extends Error {
  constructor(
    readonly title: TextPair,
    readonly details?: TextPair,
  ) {
    super(title[1])
  }
}

/** Replaces `count` cues by `cues`. `translate` returns the new translations for the old ones. */
export function spliceCues(
  { transcript, translates }: MediaLists,
  index: number,
  count: number,
  cues: TranscriptItem[],
  translate: (old: TranslationItem[], translateId: string) => TranslationItem[],
): MediaLists {
  return {
    transcript: transcript.toSpliced(index, count, ...cues),
    translates: new Map(
      [...translates].map(([id, items]) => {
        const all = fillTranslation(items, transcript.length)
        return [id, all.toSpliced(index, count, ...translate(all.slice(index, index + count), id))]
      }),
    ),
  }
}

/** Pads a translation with empty items, since one that stopped early is shorter than the transcript or has gaps. */
const fillTranslation = (items: readonly TranslationItem[], length: number): TranslationItem[] =>
  Array.from({ length }, (_, index) => items[index] ?? { text: '' })
