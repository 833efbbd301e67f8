// Merges the translations of a recording's cues. They refer to the cues by position, so they are moved to the
// transcript that the merge keeps.
import { isEqual } from 'es-toolkit'
import { normalizeTranscriptList } from '../../../base/subtitles/transcript'
import type { TranscriptItem } from '../../../base/subtitles/types'
import { listOf } from '../../../base/values'
import { isPair } from './merge/layout'
import { MergedFile } from './merged-file'
import type { RemoteFolder } from './remote-folder'

const PATH = /^media\/.*\/translates(\.original)?\.json$/

export class CueTranslations extends MergedFile {
  /**
   * Is only read here. The transcript itself must be synced after its translations, because they are compared with both
   * of its versions.
   */
  readonly #transcript: MergedFile

  static isAt = (path: string) => PATH.test(path)

  constructor(folder: RemoteFolder, name: string) {
    super(folder, name)
    this.#transcript = new MergedFile(folder, name.replace('translates', 'transcriptInfo'))
  }

  override async fetch() {
    await super.fetch()
    await this.#transcript.fetch()
  }

  override async merge() {
    // The transcript is read again for each merge, because an edit during the sync stores both lists.
    await this.#transcript.readLocal()
    await this.#transcript.merge()
    await super.merge((translations) => this.#moveToWinner(translations))
  }

  #moveToWinner(translations: unknown[]): unknown[] {
    const { localContent, remoteContent, resultContent } = this.#transcript
    if (!localContent || !remoteContent || isEqual(localContent, remoteContent)) return translations
    const isLocal = resultContent === localContent
    const inPlace = new Map(listOf(isLocal ? this.localContent : this.remoteContent).filter(isPair))
    const oldCues = isLocal ? remoteContent : localContent
    return translations.filter(isPair).flatMap(([id, items]) => {
      const itemsInPlace = listOf(inPlace.get(id))
      if (isEqual(items, itemsInPlace)) return [[id, items]]
      const moved = moveItems(listOf(items), oldCues, resultContent)
      if (!moved.some(Boolean) && !itemsInPlace.length) return []
      return [[id, moved.map((item, index) => item ?? itemsInPlace[index] ?? { text: '' })]]
    })
  }
}

/**
 * Returns the translation for each cue of the other transcript, which is found by the cue's text or else by its time.
 */
function moveItems(items: unknown[], from: unknown, to: unknown): unknown[] {
  const positions = new Map<string, number>()
  for (const [index, cue] of normalizeTranscriptList(from).entries())
    for (const key of keysOf(cue)) if (!positions.has(key)) positions.set(key, index)
  return normalizeTranscriptList(to).map((cue) => {
    const key = keysOf(cue).find((key) => positions.has(key))
    return key === undefined ? undefined : items[positions.get(key) as number]
  })
}

/**
 * Returns the keys that match a cue, from the most to the least reliable. The time comes last, because another cue has
 * it in a transcript that was shifted.
 */
function keysOf({ timestamps: { from, to }, text }: TranscriptItem): string[] {
  const time = `${from} ${to}`
  return [`${time} ${text}`, text, time]
}
