import { textOfSegment, timesOf } from '../../../../base/subtitles/transcript'
import { isRecord, textOf } from '../../../../base/values'

/** The segments that a running transcription has recognised so far. The list is changed in place. */
export class LiveSegments {
  readonly list: unknown[] = []
  /** The position of each segment by its times, since a plugin may send a segment again with a corrected text. */
  readonly #indexes = new Map<string, number>()

  /** Adds one segment, or replaces all of them by a whole list. */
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
