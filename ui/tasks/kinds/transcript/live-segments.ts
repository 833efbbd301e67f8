import { textOfSegment, timesOf } from '../../../../base/subtitles/transcript'
import { isRecord, textOf } from '../../../../base/values'

/** What a running transcription has recognised so far. The list grows in place. */
export class LiveSegments {
  readonly list: unknown[] = []
  /** By their times: a plugin may correct what it has sent. */
  readonly #indexes = new Map<string, number>()

  /** Takes one segment, or a whole list in place of the present one. */
  add(incoming: unknown) {
    if (!Array.isArray(incoming)) return this.#addOne(incoming)
    this.list.length = 0
    this.#indexes.clear()
    for (const segment of incoming) this.#addOne(segment)
  }

  #addOne(segment: unknown) {
    if (!isRecord(segment)) return
    const { from, to } = timesOf(segment)
    if (!textOf(from) || !textOf(to) || !textOfSegment(segment)) return
    const key = `${textOf(from)} ${textOf(to)}`
    const index = this.#indexes.get(key) ?? this.list.length
    this.#indexes.set(key, index)
    this.list[index] = segment
  }
}
