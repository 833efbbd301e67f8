// Lists and cues are replaced, never changed in place, so the steps that can be undone share whatever an edit left alone.
import type { TranscriptItem, TranslationItem } from '../../../../base/subtitles/types'
import type { TextPair } from '../../../common/texts'
import type { MediaLists } from '../../session/media-subtitle-session'

/** An edit that can't be made, with what the user is told about it. */
export class CueEditError extends Error {
  constructor(
    readonly title: TextPair,
    readonly details?: TextPair,
  ) {
    super(title[1])
  }
}

/** Puts `cues` in the place of `count` others. Their translations become what `translate` makes of the old ones. */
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

/** A translation can have stopped early, or lack single items. */
const fillTranslation = (items: readonly TranslationItem[], length: number): TranslationItem[] =>
  Array.from({ length }, (_, index) => items[index] ?? { text: '' })
