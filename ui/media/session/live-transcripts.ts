// What running transcriptions have recognised so far. It is kept here from the first segment on, so that a recording
// that is opened later shows it at once.
import { observable, runInAction } from 'mobx'
import { normalizeTranscriptList } from '../../../base/subtitles/transcript'
import type { TranscriptItem } from '../../../base/subtitles/types'
import { customEvents, eventBus } from '../../common/events'

export class LiveTranscripts {
  /** By the `batchId` of the task. */
  readonly byTask = observable.map<string, readonly TranscriptItem[]>([], { deep: false })
  /** Each event brings the whole list, whose earlier segments are the same objects. */
  readonly #items = new WeakMap<object, TranscriptItem[]>()

  constructor() {
    eventBus.on(customEvents.whisperSegment, ({ batchId, segment }) => {
      if (!Array.isArray(segment)) return
      const items = segment.flatMap((one) => this.#toItems(one))
      runInAction(() => this.byTask.set(batchId, items))
    })
    eventBus.on(customEvents.taskStatusChange, ({ batchId, status }) => {
      if (status !== 'processing') runInAction(() => this.byTask.delete(batchId))
    })
  }

  #toItems(segment: unknown): TranscriptItem[] {
    if (typeof segment !== 'object' || !segment) return []
    const known = this.#items.get(segment)
    if (known) return known
    const items = normalizeTranscriptList([segment])
    this.#items.set(segment, items)
    return items
  }
}
