// The translations of a recording's cues. They name the cues by their positions, so they follow the transcript that wins.
import { isEqual } from 'es-toolkit'
import { normalizeTranscriptList } from '../../../base/subtitles/transcript'
import type { TranscriptItem } from '../../../base/subtitles/types'
import { listOf } from '../../../base/values'
import { isPair } from './merge/layout'
import { MergedFile } from './merged-file'
import type { RemoteFolder } from './remote-folder'

const PATH = /^media\/.*\/translates(\.original)?\.json$/

export class CueTranslations extends MergedFile {
  /** Only read here. It has to be synced after the translations, which are compared with both of its versions. */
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
    await this.#transcript.readLocal() // Anew each time: an edit during the sync stores both lists.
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

/** A cue keeps its translation when its text is still there, and else when another text has taken its time. */
function moveItems(items: unknown[], from: unknown, to: unknown): unknown[] {
  const positions = new Map<string, number>()
  for (const [index, cue] of normalizeTranscriptList(from).entries())
    for (const key of keysOf(cue)) if (!positions.has(key)) positions.set(key, index)
  return normalizeTranscriptList(to).map((cue) => {
    const key = keysOf(cue).find((key) => positions.has(key))
    return key === undefined ? undefined : items[positions.get(key) as number]
  })
}

/** From the surest to the weakest. Times come last: in a transcript that was shifted, another cue may have them. */
function keysOf({ timestamps: { from, to }, text }: TranscriptItem): string[] {
  const time = `${from} ${to}`
  return [`${time} ${text}`, text, time]
}
