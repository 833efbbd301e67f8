// Keeps the cues and translations that transcriptions have replaced, so that the editor can undo them. Most recordings are
// not open at that time, for instance in a batch.
import { observable, runInAction } from 'mobx'
import { normalizeTranslateContentsMap } from '../../../base/subtitles/state'
import { normalizeTranscriptList } from '../../../base/subtitles/transcript'
import { customEvents, eventBus } from '../../common/events'
import type { ReplacedTranscript } from './media-subtitle-session'

export class ReplacedTranscripts {
  readonly byFile = observable.map<string, ReplacedTranscript>([], { deep: false })

  constructor() {
    eventBus.on(customEvents.mediaTranscriptUpdated, ({ fileId, transcriptInfo, replaced }) => {
      if (!replaced) return
      const last = {
        transcript: normalizeTranscriptList(replaced.transcriptInfo),
        translates: normalizeTranslateContentsMap(replaced.translates),
      }
      const lists = [...(this.byFile.get(fileId)?.lists ?? []), last]
      const successor = normalizeTranscriptList(transcriptInfo)
      runInAction(() => this.byFile.set(fileId, { lists, successor }))
    })
  }
}
