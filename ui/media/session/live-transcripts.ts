// Collects the segments that running transcriptions have recognised so far. They are collected from the first one on,
// so that a recording that is opened later shows them at once.
import { throttle } from 'es-toolkit'
import { observable, runInAction } from 'mobx'
import { normalizeTranscriptList } from '../../../base/subtitles/transcript'
import type { TranscriptItem } from '../../../base/subtitles/types'
import { customEvents, eventBus } from '../../common/events'

/** Lists, rows and the player are drawn again with each change, and nobody reads faster. */
const SHOW_INTERVAL_MS = 100

export class LiveTranscripts {
  /** The recognised cues, by the `batchId` of the task. */
  readonly byTask = observable.map<string, readonly TranscriptItem[]>([], { deep: false })
  /** The cues by segment. Each event brings the whole list, in which earlier segments are the same objects. */
  readonly #items = new WeakMap<object, TranscriptItem[]>()
  /** The newest segments of each task that has more than is shown. */
  readonly #pending = new Map<string, unknown[]>()

  constructor() {
    eventBus.on(customEvents.whisperSegment, ({ batchId, segment }) => {
      if (!Array.isArray(segment)) return
      this.#pending.set(batchId, segment)
      this.#show()
    })
    eventBus.on(customEvents.taskStatusChange, ({ batchId, status }) => {
      if (status === 'processing') return
      this.#pending.delete(batchId)
      runInAction(() => this.byTask.delete(batchId))
    })
  }

  readonly #show = throttle(() => {
    runInAction(() => {
      for (const [batchId, segments] of this.#pending)
        this.byTask.set(
          batchId,
          segments.flatMap((one) => this.#toItems(one)),
        )
    })
    this.#pending.clear()
  }, SHOW_INTERVAL_MS)

  #toItems(segment: unknown): TranscriptItem[] {
    if (typeof segment !== 'object' || !segment) return []
    const known = this.#items.get(segment)
    if (known) return known
    const items = normalizeTranscriptList([segment])
    this.#items.set(segment, items)
    return items
  }
}
